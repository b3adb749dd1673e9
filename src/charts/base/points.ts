import type { ChartGroup, ChartPoint, PreparedSeries } from './chart-data';

/** A point as a chart draws it. */
export interface DrawnPoint extends ChartPoint {
  y: number;
  /** The index of its group. */
  groupIndex: number;
  /** The index of its series among all series, and among the visible ones. */
  seriesIndex: number;
  seri: number;
}

/** A pointer event on a point of a chart. */
export interface PointEvent<Point = DrawnPoint> {
  pointIndex: number;
  point: Point;
  seriesIndex: number;
  series: PreparedSeries;
  groupIndex: number;
  id: string | number;
  e: MouseEvent;
  /** The group of the point, if the chart has groups. */
  group?: ChartGroup;
}
