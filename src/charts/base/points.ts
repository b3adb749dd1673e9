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

/** The key of a point's group on the scale of groups, which starts at 1. */
export const getGroupKey = ({ groupIndex }: Pick<DrawnPoint, 'groupIndex'>) => groupIndex + 1;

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
