/*
 * Checks that the label of a chart group turns into the first and last day of its period, in
 * several languages and with fiscal years that begin on different days.
 */
import { expect, it } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { getDateValues } from './date-values';

// The last column is the start of a fiscal year, of which only month and day matter. With 1 April,
// Q4 2025 begins nine months later, in January 2026. Week 53 of 2026 begins 52 weeks after Monday,
// 29 December 2025.
it.each<[string, string, string, string[] | undefined, string?]>([
  ['en_us', 'year', '2026', ['2026-01-01', '2026-12-31', 'year']],
  ['en_us', 'quarter', 'Q2 2026', ['2026-04-01', '2026-06-30', 'quarter']],
  ['en_us', 'quarter', '4 2026', ['2026-10-01', '2026-12-31', 'quarter']],
  ['en_us', 'month', 'February 2024', ['2024-02-01', '2024-02-29', 'month']],
  ['de_DE', 'month', 'März 2026', ['2026-03-01', '2026-03-31', 'month']],
  // The first week of 2026 begins in 2025.
  ['en_us', 'week', '1 2026', ['2025-12-29', '2026-01-04', 'week']],
  ['en_us', 'week', 'W53 2026', ['2026-12-28', '2027-01-03', 'week']],
  ['en_us', 'day', '2026-03-07', ['2026-03-07']],
  ['en_us', 'fiscalYear', '2025', ['2025-1-1', '2025-12-31', 'fiscalYear']],
  ['en_us', 'fiscalQuarter', 'Q2 2025', ['2025-4-1', '2025-6-30', 'fiscalQuarter']],
  ['en_us', 'fiscalYear', '2025', ['2025-4-6', '2026-4-5', 'fiscalYear'], '2020-04-06'],
  ['en_us', 'fiscalQuarter', 'Q4 2025', ['2026-1-1', '2026-3-31', 'fiscalQuarter'], '2020-04-01'],
  ['en_us', 'month', 'Sometime', undefined],
])('reads in %s the %s of "%s" as %j', (language, kind, label, expected, fiscalStart = '') => {
  startApp();
  app.lang.setCurrentLanguage(language);
  expect(getDateValues(label, kind, fiscalStart)).toEqual(expected);
});
