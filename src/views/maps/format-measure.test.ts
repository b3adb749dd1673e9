import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { formatMeasure } from './format-measure';

test.each([
  ['en_us', '.', 1.5, 'mile', '1.5 miles'],
  ['en_us', '.', 1, 'mile', '1 mile'],
  ['de_DE', ',', 1.3, 'kilometer', '1,3 Kilometer'],
  ['de_DE', '.', 1.3, 'kilometer', '1.3 Kilometer'],
])('in %s, with "%s" before decimals, %d %s are %s', (language, decimal_separator, value, unit, text) => {
  startApp({ user: { preferences: { decimal_separator } } });
  app.lang.setCurrentLanguage(language);
  expect(formatMeasure(value, unit, { unitDisplay: 'long' })).toBe(text);
});
