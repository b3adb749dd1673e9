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
  /** The room for the plot with its axes. */
  room: PlotSize;
  /** Fits the model, the ticks and their lines to a size of the plot. */
  resize(plot: PlotSize): void;
  /** Whether the groups can be dragged: then labels need no room beside the plot. */
  isDragged?(plot: PlotSize): boolean;
  /** What has to be free on the left in any case. */
  leastLeft?: number;
}

const NO_MARGIN: Margin = { top: 0, right: 0, bottom: 0, left: 0 };

/**
 * Finds the size of a plot between its axes. Each axis needs the more room the longer its labels are, and takes it
 * from the other one, whose labels then may need another place: so both are asked in turn.
 */
export function fitAxes({
  x,
  y,
  room,
  resize,
  isDragged,
  leastLeft = 0,
}: Axes): PlotSize & { inner: Margin } {
  let inner = NO_MARGIN;
  let plot = room;
  x.axis.margin(NO_MARGIN);
  y.axis.margin(NO_MARGIN);
  resize(plot);
  for (const { axis, group } of [y, x, y, x, y]) {
    axis.margin(inner).fit(group);
    const first = isDragged?.(plot) ? { ...x.axis.margin(), left: 0, right: 0 } : x.axis.margin();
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
  return { ...plot, inner };
}
