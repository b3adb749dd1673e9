/*
 * Checks how records become stacked rows, ordered series and month ticks, with one small data set
 * that includes an unparseable date.
 */
import { expect, it } from 'vitest';
import { getMonthTicks, prepareBubbles } from './bubble-data';

const prepare = (items: Parameters<typeof prepareBubbles>[0]) =>
  prepareBubbles(items, {
    groupBy: ({ stage }) => stage,
    filterBy: ({ probability }) => probability,
    radius: 10,
    disabled: [],
  });

/**
 * The amount of 5000 has no valid date. If it counted, New would have the largest sum and be the
 * top row, not the lowest.
 */
const deals = [
  { x: '2024-01-31', y: 600, stage: 'Proposal', probability: '100' },
  { x: '2024-02-10', y: 400, stage: 'Won', probability: '5' },
  { x: '2024-02-11', y: 600, stage: 'Won', probability: '10' },
  { x: '2024-03-01', y: 50, stage: 'New', probability: '5' },
  { x: 'soon', y: 5000, stage: 'New', probability: '7' },
];

it('stacks the rows by their sums, and places bubbles in a row by their amounts', () => {
  const { all, bands } = prepare(deals);
  expect(bands.map(({ key, y }) => [key, Math.round(y)])).toEqual([
    ['New', 10],
    ['Proposal', 343],
    ['Won', 677],
  ]);
  // Won starts at 677, and its amounts span the row's inner height of 313, so 400 is at 677 and
  // 600 at 990.
  const heights = all.flatMap(({ key, values }) => values.map(({ y }) => [key, Math.round(y)]));
  expect(heights).toEqual([
    ['5', 677],
    ['5', 10],
    ['10', 990],
    ['100', 343],
  ]);
});

it('shows whole months, with their names in the middle', () => {
  const { months } = prepare(deals);
  const toDay = (date: Date) => date.toISOString().slice(0, 10);
  expect(months.map(toDay)).toEqual(['2024-01-01', '2024-03-31']);
  expect(getMonthTicks(months).map(toDay)).toEqual(['2024-01-15', '2024-02-14', '2024-03-15']);
});
