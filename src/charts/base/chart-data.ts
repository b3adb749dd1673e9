import type { Coloured } from '../utility/colours';

export interface Margin {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

export type Direction = 'ltr' | 'rtl';

/** How a series or a point stands out: "inactive" while another one is chosen. */
export type Activity = 'active' | 'inactive' | '' | boolean;

/** What callers give a chart. Drawing completes these records in place: see `PreparedSeries`. */
export interface ChartData<Item = ChartSeries> {
  properties?: ChartProperties;
  data?: Item[];
}

export interface ChartProperties {
  title?: string;
  xDataType?: 'datetime' | 'numeric' | 'ordinal' | 'string';
  yDataType?: 'currency' | 'numeric' | 'string';
  /** The categories of the group axis, in order. */
  groups?: ChartGroup[];
  groupName?: string;
  seriesName?: string;
  groupType?: string;
  seriesType?: string;
  /** How many colours the chart needs. */
  colorLength?: number;
  /** Of the drawn series together. Charts of slices write it. */
  total?: number;
  count?: number;
  /** Of a pareto chart: the label and the total of each group, and the amounts that are to be reached. */
  groupData?: { l?: unknown; t?: unknown }[];
  quota?: number;
  quotaLabel?: string;
  targetQuota?: number;
  targetQuotaLabel?: string;
  /** What the pointer of a gauge shows. */
  value?: unknown;
}

export interface ChartGroup {
  label?: unknown;
  /** Its place among the groups, and the sums of its points. Charts write them. */
  group?: number;
  total?: number;
  _height?: number;
}

export interface ChartSeries extends Coloured {
  key?: string;
  values?: ChartPoint[];
  /** The amount of a slice, and the number of records in it. */
  value?: unknown;
  count?: unknown;
  /** How a pareto chart draws it. */
  type?: 'bar' | 'line' | 'dash';
  disabled?: boolean;
  active?: Activity;
  seriesIndex?: number;
}

export interface ChartPoint {
  x?: unknown;
  y?: unknown;
  value?: unknown;
  /** A text in place of the number. */
  label?: string;
  active?: Activity;
}

/** A series as every chart has completed it. */
export interface PreparedSeries extends ChartSeries {
  key: string;
  seriesIndex: number;
}

/** What of a chart can be switched. */
export interface ChartState {
  /** A flag for each series. */
  disabled?: boolean[];
  active?: boolean[];
  stacked?: boolean;
  interpolate?: string;
  isArea?: boolean;
}
