/*
 * Checks formatting and parsing with tables of arguments and expected texts, mostly edge cases.
 */
import { expect, test } from 'vitest';
import { formatNumber, unformatNumberString } from './numbers';

// 1.005 gives 1.01 because the rounding is decimal, and -0.001 loses its sign because it rounds to
// zero.
test.each<[Parameters<typeof formatNumber>, string]>([
  [[1234567.891, 2, 2, ',', '.'], '1,234,567.89'],
  [[1.005, 2, 2], '1.01'],
  [[2.5, null, 0], '3'],
  [[1234.5, null, null, ' ', ','], '1 234,5'],
  [[999, 2, 2, ','], '999.00'],
  [[-0.001, 2, 2], '0.00'],
  [['n/a', 2, 2], 'n/a'],
  [[null, 2, 2], ''],
])('formats %j as %s', (args, text) => {
  expect(formatNumber(...args)).toBe(text);
});

// An empty result means that the text was refused. "0.125" with periods as grouping is refused,
// since a grouped number can't start with 0 and reading it as 125 would be wrong.
test.each([
  ['1.234,50', '.', ',', '1234.50'],
  ['-1,234', ',', '.', '-1234'],
  ['12,5', ',', ',', '12.5'],
  ['1.234', ',', ',', ''],
  ['1.000.000', '.', ',', '1000000'],
  ['0.125', '.', ',', ''],
  ['.125', '.', ',', ''],
  ['1234.567', '.', ',', ''],
  ['twelve', ',', '.', ''],
  ['1e3', ',', '.', ''],
  ['\u22121,234', ',', '.', '-1234'],
  ['\u200e-\u0662\u0663\u200f', ',', '.', '-23'],
  ['\u06f1\u066c\u06f2\u06f3\u06f4\u066b\u06f5', '.', ',', '1234.5'],
  ['1\u066c234', ',', ',', ''],
  ['1\u202f234,50', '\u00a0', ',', '1234.50'],
  ['1\u2019234.50', "'", '.', '1234.50'],
  ['12\t345', ' ', ',', ''],
])('parses %s with "%s" and "%s"', (text, grouping, decimal, plain) => {
  expect(unformatNumberString(text, grouping, decimal)).toBe(plain);
});
