import { beforeEach, expect, test } from 'vitest';
import type { ChartData } from '../../charts/base/chart-data';
import { loadCharts } from '../../charts/load-charts';
import { startScreens } from '../../test-screens';
import { ChartPlace, type Charts } from './chart-place';

let charts: Charts;

beforeEach(async () => {
  startScreens();
  charts = await loadCharts();
});

function addPlace(): { element: HTMLElement; place: ChartPlace } {
  const element = document.createElement('div');
  element.className = 'fv-chart';
  element.style.cssText = 'width: 360px; height: 600px';
  document.body.append(element);
  const place = new ChartPlace();
  place.moveTo(element);
  return { element, place };
}

test('hides the tooltip when the chart gets another size, because its parts move', async () => {
  const { element, place } = addPlace();
  place.draw(charts, charts.charts.pieChart(), { data: [{ key: 'Won', value: 3 }] });
  const hover = new MouseEvent('mouseover', { bubbles: true, clientX: 180, clientY: 300 });
  element.querySelector('.fv-slice .fv-base')?.dispatchEvent(hover);
  expect(document.querySelector('.xy-tooltip')).not.toBeNull();
  element.style.cssText = 'width: 600px; height: 360px';
  await expect.poll(() => document.querySelector('.xy-tooltip')).toBeNull();
});

test('highlights no part any more when a tap on it has opened another screen', () => {
  const { element, place } = addPlace();
  place.draw(charts, charts.charts.pieChart(), { data: [{ key: 'Won', value: 3 }] });
  const slice = element.querySelector('.fv-slice .fv-base');
  const tap = () => slice?.dispatchEvent(new MouseEvent('mouseover', { bubbles: true }));
  const isLit = () => element.querySelector('.hover') !== null;
  tap();
  expect(isLit()).toBe(true);
  place.hideTooltip();
  expect(isLit()).toBe(false);
  tap();
  expect(isLit()).toBe(true);
});

test('draws a tree, although it has no legend and no tooltips, and fits it into another size', async () => {
  const { element, place } = addPlace();
  const tree = charts.charts.treeChart();
  place.draw(charts, tree, { id: 'all', children: [{ id: 'sally' }, { id: 'lin' }] });
  expect(element.querySelectorAll('.fv-card')).toHaveLength(3);
  const getTransform = () => element.querySelector('.fv-tree')?.getAttribute('transform');
  const before = getTransform();
  element.style.cssText = 'width: 600px; height: 360px';
  await expect.poll(getTransform).not.toBe(before);
  place.destroy();
});

/** Presses an entry of the legend. */
function press(element: HTMLElement, name: string): void {
  const entry = [...element.querySelectorAll('[aria-pressed]')].find((each) => each.textContent === name);
  if (!entry) throw new Error(`The legend lacks ${name}.`);
  entry.dispatchEvent(new MouseEvent('click', { bubbles: true }));
}

/** Returns the drawing as a list, without the ids that every chart has for itself. */
const read = (element: HTMLElement) =>
  element.innerHTML.replaceAll(/ id="[^"]*"|url\([^)]*\)/g, '').split('<');

/** Returns a series for each amount, and its running total for charts that have one. */
const getSales = (amounts: Record<string, number>): ChartData => ({
  properties: { groups: [{ label: 'Q1' }, { label: 'Q2' }], groupData: [{ l: 'Q1' }, { l: 'Q2' }] },
  data: Object.entries(amounts).map(([key, y]) => ({
    key,
    values: [
      { x: 1, y },
      { x: 2, y: 2 * y },
    ],
  })),
});

const withLines = ({ properties, data = [] }: ChartData): ChartData => ({
  properties,
  data: [...data, ...structuredClone(data).map((series) => ({ ...series, type: 'line' as const }))],
});

type Draw = (place: ChartPlace, data: ChartData) => void;

