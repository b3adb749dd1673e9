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
  // Kept once it's true: without the space for their labels, the groups may fit again.
  let areDragged = false;
  let plot = room;
  x.axis.margin(NO_MARGIN);
  y.axis.margin(NO_MARGIN);
  resize(plot);
  for (const { axis, group } of [y, x, y, x, y]) {
    axis.margin(inner).fit(group);
    areDragged ||= Boolean(isDragged?.(plot));
    const first = areDragged ? { ...x.axis.margin(), left: 0, right: 0 } : x.axis.margin();
    const second = y.axis.margin();
    inner = {
      top: Math.max(first.top, second.top),
      right: Math.max(first.right, second.right),
      bottom: Math.max(first.bottom, second.bottom),
      left: Math.max(first.left, second.left, leastLeft),
    };
    plot = {
      width: room.width - inner.left - inner.right,
      height: room.height - inner.top - inner.bottom,
    };
    resize(plot);
  }
  x.axis.margin(inner);
  y.axis.margin(inner);
  return { ...plot, inner, isDragged: areDragged };
}
