/*
 * Checks that `language` replaces only the given texts, and that `translate` returns the path
 * itself for a whole group or an unknown path.
 */
import { expect, it } from 'vitest';
import { language } from './strings';

it("merges the caller's texts into the defaults, and finds them by their path", () => {
  const strings = language({ legend: { close: 'Less' }, noLabel: 'none' });
  const paths = ['legend.close', 'legend.open', 'noLabel', 'tooltip.percent', 'tooltip', 'a.b.c'];
  expect(paths.map(strings.translate)).toEqual([
    'Less',
    'Show legend',
    'none',
    'Percent',
    'tooltip',
    'a.b.c',
  ]);
  // Completed texts can be passed in again.
  expect(language(strings).translate('legend.close')).toBe('Less');
});