test.each<[string, Draw]>([
  ['a pie', (place, data) => place.draw(charts, charts.charts.pieChart(), data)],
  ['a funnel', (place, data) => place.draw(charts, charts.charts.funnelChart(), data)],
  ['bars', (place, data) => place.draw(charts, charts.charts.multibarChart(), data)],
  ['lines', (place, data) => place.draw(charts, charts.charts.lineChart(), data)],
  ['a pareto chart', (place, data) => place.draw(charts, charts.charts.paretoChart(), withLines(data))],
  [
    'a pareto chart with bars side by side',
    (place, data) => place.draw(charts, charts.charts.paretoChart().stacked(false), withLines(data)),
  ],
  [
    'bubbles',
    (place, { data = [] }) => {
      const chart = charts.charts.bubbleChart().filterBy(({ name }) => name);
      chart.legend.key(({ key }) => String(key));
      const bubbles = data.map(({ key, values }) => ({ name: key, x: '2026-05-04', y: values?.[0]?.y }));
      place.draw(charts, chart, { data: bubbles });
    },
  ],
])('keeps a series of %s hidden when the data is loaded again', (_name, draw) => {
  const later = { Open: 7, Won: 20, Lost: 4 };
  const [reloaded, other] = [addPlace(), addPlace()];
  draw(reloaded.place, getSales({ Won: 10, Lost: 5 }));
  press(reloaded.element, 'Won');
  draw(reloaded.place, getSales(later));
  draw(other.place, getSales(later));
  const all = read(other.element);
  press(other.element, 'Won');
  expect(read(reloaded.element)).toEqual(read(other.element));
  expect(read(reloaded.element)).not.toEqual(all);
  press(reloaded.element, 'Won');
  expect(read(reloaded.element)).toEqual(all);
  draw(reloaded.place, getSales(later));
  expect(read(reloaded.element)).toEqual(all);
});

test('tells two hidden series of one name apart', () => {
  const { element, place } = addPlace();
  const draw = () => {
    const data = [10, 5].map((value) => ({ key: 'Anna Silva', value }));
    place.draw(charts, charts.charts.pieChart().colorData('data'), { data });
  };
  const getLegend = () =>
    Array.from(element.querySelectorAll('[aria-pressed]'), (entry) => entry.getAttribute('aria-pressed'));
  draw();
  const second = element.querySelectorAll('[aria-pressed]')[1];
  second?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  const pressed = getLegend();
  expect(new Set(pressed).size).toBe(2);
  draw();
  expect(getLegend()).toEqual(pressed);
});

test.each<[string, Record<string, number>]>([
  ['the new data has no such series', { Won: 10, Open: 5 }],
  ['nothing else is left to show', { Lost: 5, Won: 0 }],
])('forgets that a series was hidden when %s', (_case, next) => {
  const { element, place } = addPlace();
  const draw = (amounts: Record<string, number>) => {
    const data = Object.entries(amounts).map(([key, value]) => ({ key, value }));
    place.draw(charts, charts.charts.pieChart(), { data });
  };
  const countSlices = () => element.querySelectorAll('.fv-slice').length;
  draw({ Won: 10, Lost: 5 });
  press(element, 'Lost');
  expect(countSlices()).toBe(1);
  draw(next);
  expect(countSlices()).toBe(Object.values(next).filter(Boolean).length);
  draw({ Won: 10, Lost: 5 });
  expect(countSlices()).toBe(2);
});

test('keeps the options of a chart when the data is loaded again', () => {
  const { element, place } = addPlace();
  const draw = () => place.draw(charts, charts.charts.lineChart(), getSales({ Won: 10, Lost: 5 }));
  const getOptions = () =>
    Array.from(
      element.querySelectorAll('.fv-controls-wrap [aria-pressed=true]'),
      ({ textContent }) => textContent,
    );
  draw();
  for (const option of ['Monotone', 'Area', 'Basis']) press(element, option);
  draw();
  expect(getOptions()).toEqual(['Basis', 'Area']);
  for (const option of ['Monotone', 'Line']) press(element, option);
  draw();
  expect(getOptions()).toEqual(['Monotone', 'Line']);
  place.draw(charts, charts.charts.multibarChart().stacked(false), getSales({ Won: 10, Lost: 5 }));
  expect(getOptions()).toEqual(['Grouped']);
});
