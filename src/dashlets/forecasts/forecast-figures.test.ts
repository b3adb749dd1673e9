import { expect, it } from 'vitest';
import { startApp } from '../../test-app';
import { compareCase, readFigures } from './forecast-figures';

it.each([
  [1000, 200, 500, 'SHORT', '30%', 300],
  [1000, 400, 700, 'EXCEED', '10%', 100],
  [1000, 1000, 0, 'MEETING_QUOTA', undefined, 0],
  [0, 0, 0, undefined, undefined, 0],
  [0, 0, 500, 'EXCEED', '0%', 500],
  [1000, 0, 995, 'SHORT', '0.5%', 5],
  [1000, 0, 985, 'SHORT', '2%', 15],
])('compares a quota of %i with %i closed and %i expected', (quota, closed, likely, ...expected) => {
  startApp();
  const { label, percent, difference } = compareCase('likely', { quota, closed, likely, best: 0, worst: 0 });
  expect([label?.replace('LBL_FORECAST_DETAILS_', ''), percent, difference]).toEqual(expected);
});

it('uses the amounts that a manager adjusted, where there are any', () => {
  const progress = {
    ...{ likely_case: 10, likely_adjusted: '0', best_case: 20, best_adjusted: 18, amount: 5 },
    ...{ worst_case: 7, worst_adjusted: '' },
  };
  expect(readFigures(progress, true)).toMatchObject({ likely: 10, best: 18, worst: 7 });
  expect(readFigures(progress, false)).toMatchObject({ likely: 5, best: 20 });
});
