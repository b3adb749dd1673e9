/*
 * Checks the number formatters against exact texts, and the counting of decimals on which they
 * rely. The first table calls the formatters while the tests are collected, so each row already
 * holds the finished text and the test only compares it.
 */
import { expect, it } from 'vitest';
import {
  countSigFigsAfter,
  numberFormat,
  numberFormatFixed,
  numberFormatPercent,
  numberFormatSI,
  numberFormatSIFixed,
} from './numbers';

const GERMAN = { decimal: ',', thousands: '.', currency: ['', ' €'] as [string, string] };

// Rounding comes after the choice of a unit: 999.999 is below 1000, so it becomes 1,000 and not
// 1k. A number that would round to 0 keeps one significant digit, as 0.004 does. Money with
// decimals gets two where one would be left: $12.50.
it.each([
  [numberFormat(1234.5678, 2), '1,234.57'],
  [numberFormat(1234, 2), '1,234'],
  [numberFormat(1234.5, 2, true), '$1,234.50'],
  [numberFormat(-1234.5, 2, true), '-$1,234.50'],
  [numberFormat(0), '0'],
  [numberFormat(0, 2, true), '$0'],
  [numberFormat('n/a'), 'n/a'],
  [numberFormat(undefined), ''],
  [numberFormat(0.0000015), '0.0000015'],
  [numberFormat(1e15), '1,000,000,000,000,000'],
  [numberFormat(1234.5, 2, true, GERMAN), '1.234,50 €'],
  [numberFormatFixed(1234.5, 0), '1,235'],
  [numberFormatFixed(2, undefined, true), '$2.00'],
  [numberFormatSI(1500, 2), '1.5k'],
  [numberFormatSI(1500, 2, false, GERMAN), '1,5k'],
  [numberFormatSI(1000, 2), '1k'],
  [numberFormatSI(1234567, 2), '1.23M'],
  [numberFormatSI(999.999, 2), '1,000'],
  [numberFormatSI(0.5, 2), '0.5'],
  [numberFormatSI(0.004, 2), '0.004'],
  [numberFormatSI(12.5, 2, true), '$12.50'],
  [numberFormatSI(12, 2, true), '$12'],
  [numberFormatSI(1500, 2, true), '$1.5k'],
  [numberFormatSI(1.2e9, 1, true), '$1.2B'],
  [numberFormatSI(1.2e9, 1, true, { ...GERMAN, billions: ' Mrd.' }), '1,2 Mrd. €'],
  [numberFormatSI('none'), 'none'],
  [numberFormatSIFixed(1234567, 1, false, undefined, 1000), '1,234.6k'],
  [numberFormatSIFixed(500000, 1, true, GERMAN, 1e6), '0,5M €'],
  [numberFormatSIFixed(12, 0, false, undefined, 0), '12'],
  [numberFormatSIFixed(0.5, 2, true, undefined, 0.1), '$0.50'],
  [numberFormatPercent(1, 4), '25%'],
  [numberFormatPercent(1, 3), '33.3%'],
  [numberFormatPercent(1, 0), '100%'],
])('writes %s', (written, expected) => {
  expect(written).toBe(expected);
});

// An exponent shifts the count: 1.5e-7 has one decimal plus seven, and 1e21 would be negative, so
// it counts as 0. A comma is read as a decimal point.
it.each([
  [12.5, 1],
  [100, 0],
  ['1.50k', 1],
  ['12,5', 1],
  [1.5e-7, 8],
  [1e21, 0],
])('finds the decimals of %s', (value, decimals) => {
  expect(countSigFigsAfter(value)).toBe(decimals);
});
