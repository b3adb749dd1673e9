import type { World } from './records/world.ts';
import { reports } from './reports.ts';

/** A dashlet with its type and settings, in the server's format. */
interface Dashlet {
  id?: string;
  view: { type: string; label: string; [setting: string]: unknown };
  context?: { module: string };
}

const list = (module: string, label: string, settings: Record<string, unknown> = {}): Dashlet => ({
  view: {
    type: 'dashablelist',
    label,
    module,
    limit: '10',
    intelligent: '0',
    filter_id: 'all_records',
    ...settings,
  },
  context: { module },
});

const simple = (type: string, label: string, settings: Record<string, unknown> = {}): Dashlet => ({
  view: { type, label, ...settings },
});

const drives = (): Dashlet[] => [
  simple('cloud-drive', 'LBL_DASHLET_GOOGLE', { drive_type: 'google' }),
  simple('cloud-drive', 'LBL_DASHLET_ONEDRIVE', { drive_type: 'onedrive' }),
  simple('cloud-drive', 'LBL_DASHLET_DROPBOX', { drive_type: 'dropbox' }),
];

/** The day's work, and the state of the quarter. */
const home: Dashlet[] = [
  simple('planned-activities', 'LBL_DASHLET_PLANNED', { limit: '10', date: 'today', visibility: 'user' }),
  simple('active-tasks', 'LBL_DASHLET_TASKS', { limit: '10', visibility: 'user' }),
  simple('forecast-pipeline', 'LBL_DASHLET_PIPELINE', { module: 'Forecasts', visibility: 'user' }),
  simple('forecast-pareto', 'LBL_DASHLET_PARETO', { module: 'Forecasts', visibility: 'user' }),
  simple('forecastdetails', 'LBL_DASHLET_FORECAST', { module: 'Forecasts' }),
  simple('bubblechart', 'LBL_DASHLET_TOP10', { visibility: 'user' }),
  list('Opportunities', 'LBL_DASHLET_DEALS', { filter_id: 'closing_this_month' }),
  simple('dashlet-inbox', 'LBL_DASHLET_INBOX', { module: 'zulo_Inbox', limit: '10' }),
  simple('inactive-tasks', 'LBL_DASHLET_DONE', { limit: '10', visibility: 'user' }),
  simple('history', 'LBL_DASHLET_HISTORY', { limit: '10', filter: '7', visibility: 'user' }),
  simple('activitystream-dashlet', 'LBL_DASHLET_STREAM', { module: 'Activities', limit: '10' }),
  simple('docusign', 'LBL_DASHLET_ENVELOPES', { module: 'DocuSignEnvelopes' }),
  ...drives(),
  simple('twitter', 'LBL_DASHLET_FEED', { twitter: 'bakers', limit: '10' }),
  simple('webpage', 'LBL_DASHLET_WEBPAGE', { url: '/rest/v10/pages/canteen', limit: '30' }),
];

/** Charts with stacked bars have different names in the settings of dashlets. */
const STACKED_CHARTS: Record<string, string> = {
  'bar chart': 'vBarF',
  'stacked group by chart': 'vBarF',
  'horizontal bar chart': 'hBarF',
};

/** Two dashlets for each saved report: only its chart, and the chart with its table. */
function reportDashlets(): Dashlet[] {
  const column = (name: string) => ({ name, label: `LBL_${name.toUpperCase()}`, table_key: 'self' });
  return [...reports].flatMap(([reportId, { name, module, chart = 'none', ...report }]) => {
    const { reportType, groups, summaries, columns, filters_def } = report;
    const chartOnly = simple('saved-reports-chart', name, {
      saved_report_id: reportId,
      module: 'Reports',
      show_title: '0',
      show_legend: '1',
      show_x_label: '0',
      show_y_label: '0',
    });
    const full = simple('report-dashlet', chart === 'none' ? name : `${name} (table)`, {
      module,
      reportId,
      reportType,
      chartType: STACKED_CHARTS[chart] ?? chart,
      uniqueStateId: `state-${reportId}`,
      filtersDef: filters_def,
      defaultView: chart === 'none' ? 'list' : 'chart',
      displayColumns: columns.map(column),
      summaryColumns: [
        ...groups.map((group) => ({ ...group, ...column(group.name) })),
        ...summaries.map((summary) => ({
          ...column(summary.name),
          ...summary,
          label: `LBL_${summary.group_function.toUpperCase()}`,
        })),
      ],
      fullTableList: { self: { module } },
      listOrderBy: [{ name: columns[0], sort_dir: 'a' }],
      showLegend: true,
      isBarChart: chart.includes('bar'),
    });
    return chart === 'none' ? [full] : [chartOnly, full];
  });
}

