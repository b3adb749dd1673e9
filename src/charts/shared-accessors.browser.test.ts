/*
 * Checks in a real page that different kinds of charts share the same conventions: color lists,
 * click listeners, custom readers and settings that can be read back. Each test creates its charts
 * and data anew, because drawing can fill in members of the data.
 */
import { expect, it, vi } from 'vitest';
import type { ChartData } from './base/chart-data';
import { drawOnPage } from './chart-test-page';
import { fravel } from './index';

const { bubbleChart, funnelChart, gaugeChart, lineChart, multibarChart, paretoChart, pieChart } =
  fravel.charts;

/**
 * The totals in groupData match the values: 10 + 20 = 30 for the first group, and 5 + 7 = 12 for
 * the second. The series add up to 15 and 27.
 */
const getData = (): ChartData => ({
  properties: {
    groups: [{ label: 'Q1' }, { label: 'Q2' }],
    groupData: [
      { l: 'Q1', t: 30 },
      { l: 'Q2', t: 12 },
    ],
  },
  data: [
    {
      key: 'New',
      values: [
        { x: 1, y: 10 },
        { x: 2, y: 5 },
      ],
    },
    {
      key: 'Old',
      values: [
        { x: 1, y: 20 },
        { x: 2, y: 7 },
      ],
    },
  ],
});

const getDeals = () => ({
  data: [
    { id: 'a', x: '2024-02-10', y: 10 },
    { id: 'b', x: '2024-02-20', y: 20 },
  ],
});

/**
 * One color for each of the two series, so both have to show up in every chart.
 */
const COLOURS = ['#112233', '#223344'];

it.each([
  ['pie', () => drawOnPage(pieChart().color(COLOURS), getData())],
  ['funnel', () => drawOnPage(funnelChart().color(COLOURS), getData())],
  ['gauge', () => drawOnPage(gaugeChart().color(COLOURS), getData())],
  ['lines', () => drawOnPage(lineChart().color(COLOURS), getData())],
  ['bars', () => drawOnPage(multibarChart().color(COLOURS), getData())],
  ['pareto', () => drawOnPage(paretoChart().color(COLOURS), getData())],
  ['bubbles', () => drawOnPage(bubbleChart().color(COLOURS), getDeals())],
])('%s accept a list of colors for plot and legend', (_name, draw) => {
  const element = draw();
  for (const colour of COLOURS) {
    // The legend and the plot are checked separately, since a color could reach one of them and
    // not the other. The first selector covers charts that have their legend among the controls.
    for (const place of ['.fv-legend-wrap, .fv-controls-wrap', '[class*="fv-series-"]']) {
      // The fill can be on the matched element or on anything inside it, so both are collected.
      const parts = [...element.querySelectorAll(place)].flatMap((part) => [
        part,
        ...part.querySelectorAll('*'),
      ]);
      expect(
        parts.some((part) => part.getAttribute('fill') === colour),
        `${place} in ${colour}`,
      ).toBe(true);
    }
  }
});

it('passes click listeners the data that the kind of chart promises', async () => {
  // All four charts report to this one mock, so the checks below look at its last call.
  const tell = vi.fn();
  // The event has to bubble to reach listeners on ancestors of the element. If nothing matches the
  // selector, no click takes place.
  const click = (element: Element, selector: string) =>
    element.querySelector(selector)?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  const bubbles = bubbleChart().clipVoronoi(false).seriesClick(tell);
  const plot = drawOnPage(bubbles, getDeals());
  // The areas that react to the pointer appear with a delay.
  await expect.poll(() => plot.querySelector('.fv-path-0')).not.toBeNull();
  click(plot, '.fv-path-0');
  const deals = [expect.objectContaining({ id: 'a' }), expect.objectContaining({ id: 'b' })];
  // The listener gets the list of deals first and the chart third. For bubbles, the fourth
  // argument is undefined.
  expect(tell).toHaveBeenLastCalledWith(deals, expect.anything(), bubbles, undefined);

  const pareto = paretoChart().seriesClick(tell);
  const element = drawOnPage(pareto, getData());
  click(element, '.fv-bar');
  // Here the fourth argument is a selection, and its node is the svg element of the chart.
  expect(tell.mock.lastCall?.[3].node()).toBe(element);

  const gauge = gaugeChart();
  // This one listens to the model inside the chart. The name after the dot keeps the listener
  // apart from others for the same event.
  gauge.gauge.dispatch.on('elementClick.test', tell);
  click(drawOnPage(gauge, getData()), '.fv-base');
  // The first section ends at the sum of its series: 10 + 5 = 15.
  expect(tell.mock.lastCall?.[0]).toMatchObject({ index: 0, point: { y1: 15 } });

  const funnel = funnelChart().seriesClick(tell);
  const parts = drawOnPage(funnel, getData()).querySelectorAll('.fv-slice');
  // The first series takes up two slices, for 10 and 5. The third slice is thus the first point of
  // the second series, with the value 20.
  parts[2]?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  expect(tell.mock.lastCall?.[1]).toMatchObject({ seriesIndex: 1, point: { index: 0, value: 20 } });
});

