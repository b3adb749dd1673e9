/*
 * Runs the conversion on small inputs of each format and compares the outcome as short texts. A
 * case holds the chart type, the bar type, the input, the expected series and the expected group
 * labels. The series are written as their key followed by x:y pairs, which keeps the expectations
 * on one line.
 */
import { expect, it } from 'vitest';
import type { ChartSeries } from '../base/chart-data';
import { type LooseData, transform } from './transform';

type Case = [
  name: string,
  type: Parameters<typeof transform>[1],
  barType: string | undefined,
  given: LooseData,
  series: string[],
  groups?: unknown[],
];

const getTable = (): unknown[][] => [
  ['', 'A', 'B'],
  ['Jan', 1, 2],
  ['Feb', 3, 4],
];
/**
 * Builds series with plain values: items([5], [6]) has the keys S1 and S2.
 */
const items = (...rows: number[][]) => rows.map((values, index) => ({ key: `S${index + 1}`, values }));

it.each<Case>([
  [
    'a table with names',
    'line',
    undefined,
    { values: getTable() },
    ['A 1:1 2:3', 'B 1:2 2:4'],
    ['Jan', 'Feb'],
  ],
  [
    'a table of numbers',
    'line',
    undefined,
    {
      properties: { xDataType: 'numeric' },
      values: [
        ['', 'A'],
        [10, 5],
        [20, 7],
      ],
    },
    ['A 10:5 20:7'],
  ],
  [
    'years',
    'line',
    undefined,
    {
      properties: { xDataType: 'datetime' },
      values: [
        ['', 'A'],
        [2020, 5],
      ],
    },
    [`A ${Date.UTC(2020, 0)}:5`],
  ],
  [
    'values for the groups',
    'multibar',
    'grouped',
    { properties: { labels: ['x', 'y'] }, data: items([1, 2], [3, 4]) },
    ['S1 1:1 2:2', 'S2 1:3 2:4'],
    ['x', 'y'],
  ],
  ['one bar for each series', 'multibar', 'grouped', { data: items([5, 0], [0, 6]) }, ['S1 0:5', 'S2 1:6']],
  [
    'one bar for each label',
    'multibar',
    'grouped',
    { properties: { labels: ['S1', 'S2'] }, data: items([5], [6]) },
    ['S1 1:5', 'S2 2:6'],
    ['S1', 'S2'],
  ],
  ['sums', 'multibar', 'basic', { data: items([1, 4], [2, 0], [3, 0]) }, ['Series 0 0:6 1:4']],
  [
    'slices',
    'pie',
    undefined,
    {
      values: [
        { key: 'X', value: 0 },
        { key: '', value: 3, values: [1] },
      ],
    },
    ['X 0 off', 'undefined 3'],
  ],
  ['a funnel from its end', 'funnel', undefined, { data: items([1, 2], [4]) }, ['S2 0:4', 'S1 0:3']],
  ['nothing', 'line', undefined, { data: [{ key: 'A' }] }, []],
])('makes a chart of %s', (_name, type, barType, given, series, groups) => {
  // The default covers results without any list of series.
  const { properties, data = [] } = transform(given, type, barType);
  // A series with its own value, such as a slice, shows that instead of pairs. The check is for a
  // missing value, so a slice of zero still reads "X 0 off".
  const read = (data as ChartSeries[]).map(({ key, value, values = [], disabled }) => {
    const amounts = value ?? values.map(({ x, y }) => `${x}:${y}`).join(' ');
    return `${key} ${amounts}${disabled ? ' off' : ''}`;
  });
  expect(read).toEqual(series);
  // Cases that leave out the groups expect undefined here, so they also prove that no groups were
  // made.
  expect(properties?.groups?.map(({ label }) => label)).toEqual(groups);
});
