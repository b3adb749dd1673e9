/*
 * Checks the color and class string that each mode's rules give a single series, and the case
 * where a series with classes of its own leaves its color to the stylesheet.
 */
import { expect, it } from 'vitest';
import { type ColorOptions, getColorRules } from './colour-modes';

// In the first row, index 8 with a step of 2 gives 16, which wraps at 14 colors to 02. The
// graduated row lies at 1 / 2 between black and white, hence 128.
it.each<[mode: string, options: ColorOptions, index: number, color: string, classes: string]>([
  ['class', { step: 2 }, 8, 'inherit', 'fv-series fv-series-8 fv-fill02 fv-stroke02'],
  ['class', {}, 3, 'inherit', 'fv-series fv-series-3 fv-fill03 fv-stroke03'],
  ['data', {}, 1, '#123456', 'fv-series fv-series-1 own'],
  ['default', {}, 1, '#123456', 'fv-series fv-series-1'],
  ['graduated', { c1: '#000', c2: '#fff', l: 2 }, 1, 'rgb(128, 128, 128)', 'fv-series fv-series-1'],
])('colors series by the mode "%s"', (mode, options, index, color, classes) => {
  const series = { color: '#123456', classes: 'own' };
  const rules = getColorRules(mode, options);
  expect([rules.color(series, index), rules.classes(series, index)]).toEqual([color, classes]);
});

it('leaves the color of series with classes to the stylesheet, if the chart wants that', () => {
  const { color } = getColorRules('data', {}, true);
  expect([{ classes: 'own' }, { color: '#123456' }].map((series) => color(series, 0))).toEqual([
    'inherit',
    '#123456',
  ]);
});
