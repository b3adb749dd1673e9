/*
 * Checks decimal results that binary floating point would get wrong, and the rounding behind the
 * comparison of amounts. The table's results are computed while the file loads, before the last
 * test gives `app` its stubs.
 */
import { expect, test } from 'vitest';
import { app } from '../app';
import { MathHelper } from './math';

const math = new MathHelper();

test.each([
  ['0.1 + 0.2', math.add(0.1, 0.2), '0.3'],
  ['1.1 × 1.1', math.mul(1.1, '1.1'), '1.21'],
  ['0.3 - 0.1', math.sub('0.3', 0.1), '0.2'],
  ['1 ÷ 3', math.div(1, 3), '0.333333'],
  ['1.005 to cents', math.round(1.005, 2), '1.01'],
  ['2.5 to whole numbers', math.round(2.5, 0), '3'],
  ['-2.5 to whole numbers', math.round(-2.5, 0), '-3'],
  ['2 with two decimals', math.round(2, 2, true), '2.00'],
  ['a tiny number without an exponent', math.round('0.00000012', 8), '0.00000012'],
  ['division by zero', math.div(7, 0), 7],
  ['no number', math.add('', 1), ''],
  ['a missing operand', math.add(5, undefined), 5],
])('%s', (_case, result, expected) => {
  // `toBe` also compares types: a computed result is a text, while an operand that can't be used
  // in the calculation comes back unchanged, such as the number 7.
  expect(result).toBe(expected);
});

test('amounts differ only if the user can see the difference', () => {
  Object.assign(app, {
    user: { getPreference: () => undefined },
    metadata: { getConfig: () => ({ defaultCurrencySignificantDigits: 3 }) },
  });
  // The amounts are 0.001 apart, which is 0 with two decimals. Without a precision, the stub's
  // three decimals apply and the same amounts differ.
  expect(math.isDifferentWithPrecision(1.001, 1.002, 2)).toBe(false);
  expect(math.isDifferentWithPrecision(1.01, 1.02, 2)).toBe(true);
  expect(math.isDifferentWithPrecision(1.001, 1.002)).toBe(true);
  expect(math.getDifference(1, 1.2, true)).toBe(0.2);
});