/** Returns data whose members have other names than those that charts look for. */
const getOwnMembers = () => ({
  data: [
    { key: 'n', name: 'New', amount: 3, values: undefined },
    { key: 'o', name: 'Old', amount: 5, values: undefined },
  ],
});

it.each([
  ['a pie', pieChart],
  ['a funnel', funnelChart],
])('%s reads keys, amounts and numbers where the caller has them', (_name, create) => {
  // Reads from the series of a slice, because that is where the caller's own members are.
  const member = (name: string) => (slice: object) => Reflect.get(Reflect.get(slice, 'series'), name);
  const chart = create().getKey(member('name')).getValue(member('amount')).getCount(member('amount'));
  const element = drawOnPage(chart, getOwnMembers());
  const text = element.querySelector('.fv-pie-wrap, .fv-funnel-wrap')?.textContent;
  expect(text).toContain('New');
  expect(text).toContain('Old');
  // The second drawing gets the same objects, in which the first may have filled in missing
  // members. There must still be one slice for each series.
  chart.update();
  expect(element.querySelectorAll('.fv-slice')).toHaveLength(2);
});

it('draws sections of a gauge that only have a length, and lines whose points have other members', () => {
  const sections = {
    data: [
      { key: 'Low', y: 3 },
      { key: 'High', y: 5 },
    ],
  };
  const gauge = gaugeChart();
  const element = drawOnPage(gauge, sections);
  gauge.update();
  // The lengths 3 and 5 add up to the end of the scale, 8.
  expect([element.querySelectorAll('.fv-slice').length, gauge.maxValue()]).toEqual([2, 8]);

  // The points have no usable x and no y at all, so a line can only come from the readers. The
  // days are 0, 10 and 20.
  const getPoints = (...sums: number[]) => sums.map((sum, index) => ({ x: undefined, day: 10 * index, sum }));
  const lines = lineChart()
    .x((point) => Reflect.get(point, 'day'))
    .y((point) => Reflect.get(point, 'sum'));
  const plot = drawOnPage(lines, { data: [{ key: 'New', values: getPoints(3, 8, 1) }] });
  const before = plot.querySelector('path.fv-line')?.getAttribute('d');
  // Asks for three points with plain numbers. A NaN in the path would fail here.
  expect(before).toMatch(/^M[\d.]+,[\d.]+L[\d.]+,[\d.]+L/);
  lines.update();
  expect(plot.querySelector('path.fv-line')?.getAttribute('d')).toBe(before);
});

// Each row sets something and returns what can be read back. For the areas around points, false is
// right: turning useVoronoi off also turns clipVoronoi off, and turning it on again leaves that as
// it is.
it.each([
  ['the tick size of an axis', () => lineChart().xAxis.tickSize(9).tickSize(), 9],
  ['the areas around points', () => lineChart().useVoronoi(false).useVoronoi(true).clipVoronoi(), false],
  ['the texts of a legend', () => paretoChart().strings().translate('barLegend.open'), 'Show bar legend'],
  [
    'a highlighted series',
    () => {
      const { properties, data = [] } = getData();
      // Just the first series is marked, so exactly one group should have the class.
      const bars = { properties, data: [{ ...data[0], hover: true }, data[1] ?? {}] };
      return drawOnPage(multibarChart(), bars).querySelectorAll('.fv-series.hover').length;
    },
    1,
  ],
])('offers callers %s', (_what, read, expected) => {
  expect(read()).toBe(expected);
});
