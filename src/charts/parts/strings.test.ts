import { expect, it } from 'vitest';
import { language } from './strings';

it('lays the texts of a caller over its own, and finds them by their path', () => {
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
  // Texts that have been completed once can be given again.
  expect(language(strings).translate('legend.close')).toBe('Less');
});
