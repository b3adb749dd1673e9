import { escapeRegExp } from 'lodash-es';
import { toDecimal } from './decimals';

/**
 * Formats a number with the given number of decimals. It's first rounded to `round` decimals, unless that is null.
 * Values that aren't numbers are returned as text.
 */
export function formatNumber(
  value: unknown,
  round?: number | null,
  precision?: number | null,
  groupingSeparator = '',
  decimalSeparator = '.',
): string {
  const number = toDecimal(value);
  if (!number) return String(value ?? '');
  const rounded = isDecimals(round) ? number.round(round) : number;
  const text = rounded.toFixed(isDecimals(precision) ? precision : undefined);
  const [whole = '', decimals] = text.replace(/^-(?=[0.]+$)/, '').split('.');
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, () => groupingSeparator);
  return decimals ? `${grouped}${decimalSeparator || '.'}${decimals}` : grouped;
}

function isDecimals(count: number | null | undefined): count is number {
  return typeof count === 'number' && count >= 0;
}

/**
 * Parses text in the given format. Returns plain decimal text, or a number if asked to. Invalid text gives an empty
 * string or NaN.
 */
export function unformatNumberString(
  text: string,
  groupingSeparator?: string,
  decimalSeparator?: string,
  toNumber?: false,
): string;
export function unformatNumberString(
  text: string,
  groupingSeparator: string | undefined,
  decimalSeparator: string | undefined,
  toNumber: boolean | undefined,
): string | number;
export function unformatNumberString(
  text: string,
  groupingSeparator = ',',
  decimalSeparator = '.',
  toNumber = false,
): string | number {
  // If both separators are the same, it must be the decimal separator: removing it would multiply the amount.
  const isGrouped = groupingSeparator !== '' && groupingSeparator !== decimalSeparator;
  const typed = text.trim();
  const digits = isGrouped ? typed.replaceAll(groupingSeparator, '') : typed;
  // If the decimal separator is a comma, a period that isn't a grouping separator is a typing error.
  const hasStrayPoint = decimalSeparator !== '.' && digits.includes('.');
  // Nobody writes an amount as "1e3".
  const hasExponent = /e/i.test(digits);
  const hasStrayGroup = digits !== typed && !isWellGrouped(typed, groupingSeparator, decimalSeparator);
  const isMistyped = hasExponent || hasStrayPoint || hasStrayGroup;
  const plain = digits.replace(decimalSeparator, '.');
  if (isMistyped || !toDecimal(plain)) return toNumber ? Number.NaN : '';
  return toNumber ? Number(plain) : plain;
}

/**
 * If commas separate groups, "1,5" doesn't mean 15, nor "0,125" 125. A group must have three digits, come before the
 * decimals, and follow one to three digits that don't start with 0.
 */
function isWellGrouped(text: string, groupingSeparator: string, decimalSeparator: string): boolean {
  const [group, decimals] = [groupingSeparator, decimalSeparator].map(escapeRegExp);
  return new RegExp(`^[+-]?[1-9]\\d{0,2}(${group}\\d{3})+(${decimals}\\d*)?$`).test(text);
}
