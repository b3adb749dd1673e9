import { beforeEach, expect, it } from 'vitest';
import type { ChartData } from '../../charts/base/chart-data';
import { startApp } from '../../test-app';
import { getChartKind, transformDataToChartData } from './report-chart-data';

beforeEach(() => {
  startApp();
});

/** One number for each group. */
const plain = {
  properties: [{ seriesName: 'Deals' }],
  label: ['New', ['Won'], ''],
  values: [
    { label: 'New', values: ['3'], valuelabels: ['€3'] },
    { label: 'Won', values: [4] },
    { label: '', values: [1] },
  ],
};
/** A number for each priority in each group. */
const crossed = {
  label: ['High', 'Low'],
  values: [
    { label: 'New', values: [3, 1] },
    { label: 'Won', values: ['odd', 2] },
  ],
};
const pointer = { label: '', values: [0], gvalue: 5 };

const read = ({ data = [] }: ChartData) =>
  data.map(
    ({ key, value, values = [] }) => `${key} ${value ?? values.map(({ x, y }) => `${x}:${y}`).join(' ')}`,
  );

it.each([
  ['pie chart', plain, ['None 1', 'Won 4', 'New 3']],
  ['funnel chart', crossed, ['Won 2', 'New 4']],
  ['bar chart', plain, ['Deals 1:3 2:4 3:1']],
  ['bar chart', { ...plain, properties: [{ base_module: 'Cases' }] }, ['Cases 1:3 2:4 3:1']],
  ['bar chart', crossed, ['New 1:4 2:0', 'Won 1:0 2:2']],
  ['horizontal group by chart', crossed, ['High 1:3 2:0', 'Low 1:1 2:2']],
  ['some other chart', plain, ['New 1:3 2:0 3:0', 'Won 1:0 2:4 3:0', 'None 1:0 2:0 3:1']],
  ['line chart', crossed, ['New 1:3 2:1', 'Won 1:0 2:2']],
  ['line chart', plain, ['New 1:3', 'Won 2:4', 'None 3:1']],
  ['gauge chart', { ...plain, values: [pointer, ...plain.values] }, ['New 3', 'Won 4', 'None 1']],
  ['bar chart', { label: [], values: [] }, []],
])('draws a %s from its rows', (type, report, expected) => {
  expect(read(transformDataToChartData(report, getChartKind(type)))).toEqual(expected);
});
