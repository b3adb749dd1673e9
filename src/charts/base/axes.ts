import { isEqual } from 'lodash-es';
import type { Axis } from '../parts/axis';
import type { Margin } from './chart-data';
import type { Node } from './selections';

interface PlotSize {
  width: number;
  height: number;
}

interface Axes {
  x: { axis: Axis; group: Node };
  y: { axis: Axis; group: Node };
  /** The space for the plot and its axes. */
  room: PlotSize;
  /** Adapts the model, the ticks and the grid lines to the size of the plot. */
  resize(plot: PlotSize): void;
  /** Whether the user can scroll the groups. Their labels then need no space next to the plot. */
  isDragged?(plot: PlotSize): boolean;
  /** The minimum margin on the left. */
  leastLeft?: number;
}

const NO_MARGIN: Margin = { top: 0, right: 0, bottom: 0, left: 0 };

/**
 * Calculates the size of the plot between its axes. Longer labels on one axis leave less space for the other, whose
 * labels may then need another layout. So this measures both axes in turn.
 */
export function fitAxes({
  x,
  y,
  room,
  resize,
  isDragged,
  leastLeft = 0,
}: Axes): PlotSize & { inner: Margin; isDragged: boolean } {
  let inner = NO_MARGIN;
  let plot = room;
  // Kept once it's true: without the space for their labels, the groups may fit again.
  let areDragged = false;
  const measure = ({ axis, group }: Axes['x']): Margin => {
    axis.margin(inner).fit(group);
    areDragged ||= Boolean(isDragged?.(plot));
    const ofGroups = areDragged ? { ...x.axis.margin(), left: 0, right: 0 } : x.axis.margin();
    return getLargest(ofGroups, y.axis.margin(), { ...NO_MARGIN, left: leastLeft });
  };
  const leave = (margin: Margin) => {
    inner = margin;
    plot = {
      width: room.width - inner.left - inner.right,
      height: room.height - inner.top - inner.bottom,
    };
    resize(plot);
  };
  x.axis.margin(NO_MARGIN);
  y.axis.margin(NO_MARGIN);
  resize(plot);
  for (const next of [y, x, y, x, y]) leave(measure(next));
  // The last change may have forced the labels into another layout. From here on, the margins only grow.
  for (let tries = 0; tries < 3; tries++) {
    const needed = getLargest(inner, measure(x));
    // Labels that are longer than the plot never fit.
    if (isEqual(needed, inner) || needed.left + needed.right > room.width / 2) break;
    leave(needed);
  }
  x.axis.margin(inner);
  y.axis.margin(inner);
  return { ...plot, inner, isDragged: areDragged };
}

/** Returns the largest margin on each side. */
const getLargest = (...margins: Margin[]): Margin => ({
  top: Math.max(...margins.map(({ top }) => top)),
  right: Math.max(...margins.map(({ right }) => right)),
  bottom: Math.max(...margins.map(({ bottom }) => bottom)),
  left: Math.max(...margins.map(({ left }) => left)),
});
