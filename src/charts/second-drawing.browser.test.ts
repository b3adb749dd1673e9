/*
 * Compares the markup of a chart that is redrawn after changes with that of a new chart for the
 * same state. The new drawings are read first, then a single chart goes through the same three
 * states in order.
 */
import { expect, it } from 'vitest';
import type { ChartData } from './base/chart-data';
import { drawOnPage } from './chart-test-page';
import { fravel } from './index';

const { funnelChart, gaugeChart, lineChart, multibarChart, paretoChart, pieChart } = fravel.charts;

/** Returns a series for each row, with an amount for each quarter. */
const getData = (...rows: number[][]): ChartData => ({
  properties: { groups: [{ label: 'Q1' }, { label: 'Q2' }] },
  data: rows.map((amounts, index) => ({
    key: `Source ${index + 1}`,
    values: amounts.map((y, group) => ({ x: group + 1, y })),
  })),
});

const getRevenue = () => getData([100, 50], [5, 10], [20, 30]);

/** Returns the drawing as a list, without the ids that every chart has for itself. */
const read = (element: SVGSVGElement) =>
  element.outerHTML.replaceAll(/ id="[^"]*"|url\([^)]*\)/g, '').split('<');

it.each([
  ['a pie', pieChart],
  ['a pie with textures', () => pieChart().textureFill(true)],
  ['a funnel', funnelChart],
  ['a gauge', gaugeChart],
  ['stacked bars', multibarChart],
  ['bars side by side', () => multibarChart().stacked(false).showValues(true)],
  ['lines', lineChart],
  ['areas', () => lineChart().isArea(true)],
  ['a pareto chart', paretoChart],
])('draws %s after each change as if it were new', (_name, createChart) => {
  const drawNew = (data: ChartData) => read(drawOnPage(createChart(), data));
  // The expected result of hiding the first series: the same data, with that series disabled from
  // the start.
  const partial = getRevenue();
  Object.assign(partial.data?.[0] ?? {}, { disabled: true });
  const [all, withoutFirst, later] = [getRevenue(), partial, getData([7, 50], [60, 10], [20, 5])].map(
    drawNew,
  );

  const data = getRevenue();
  const chart = createChart();
  const element = drawOnPage(chart, data);
  // The list goes by position, so its one entry is about the first series.
  const hideFirst = (isHidden: boolean) =>
    chart.dispatch.call('changeState', chart, { disabled: [isHidden] });
  hideFirst(true);
  expect(read(element)).toEqual(withoutFirst);
  hideFirst(false);
  expect(read(element)).toEqual(all);
  // New series are only hidden if they say so themselves.
  hideFirst(true);
  // Replaces the rows within the object that the chart already has. The first series is hidden at
  // this point, and that must not carry over to the new first row.
  data.data = getData([7, 50], [60, 10], [20, 5]).data;
  chart.update();
  expect(read(element)).toEqual(later);
});
