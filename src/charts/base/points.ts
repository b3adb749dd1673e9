import type { ChartGroup, ChartPoint, PreparedSeries } from './chart-data';

/** A point as charts draw it. */
export interface DrawnPoint extends ChartPoint {
  y: number;
  /** Its place among the groups. */
  groupIndex: number;
  /** The place of its series among all, and among those that are drawn. */
  seriesIndex: number;
  seri: number;
}

/** What a chart tells of the pointer on one of its points. */
export interface PointEvent<Point = DrawnPoint> {
  pointIndex: number;
  point: Point;
  seriesIndex: number;
  series: PreparedSeries;
  groupIndex: number;
  id: string | number;
  e: MouseEvent;
  /** The group of the point, where there are groups. */
  group?: ChartGroup;
}