/** What a customer has bought, their open deals and cases, and their files. */
const account: Dashlet[] = [
  simple('opportunity-metrics', 'LBL_DASHLET_METRICS'),
  simple('active-subscriptions', 'LBL_DASHLET_SUBSCRIPTIONS', { module: 'Purchases' }),
  simple('purchase-history', 'LBL_DASHLET_PURCHASES', { module: 'Purchases', limit: '10' }),
  simple('planned-activities', 'LBL_DASHLET_PLANNED', { limit: '10', date: 'today', visibility: 'group' }),
  list('Contacts', 'LBL_DASHLET_PEOPLE', {
    link: 'contacts',
    display_columns: ['name', 'title', 'phone_mobile'],
  }),
  simple('casessummary', 'LBL_DASHLET_CASES', { module: 'Cases' }),
  simple('activitystream-dashlet', 'LBL_DASHLET_STREAM', { module: 'Activities', limit: '10' }),
  simple('docusign', 'LBL_DASHLET_ENVELOPES', { module: 'DocuSignEnvelopes' }),
  ...drives(),
  simple('twitter', 'LBL_DASHLET_FEED', { limit: '10' }),
];

const opportunity: Dashlet[] = [
  simple('forecastdetails', 'LBL_DASHLET_FORECAST', { module: 'Forecasts' }),
  simple('forecast-pareto', 'LBL_DASHLET_PARETO', { module: 'Forecasts', visibility: 'user' }),
  list('RevenueLineItems', 'LBL_DASHLET_ITEMS', {
    link: 'revenuelineitems',
    display_columns: ['name', 'quantity', 'likely_case'],
  }),
  simple('active-subscriptions', 'LBL_DASHLET_SUBSCRIPTIONS', {
    module: 'Purchases',
    linked_subscriptions_account_field: 'account_id',
  }),
];

/** Adds the dashboards that all users have. Older ones are arranged in rows, newer ones are plain lists. */
export function addDashboards(world: World): void {
  const inRows = (dashlets: Dashlet[]) => ({
    components: [{ width: 12, rows: dashlets.map((dashlet) => [dashlet]) }],
  });
  const inList = (dashlets: Dashlet[]) => ({
    dashlets: dashlets.map((dashlet, index) => ({ ...dashlet, id: `d${index + 1}` })),
  });
  const boards = [
    { name: 'LBL_DASHBOARD_DAY', dashboard_module: 'Home', view_name: '', metadata: inRows(home) },
    {
      name: 'LBL_DASHBOARD_REPORTS',
      dashboard_module: 'Home',
      view_name: '',
      metadata: inList(reportDashlets()),
    },
    {
      name: 'LBL_DASHBOARD_ACCOUNT',
      dashboard_module: 'Accounts',
      view_name: 'record',
      metadata: inRows(account),
    },
    {
      name: 'LBL_DASHBOARD_DEAL',
      dashboard_module: 'Opportunities',
      view_name: 'record',
      metadata: inList(opportunity),
    },
  ];
  for (const board of boards) {
    world.add('Dashboards', { owner: 'user-max', age: 200 }, { ...board, default_dashboard: true });
  }
  for (const [id, { name, module, reportType }] of reports) {
    world.add('Reports', { owner: 'user-max', age: 200 }, { id, name, module, report_type: reportType });
  }
}
