import { select } from 'd3-selection';
import type { ChartData, ChartSeries } from './chart-data';
import type { Drawable } from './selections';

/** Draws a chart into an element, which keeps the data for later drawings. */
export function drawOn<Item = ChartSeries>(
  element: SVGSVGElement,
  chart: (elements: Drawable<SVGSVGElement, ChartData<Item>>) => void,
  data: ChartData<Item>,
): void {
  select<SVGSVGElement, unknown>(element).datum(data).call(chart);
}
