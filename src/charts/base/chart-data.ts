import type { Coloured } from '../utility/colours';

export interface Margin {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

export type Direction = 'ltr' | 'rtl';

/** Whether a series or point is highlighted. It is "inactive" while another one is selected. */
export type Activity = 'active' | 'inactive' | '' | boolean;

/** The data that callers pass to a chart. Drawing the chart fills in missing values in place: see `PreparedSeries`. */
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
  /** The number of colors that the chart needs. */
  colorLength?: number;
  /** The sum of the visible series. Charts with slices set it. */
  total?: number;
  count?: number;
  /** For pareto charts: the label and total of each group, and the target amounts. */
  groupData?: { l?: unknown; t?: unknown }[];
  quota?: number;
  quotaLabel?: string;
  targetQuota?: number;
  targetQuotaLabel?: string;
  /** The value that the pointer of a gauge shows. */
  value?: unknown;
}

export interface ChartGroup {
  label?: unknown;
  /** The index of the series' group, and the sums of its points. Set by the chart. */
  group?: number;
  total?: number;
  _height?: number;
}

export interface ChartSeries extends Coloured {
  key?: string;
  values?: ChartPoint[];
  /** The amount of a slice, and its number of records. */
  value?: unknown;
  count?: unknown;
  /** The amount of a gauge's section that has no value. */
  y?: unknown;
  /** The series looks as if the pointer were on it. */
  hover?: boolean;
  /** How a pareto chart draws the series. */
  type?: 'bar' | 'line' | 'dash';
  disabled?: boolean;
  active?: Activity;
  seriesIndex?: number;
}

export interface ChartPoint {
  x?: unknown;
  y?: unknown;
  value?: unknown;
  /** The index of its group, for points that aren't drawn by a chart with groups. */
  group?: number;
  /** Text that replaces the number. */
  label?: string;
  active?: Activity;
}

/** A series after the chart has filled in missing values. */
export interface PreparedSeries extends ChartSeries {
  key: string;
  seriesIndex: number;
}

/** The parts of a chart that the user can toggle. */
export interface ChartState {
  /** A flag for each series. */
  disabled?: boolean[];
  active?: boolean[];
  stacked?: boolean;
  interpolate?: string;
  isArea?: boolean;
}
