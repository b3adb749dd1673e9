/** A field that a report groups records by. Dates are grouped by period. */
export interface Grouping {
  name: string;
  column_function?: 'day' | 'week' | 'month' | 'year';
}

/** A figure for each group: the number of its records, or the sum or average of a field. */
export interface Summary {
  name: string;
  group_function: 'count' | 'sum' | 'avg';
}

interface ReportCondition {
  name: string;
  /** "self", or the path to the related records that have the field: `Accounts:contacts`. */
  table_key: string;
  /** An operator of the filter language, or the name of a date range. */
  qualifier_name: string;
  input_name0?: unknown;
  /** Users who view the report may change the operator and the value. */
  runtime?: 1;
}

/** A saved report: the records of a module that match its conditions, in groups. */
export interface Report {
  name: string;
  module: string;
  reportType: 'tabular' | 'summary' | 'detailed_summary';
  /** The type of its chart, as servers name it. */
  chart?: string;
  groups: Grouping[];
  /** The chart shows the first one. */
  summaries: Summary[];
  /** The columns of the list of records. */
  columns: string[];
  /** The conditions by number, and the operator that joins them. */
  filters_def: { Filter_1: { operator: 'AND' | 'OR'; [index: number]: ReportCondition } };
}

const count: Summary = { name: 'count', group_function: 'count' };
const sumOf = (name: string): Summary => ({ name, group_function: 'sum' });
const averageOf = (name: string): Summary => ({ name, group_function: 'avg' });

function where(...conditions: ReportCondition[]): Report['filters_def'] {
  return { Filter_1: { operator: 'AND', ...conditions } };
}

const closesThisYear: ReportCondition = {
  name: 'date_closed',
  table_key: 'self',
  qualifier_name: 'this_year',
  runtime: 1,
};

const isOpen: ReportCondition = {
  name: 'sales_stage',
  table_key: 'self',
  qualifier_name: '$in',
  input_name0: ['Prospecting', 'Qualification', 'Proposal', 'Negotiation'],
  runtime: 1,
};

const accountColumns = ['name', 'industry', 'billing_address_city', 'annual_revenue', 'on_credit_hold'];
const dealColumns = ['name', 'account_name', 'sales_stage', 'amount', 'date_closed'];
const caseColumns = ['name', 'account_name', 'status', 'priority', 'date_entered'];

/** The saved reports of the sample server, by id: one for each kind of chart and table. */
export const reports = new Map<string, Report>(
  Object.entries({
    'accounts-by-industry': {
      name: 'Accounts by industry',
      module: 'Accounts',
      reportType: 'summary',
      chart: 'pie chart',
      groups: [{ name: 'industry' }],
      summaries: [count],
      columns: accountColumns,
      filters_def: where(),
    },
    'accounts-on-hold': {
      name: 'Deliveries on hold',
      module: 'Accounts',
      reportType: 'summary',
      chart: 'donut chart',
      groups: [{ name: 'on_credit_hold' }],
      summaries: [count],
      columns: accountColumns,
      filters_def: where(),
    },
    'account-list': {
      name: 'All accounts',
      module: 'Accounts',
      reportType: 'tabular',
      groups: [],
      summaries: [count],
      columns: accountColumns,
      filters_def: where(),
    },
    'deals-by-stage': {
      name: 'Deals of this year by stage',
      module: 'Opportunities',
      reportType: 'summary',
      chart: 'bar chart',
      groups: [{ name: 'sales_stage' }],
      summaries: [count, sumOf('amount'), averageOf('amount')],
      columns: dealColumns,
      filters_def: where(closesThisYear),
    },
    'deals-by-month': {
      name: 'Deals by month',
      module: 'Opportunities',
      reportType: 'summary',
      chart: 'line chart',
      groups: [{ name: 'sales_status' }, { name: 'date_closed', column_function: 'month' }],
      summaries: [count],
      columns: dealColumns,
      filters_def: where(closesThisYear),
    },
    'open-deals': {
      name: 'Value of open deals',
      module: 'Opportunities',
      reportType: 'detailed_summary',
      chart: 'horizontal bar chart',
      groups: [{ name: 'sales_stage' }],
      summaries: [sumOf('amount')],
      columns: dealColumns,
      filters_def: where(isOpen),
    },
    'deals-gauge': {
      name: 'How sure are our deals?',
      module: 'Opportunities',
      reportType: 'summary',
      chart: 'gauge chart',
      groups: [{ name: 'commit_stage' }],
      summaries: [count],
      columns: dealColumns,
      filters_def: where(isOpen),
    },
    'leads-by-status': {
      name: 'Leads by status',
      module: 'Leads',
      reportType: 'summary',
      chart: 'funnel chart',
      groups: [{ name: 'status' }],
      summaries: [count],
      columns: ['name', 'account_name', 'status', 'date_entered'],
      filters_def: where(),
    },
    'cases-by-week': {
      name: 'New cases by week',
      module: 'Cases',
      reportType: 'summary',
      chart: 'stacked group by chart',
      groups: [{ name: 'date_entered', column_function: 'week' }, { name: 'priority' }],
      summaries: [count],
      columns: caseColumns,
      filters_def: where({
        name: 'date_entered',
        table_key: 'self',
        qualifier_name: 'last_30_days',
        runtime: 1,
      }),
    },
    'cases-by-type': {
      name: 'Cases by topic and status',
      module: 'Cases',
      reportType: 'detailed_summary',
      chart: 'horizontal grouped bar chart',
      groups: [{ name: 'type' }, { name: 'status' }],
      summaries: [count],
      columns: caseColumns,
      filters_def: where({
        name: 'status',
        table_key: 'self',
        qualifier_name: '$not_in',
        input_name0: ['Rejected'],
      }),
    },
  } satisfies Record<string, Report>),
);

/**
 * The initial stored view of each report. Clients only let users change a report's conditions if a stored view exists.
 */
export function firstStates(userId: string): Record<string, object> {
  const keys = [...reports].map(
    ([id, { module }]) => `${module}:${id}:${userId}:state-${id}:record:report-dashlet-selected-view`,
  );
  return Object.fromEntries(keys.map((key) => [key, { defaultView: 'chart' }]));
}
