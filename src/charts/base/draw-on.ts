import { select } from 'd3-selection';
import type { Drawable } from './selections';

/** Draws a chart into an element. The element keeps the data for later redraws. */
export function drawOn<Data>(
  element: SVGSVGElement,
  chart: (elements: Drawable<SVGSVGElement, Data>) => void,
  data: Data,
): void {
  select<SVGSVGElement, unknown>(element).datum(data).call(chart);
}
