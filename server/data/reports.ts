/** A saved report: the records of a module that fit its conditions. */
interface Report {
  module: string;
  /** The conditions by number, beside the word that joins them. */
  filters_def: { Filter_1: { operator: 'AND' | 'OR'; [index: number]: ReportCondition } };
}

interface ReportCondition {
  name: string;
  /** "self", or the way to the records that have the field: `Accounts:contacts`. */
  table_key: string;
  /** An operator of the filter language, or the name of a range of dates. */
  qualifier_name: string;
  input_name0?: unknown;
}

const thisYear = { name: 'date_closed', table_key: 'self', qualifier_name: 'this_year' };

/** The saved reports of the sample server by their ids. */
export const reports = new Map<string, Report>([
  ['accounts-by-industry', { module: 'Accounts', filters_def: { Filter_1: { operator: 'AND' } } }],
  [
    'deals-by-stage',
    { module: 'Opportunities', filters_def: { Filter_1: { operator: 'AND', 0: thisYear } } },
  ],
]);
