/** A field by which a report puts records into groups. */
export interface Grouping {
  name?: string;
  label?: string;
  /** "self", or the way to the records that have the field: "Accounts:contacts". */
  table_key?: string;
  /** Dates are taken together by their month, for example. */
  column_function?: string;
}

export interface ReportData {
  module?: string;
  base_module?: string;
  group_defs?: Grouping[];
  full_table_list?: Record<string, { module?: string }>;
}

/** Some servers give labels as lists, of which the first counts. */
type Label = string | string[];

/** A group with a number for each series. */
export interface ReportRow {
  label?: Label;
  values?: unknown[];
  /** The numbers as they are to be read. */
  valuelabels?: string[];
  color?: string;
  classes?: string;
  /** Where the pointer of a gauge stands; in its first row. */
  gvalue?: unknown;
}

interface ReportProperties {
  type?: string;
  title?: string;
  base_module?: string;
  xDataType?: string;
  yDataType?: string;
  groupName?: string;
  seriesName?: string;
}

/** What the chart of a report is drawn from. */
export interface ReportChart {
  properties?: ReportProperties[];
  label?: Label[];
  values?: ReportRow[];
}

export interface ReportAnswer {
  title?: string;
  reportData?: ReportData;
  chartData?: ReportChart;
  /** What the choices of the grouping fields are called, by "<table_key>:<name>". The app adds it. */
  enums?: Record<string, Record<string, string>>;
}
