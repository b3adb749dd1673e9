/*
 * Draws every kind of chart with every set of unusual data, and checks each result in a real page.
 * A test builds its data, draws it, keeps the markup as text, redraws and compares. It then hovers
 * over one shape to get a tooltip, and searches the page for broken numbers and for an image that
 * a label could have created. The charts and the data are two tables of functions, so a new entry
 * in either is tested against the whole other table.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import type { ChartData, ChartPoint, ChartSeries } from './base/chart-data';
import type { Drawable } from './base/selections';
import { drawOnPage } from './chart-test-page';
import { fravel } from './index';

/**
 * Parsed as HTML, this text becomes an image element. Written as text, it stays a harmless label.
 */
const ATTACK = '<img src=x onerror="document.title=1">';

/** Draws a chart, and returns a function that redraws it. */
const draw = <Item>(
  chart: { (elements: Drawable<SVGSVGElement, ChartData<Item>>): void; update(): void },
  data: ChartData<Item>,
) => ({ element: drawOnPage(chart, data), update: () => chart.update() });

const { charts: kinds } = fravel;
/**
 * The settings differ on purpose, so that labels, stacking, directions and curves are drawn with
 * the odd data as well.
 */
const charts: Record<string, (data: ChartData) => ReturnType<typeof draw>> = {
  pie: (data) => draw(kinds.pieChart(), data),
  donut: (data) => draw(kinds.pieChart().donut(true).hole(12).donutLabelsOutside(false), data),
  funnel: (data) => draw(kinds.funnelChart(), data),
  gauge: (data) => draw(kinds.gaugeChart(), data),
  'stacked bars': (data) => draw(kinds.multibarChart().showValues('total'), data),
  'horizontal bars, side by side': (data) =>
    draw(kinds.multibarChart().vertical(false).stacked(false).showValues(true).allowScroll(false), data),
  lines: (data) => draw(kinds.lineChart(), data),
  areas: (data) => draw(kinds.lineChart().isArea(true).interpolate('cardinal'), data),
  pareto: (data) => draw(kinds.paretoChart().showValues('total'), data),
  // Bubble charts take a flat list of points. Each point keeps the key of its series, by which
  // they are grouped again here. Their dates run from 2024-02-10 to 2024-02-28 and then repeat, so
  // index 19 has the same day as index 0.
  bubbles: (data) =>
    draw(
      kinds.bubbleChart().groupBy(({ key }) => key),
      getBubbles(data),
    ),
};

/** Returns the points of all series, each with a date. */
const getBubbles = ({ properties, data }: ChartData): ChartData<Record<string, unknown>> => ({
  properties,
  data: data?.flatMap(({ key, values = [] }) =>
    values.map((point, index) => ({ ...point, key, x: `2024-02-${10 + (index % 19)}` })),
  ),
});

/**
 * The amounts stay as they are given, so text, null and NaN reach the charts. Only x is made up,
 * and counts from 1.
 */
const createSeries = (key: string, amounts: unknown[]): ChartSeries => ({
  key,
  values: amounts.map((y, index): ChartPoint => ({ x: index + 1, y })),
});

/**
 * The groups follow the first series alone: with two values they are "Group 1" and "Group 2", and
 * without any series there are none.
 */
const createData = (series: ChartSeries[], label = 'Group'): ChartData => ({
  properties: {
    title: label,
    groups: series[0]?.values?.map((_point, index) => ({ label: `${label} ${index + 1}` })),
    // Only pareto charts read these.
    groupData: series[0]?.values?.map(() => ({ l: label, t: 0 })),
    quota: 2,
    quotaLabel: label,
  },
  data: series,
});

/** Unusual data that a server could send. */
const strange: Record<string, () => ChartData> = {
  'no series': () => createData([]),
  // Not even the properties or the list of series exist here, unlike in the case above.
  nothing: () => ({}),
  'only zeros': () => createData([createSeries('A', [0, 0]), createSeries('B', [0, 0])]),
  'one point': () => createData([createSeries('A', [3])]),
  'negative values': () => createData([createSeries('A', [-3, 2]), createSeries('B', [4, -1])]),
  'what is no number': () =>
    createData([createSeries('A', [Number.NaN, 3]), createSeries('B', [null, Infinity])]),
  'numbers as text': () => createData([createSeries('A', ['3', '4.5']), createSeries('B', ['x', '1'])]),
  'tiny beside huge': () => createData([createSeries('A', [1e15]), createSeries('B', [0.001])]),
  '60 series': () =>
    createData(Array.from({ length: 60 }, (_, index) => createSeries(`S${index}`, [index, 1]))),
  '1,000 groups': () =>
    createData([
      createSeries(
        'A',
        Array.from({ length: 1000 }, (_, index) => index),
      ),
    ]),
  'a long label': () => createData([createSeries('Long '.repeat(60), [3, 4])], 'Label '.repeat(50)),
  Arabic: () => createData([createSeries('قيد التفاوض', [3, 4]), createSeries('مغلق', [2, 5])], 'الربع'),
  // The same text serves as series key, title, group label and quota label, so each place that
  // shows one of them is covered.
  markup: () => createData([createSeries(ATTACK, [3, 4]), createSeries('B', [2, 5])], ATTACK),
};

/** Returns the first difference between two drawings. */
function findChange(before: string, after: string): string | undefined {
  const start = [...before].findIndex((letter, index) => letter !== after[index]);
  // Equal drawings have no differing index, so this has to come before the slices.
  if (before === after) return undefined;
  return `${before.slice(start - 60, start + 40)} ⇒ ${after.slice(start - 60, start + 40)}`;
}

beforeEach(() => {
  document.title = 'Test';
});

// The names of the charts and of the data become the test names, so a failure tells which pair
// broke.
describe.each(Object.entries(charts))('%s', (_name, drawChart) => {
  it.each(Object.entries(strange))('draws %s, and the same again', (_kind, getData) => {
    const { element, update } = drawChart(getData());
    // This is a string, so the update below can't change it, although it works on the same
    // element.
    const drawing = element.outerHTML;
    expect(drawing).not.toMatch(/NaN|Infinity/);
    update();
    expect(findChange(drawing, element.outerHTML)).toBeUndefined();

    // Tooltips contain labels as well.
    for (const each of element.querySelectorAll('.fv-base')) {
      each.dispatchEvent(new MouseEvent('mouseover', { bubbles: true, clientX: 50, clientY: 50 }));
      // One tooltip is enough. A drawing without such a shape, as for empty data, simply skips the
      // loop.
      break;
    }
    // The whole body is searched this time, because a tooltip can lie outside the drawing.
    expect(document.body.innerHTML).not.toMatch(/NaN|Infinity/);
    expect(document.querySelector('img')).toBeNull();
  });
});
