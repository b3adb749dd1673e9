import { beforeEach, describe, expect, it } from 'vitest';
import type { ChartData, ChartPoint, ChartSeries } from './base/chart-data';
import { drawOnPage } from './chart-test-page';
import { fravel } from './index';

const ATTACK = '<img src=x onerror="document.title=1">';

const charts = {
  pie: () => fravel.charts.pieChart(),
  donut: () => fravel.charts.pieChart().donut(true).hole(12).donutLabelsOutside(false),
  funnel: () => fravel.charts.funnelChart(),
  'stacked bars': () => fravel.charts.multibarChart().showValues('total'),
  'horizontal bars, side by side': () =>
    fravel.charts.multibarChart().vertical(false).stacked(false).showValues(true).allowScroll(false),
  lines: () => fravel.charts.lineChart(),
  areas: () => fravel.charts.lineChart().isArea(true).interpolate('cardinal'),
  pareto: () => fravel.charts.paretoChart().showValues('total'),
};

const createSeries = (key: string, amounts: unknown[]): ChartSeries => ({
  key,
  values: amounts.map((y, index): ChartPoint => ({ x: index + 1, y })),
});

const createData = (series: ChartSeries[], label = 'Group'): ChartData => ({
  properties: {
    title: label,
    groups: series[0]?.values?.map((_point, index) => ({ label: `${label} ${index + 1}` })),
    // What only a pareto chart reads.
    groupData: series[0]?.values?.map(() => ({ l: label, t: 0 })),
    quota: 2,
    quotaLabel: label,
  },
  data: series,
});

/** Data that a server may send, though nobody would expect it. */
const strange: Record<string, () => ChartData> = {
  'no series': () => createData([]),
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
  markup: () => createData([createSeries(ATTACK, [3, 4]), createSeries('B', [2, 5])], ATTACK),
};

/** Where two drawings begin to differ. */
function findChange(before: string, after: string): string | undefined {
  const start = [...before].findIndex((letter, index) => letter !== after[index]);
  if (before === after) return undefined;
  return `${before.slice(start - 60, start + 40)} ⇒ ${after.slice(start - 60, start + 40)}`;
}

beforeEach(() => {
  document.title = 'Test';
});

describe.each(Object.entries(charts))('%s', (_name, create) => {
  it.each(Object.entries(strange))('draws %s, and the same again', (_kind, getData) => {
    const chart = create();
    const element = drawOnPage(chart, getData());
    const drawing = element.outerHTML;
    expect(drawing).not.toMatch(/NaN|Infinity/);
    chart.update();
    expect(findChange(drawing, element.outerHTML)).toBeUndefined();

    // Tooltips hold labels as well.
    for (const each of element.querySelectorAll('.fv-base')) {
      each.dispatchEvent(new MouseEvent('mouseover', { bubbles: true, clientX: 50, clientY: 50 }));
      break;
    }
    expect(document.body.innerHTML).not.toMatch(/NaN|Infinity/);
    expect(document.querySelector('img')).toBeNull();
  });
});
