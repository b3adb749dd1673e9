import { expect, it, vi } from 'vitest';
import type { ChartData } from './base/chart-data';
import { drawOnPage } from './chart-test-page';
import { fravel } from './index';

const { bubbleChart, funnelChart, gaugeChart, lineChart, multibarChart, paretoChart, pieChart } =
  fravel.charts;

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
    for (const place of ['.fv-legend-wrap, .fv-controls-wrap', '[class*="fv-series-"]']) {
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
  const tell = vi.fn();
  const click = (element: Element, selector: string) =>
    element.querySelector(selector)?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  const bubbles = bubbleChart().clipVoronoi(false).seriesClick(tell);
  const plot = drawOnPage(bubbles, getDeals());
  // The areas that react to the pointer appear with a delay.
  await expect.poll(() => plot.querySelector('.fv-path-0')).not.toBeNull();
  click(plot, '.fv-path-0');
  const deals = [expect.objectContaining({ id: 'a' }), expect.objectContaining({ id: 'b' })];
  expect(tell).toHaveBeenLastCalledWith(deals, expect.anything(), bubbles, undefined);

  const pareto = paretoChart().seriesClick(tell);
  const element = drawOnPage(pareto, getData());
  click(element, '.fv-bar');
  expect(tell.mock.lastCall?.[3].node()).toBe(element);

  const gauge = gaugeChart();
  gauge.gauge.dispatch.on('elementClick.test', tell);
  click(drawOnPage(gauge, getData()), '.fv-base');
  expect(tell.mock.lastCall?.[0]).toMatchObject({ index: 0, point: { y1: 15 } });

  const funnel = funnelChart().seriesClick(tell);
  const parts = drawOnPage(funnel, getData()).querySelectorAll('.fv-slice');
  parts[2]?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  expect(tell.mock.lastCall?.[1]).toMatchObject({ seriesIndex: 1, point: { index: 0, value: 20 } });
});
