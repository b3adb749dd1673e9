/*
 * Checks the chart data made from worksheets by comparing each series' key, type and amounts,
 * without drawing anything. One test covers the filtering and monthly sums of a person's deals,
 * the other the paired columns of a team.
 */
import { beforeEach, expect, it } from 'vitest';
import type { ChartData } from '../../charts/base/chart-data';
import { startApp } from '../../test-app';
import { drawOwnWorksheet, drawTeamWorksheet } from './worksheet-chart';

const labels = {
  dataset: { likely: 'Likely', likely_adjusted: 'Likely (adjusted)' },
  probability: { 50: 'Perhaps', 80: 'Surely', 100: 'Never asked for' },
};

const getAmounts = ({ data = [] }: ChartData) =>
  data.map(({ key, type, values = [] }) => [key, type, values.map(({ y }) => y)]);

beforeEach(() => {
  startApp();
});

it('adds up the deals of each month, including those that close at its very end, but not lost ones', () => {
  const deal = (
    probability: number,
    date_closed_timestamp: number,
    likely: unknown,
    forecast = 'include',
  ) => ({
    probability,
    date_closed_timestamp,
    likely,
    forecast,
  });
  // Only the first two deals count. 199 is still in May and 200 already in June, as both ends of a
  // month are included. The amount "odd" adds 0, 999 is outside both months, and the last two are
  // excluded or lost. No deal has probability 100, so that group gets no bar.
  const worksheet = {
    labels,
    'x-axis': [
      { label: 'May', start_timestamp: 100, end_timestamp: 199 },
      { label: 'June', start_timestamp: 200, end_timestamp: 299 },
    ],
    data: [
      deal(50, 199, '100'),
      deal(80, 200, 50),
      deal(80, 100, 'odd'),
      deal(50, 999, 7),
      deal(50, 100, 9, 'exclude'),
      { ...deal(80, 100, 30), sales_stage: 'Closed Lost' },
    ],
  };
  const chart = drawOwnWorksheet(worksheet, {
    dataset: 'likely',
    groupBy: 'probability',
    ranges: ['include'],
    lostStages: ['Closed Lost'],
  });
  expect(getAmounts(chart)).toEqual([
    ['Perhaps', 'bar', [100, 0]],
    ['Surely', 'bar', [0, 50]],
    ['Likely', 'line', [100, 150]],
  ]);
  // These are the totals of each month, not running ones: June has 50, while the line reaches 150.
  expect(chart.properties?.groupData).toEqual([
    { l: 'May', t: 100 },
    { l: 'June', t: 50 },
  ]);
});

it('shows a team by its members, next to the amounts that their manager adjusted', () => {
  const data = [
    { name: 'Sally', likely: 10, likely_adjusted: 9 },
    { name: 'Lin', likely: 20, likely_adjusted: 15 },
  ];
  expect(getAmounts(drawTeamWorksheet({ labels, data }, 'likely'))).toEqual([
    ['Likely', 'bar', [10, 20]],
    ['Likely (adjusted)', 'bar', [9, 15]],
    ['Likely', 'line', [10, 30]],
    ['Likely (adjusted)', 'line', [9, 24]],
  ]);
});
