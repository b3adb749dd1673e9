import { escapeRegExp } from 'lodash-es';
import { toDecimal } from './decimals';

/**
 * A number as text with the given decimals. `round` rounds before that, null doesn't. What is no number comes
 * back as its own text.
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
 * Text in the given format as plain decimal text, or as a number when asked. What can't be read as a number is
 * the empty text or not-a-number.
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
  // With one separator for both, it can only stand for the decimals: dropping it would multiply the amount.
  const isGrouped = groupingSeparator !== '' && groupingSeparator !== decimalSeparator;
  const digits = isGrouped ? text.replaceAll(groupingSeparator, '') : text;
  // With a decimal comma, a point that doesn't group means nothing.
  const hasStrayPoint = decimalSeparator !== '.' && digits.includes('.');
  const isMistyped =
    hasStrayPoint || (isGrouped && hasMisplacedGroup(text.trim(), groupingSeparator, decimalSeparator));
  const plain = digits.replace(decimalSeparator, '.').trim();
  if (isMistyped || !toDecimal(plain)) return toNumber ? Number.NaN : '';
  return toNumber ? Number(plain) : plain;
}

/** Where commas group, "1,5" is meant to be something else than 15. A group has three digits, before the decimals. */
function hasMisplacedGroup(text: string, groupingSeparator: string, decimalSeparator: string): boolean {
  const [group, decimals] = [groupingSeparator, decimalSeparator].map(escapeRegExp);
  return new RegExp(`${group}(?!\\d{3}(?!\\d))|${decimals}.*${group}`).test(text);
}
