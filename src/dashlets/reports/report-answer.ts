/** A field by which a report groups its records. */
export interface Grouping {
  name?: string;
  label?: string;
  /** "self", or the path to the records that contain the field: "Accounts:contacts". */
  table_key?: string;
  /** How the field's values are combined, for example dates by month. */
  column_function?: string;
}

export interface ReportData {
  module?: string;
  base_module?: string;
  group_defs?: Grouping[];
  full_table_list?: Record<string, { module?: string }>;
}

/** Some servers send labels as lists. Only the first item counts. */
type Label = string | string[];

/** A group with a number for each series. */
export interface ReportRow {
  label?: Label;
  values?: unknown[];
  /** The formatted numbers. */
  valuelabels?: string[];
  color?: string;
  classes?: string;
  /** The value that the pointer of a gauge shows. Only set in the first row. */
  gvalue?: unknown;
}

export interface ReportProperties {
  type?: string;
  title?: string;
  base_module?: string;
  xDataType?: string;
  yDataType?: string;
  groupName?: string;
  seriesName?: string;
}

/** The chart data of a report. */
export interface ReportChart {
  properties?: ReportProperties[];
  label?: Label[];
  values?: ReportRow[];
}

export interface ReportAnswer {
  title?: string;
  reportData?: ReportData;
  chartData?: ReportChart;
  /** The texts of the grouping fields' options, by "<table_key>:<name>". Added by the app. */
  enums?: Record<string, Record<string, string>>;
  /** The conditions that the records match, if they aren't those of the saved report. Added by the app. */
  filtersDef?: object;
}
