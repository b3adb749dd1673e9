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

/** Characters that keyboards, web pages and tables write in place of those that the user's number format has. */
const VARIANTS: [RegExp, string][] = [
  // Invisible marks, most of them for the text direction.
  [/[\u061c\u200b-\u200f\u202a-\u202e\u2060\u2066-\u2069\ufeff]/g, ''],
  [/[\u2010-\u2013\u2212\ufe63\uff0d]/g, '-'],
  [/[\u02bc\u2018\u2019\uff07]/g, "'"],
  [/[\u00a0\u2000-\u200a\u202f\u3000]/g, ' '],
  [/[\u066a\uff05]/g, '%'],
];

/** Arabic, Persian and full-width digits. The last four bits of their codes are their values. */
const OTHER_DIGITS = /[\u0660-\u0669\u06f0-\u06f9\uff10-\uff19]/g;

/** Replaces digits, signs and separators of other scripts and fonts with plain ones and those of the number format. */
export function toPlainNumber(text: string, groupingSeparator = ',', decimalSeparator = '.'): string {
  const group = hasGroups(groupingSeparator, decimalSeparator) ? groupingSeparator : '\u066c';
  const separated = text.replaceAll('\u066c', group).replaceAll('\u066b', decimalSeparator);
  const plain = VARIANTS.reduce((rest, [variant, sign]) => rest.replace(variant, sign), separated);
  return toPlainDigits(plain);
}

export function toPlainDigits(text: string): string {
  return text.replace(OTHER_DIGITS, (digit) => String(digit.charCodeAt(0) % 16));
}

/** If both separators are the same, it must be the decimal separator: removing it would multiply the amount. */
function hasGroups(groupingSeparator: string, decimalSeparator: string): boolean {
  return groupingSeparator !== '' && groupingSeparator !== decimalSeparator;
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
  const [own = '', point = ''] = [groupingSeparator, decimalSeparator].map((each) => toPlainNumber(each));
  const typed = toPlainNumber(text, own, point).trim();
  // Nothing else can be meant by a space or an apostrophe between digits.
  const group = [own, ' ', "'"].find((each) => hasGroups(each, point) && typed.includes(each)) ?? '';
  const digits = typed.replaceAll(group, '');
  // If the decimal separator is a comma, a period that isn't a grouping separator is a typing error.
  const hasStrayPoint = point !== '.' && digits.includes('.');
  // Nobody writes an amount as "1e3".
  const hasExponent = /e/i.test(digits);
  const hasStrayGroup = digits !== typed && !isWellGrouped(typed, group, point);
  const isMistyped = hasExponent || hasStrayPoint || hasStrayGroup;
  const plain = digits.replace(point, '.');
  if (isMistyped || !toDecimal(plain)) return toNumber ? Number.NaN : '';
  return toNumber ? Number(plain) : plain;
}

/**
 * If commas separate groups, "1,5" doesn't mean 15, nor "0,125" 125. Groups have three digits, or two in India before the
 * last one. They come before the decimals, and the first digit isn't 0.
 */
function isWellGrouped(text: string, groupingSeparator: string, decimalSeparator: string): boolean {
  const [group, decimals] = [groupingSeparator, decimalSeparator].map(escapeRegExp);
  const whole = `([1-9]\\d{0,2}(${group}\\d{3})+|[1-9]\\d?(${group}\\d\\d)+${group}\\d{3})`;
  return new RegExp(`^[+-]?${whole}(${decimals}\\d*)?$`).test(text);
}
