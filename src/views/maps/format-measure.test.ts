import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { describeRoute } from './describe-route';
import { formatMeasure } from './format-measure';

test.each([
  ['en_us', '.', 1.5, 'mile', '1.5 miles'],
  ['en_us', '.', 1, 'mile', '1 mile'],
  ['de_DE', ',', 1.3, 'kilometer', '1,3 Kilometer'],
  ['de_DE_formal', '.', 1.3, 'kilometer', '1.3 Kilometer'],
])('in %s, with "%s" before decimals, %d %s are %s', (language, decimal_separator, value, unit, text) => {
  startApp({ user: { preferences: { decimal_separator } } });
  app.lang.setCurrentLanguage(language);
  expect(formatMeasure(value, unit, { unitDisplay: 'long' })).toBe(text);
});

test.each([
  ['km', ['8.4 km', '834 m', '40 m']],
  ['miles', ['5.2 mi', '0.5 mi', '131 ft']],
])('a route in %s has no steps without a length', (unit, texts) => {
  startApp();
  const steps = [834, 40].map((distance) => ({ label: '', street: '', distance }));
  const route = describeRoute({ line: [], steps, distance: 8400, duration: 60 }, unit);
  expect([route.distance, ...route.steps.map(({ distance }) => distance)]).toEqual(texts);
});
