import { type FormatLocaleObject, formatLocale } from 'd3-format';
import { DEFAULT_LOCALITY, type LocalityChanges } from './locality';

/** The symbols and names for powers of 1000. */
const SI_PREFIXES = [
  ['y', 'yocto', 1e-24],
  ['z', 'zepto', 1e-21],
  ['a', 'atto', 1e-18],
  ['f', 'femto', 1e-15],
  ['p', 'pico', 1e-12],
  ['n', 'nano', 1e-9],
  ['µ', 'micro', 1e-6],
  ['m', 'milli', 1e-3],
  ['k', 'kilo', 1e3],
  ['M', 'mega', 1e6],
  ['G', 'giga', 1e9],
  ['T', 'tera', 1e12],
  ['P', 'peta', 1e15],
  ['E', 'exa', 1e18],
  ['Z', 'zetta', 1e21],
  ['Y', 'yotta', 1e24],
] as const;

const toNumber = (value: unknown) => (typeof value === 'number' ? value : Number.parseFloat(String(value)));

/** Whether a value starts with a number, as "12px" does. */
export const isNumeric = (value: unknown) => Number.isFinite(toNumber(value));

/** Converts a value to an amount for drawing. Anything but a finite number counts as 0. */
export function toAmount(value: unknown): number {
  const amount = toNumber(value);
  return Number.isFinite(amount) ? amount : 0;
}

export function toNative(value: unknown): unknown {
  if (isNumeric(value)) return toNumber(value);
  if (value === 'true') return true;
  return value === 'false' ? false : value;
}

export function toBoolean(value: unknown): unknown {
  const native = toNative(value);
  return typeof native === 'number' ? native !== 0 : native;
}

export const NaNtoZero = (value: unknown) => (isNumeric(value) ? value : 0);

export function round(value: number, digits = 0): number {
  const factor = 10 ** digits;
  return Math.round(value * factor) / factor;
}

/** Counts the decimals of a number. Also accepts formatted numbers: "1.50k" has one. */
export function countSigFigsAfter(value: unknown): number {
  const text = String(value);
  // 1.5e-7 has eight.
  const [, decimals = '', exponent] = /^-?\d+(?:\.(\d+))?e([+-]\d+)$/i.exec(text) ?? [];
  if (exponent) return Math.max(0, decimals.length - Number(exponent));
  const [, digits = ''] = /^\D*?(\d[\d., ]*)\D*$/.exec(text) ?? [];
  const [, after = ''] = String(Number.parseFloat(digits.replace(/[, ]/, '.'))).split('.');
  return after.length;
}

/** Counts the digits of a number before its trailing zeros: 1200 has two. */
export function countSigFigsBefore(value: number): number {
  return String(Math.floor(value)).replace(/0+$/, '').length;
}

/** Returns the power of ten of a number's first digit. */
export const siDecimal = (value: number) => 10 ** Math.floor(Math.log10(value));

/** Returns the factor of a number, or of the symbol or name of an SI prefix. Returns 0 for anything else. */
export function siValue(value: unknown): number {
  if (isNumeric(value)) return siDecimal(toNumber(value));
  return SI_PREFIXES.find(([symbol, name]) => value === symbol || value === name)?.[2] ?? 0;
}

/** Formats a number with its own decimals, up to a maximum. Money has all of them or none. */
export function numberFormat(
  value: unknown,
  precision?: unknown,
  currency?: unknown,
  locality?: LocalityChanges,
): string {
  const number = toNumber(value);
  const isMoney = currency === true;
  if (!Number.isFinite(number) || (number === 0 && !isMoney)) return toText(value);
  const decimals = countSigFigsAfter(number);
  const wanted = isNumeric(precision)
    ? Math.floor(toNumber(precision))
    : (locality?.precision ?? (isMoney ? 2 : decimals));
  const digits = decimals > 0 && isMoney ? wanted : Math.min(wanted, decimals);
  return getFormats(locality).format(`${sign(isMoney)},.${digits}f`)(number);
}

/** Formats a number with a fixed number of decimals. */
export function numberFormatFixed(
  value: unknown,
  precision?: unknown,
  currency?: unknown,
  locality?: LocalityChanges,
): string {
  if (!isNumeric(value)) return toText(value);
  const isMoney = currency === true;
  const digits = getPrecision(precision, isMoney);
  return getFormats(locality).format(`${sign(isMoney)},.${digits}f`)(toNumber(value));
}

/** Formats a number in short form: 1500 as 1.5k. */
export function numberFormatSI(
  value: unknown,
  precision?: unknown,
  currency?: unknown,
  locality?: LocalityChanges,
): unknown {
  if (!isNumeric(value)) return value;
  const number = toNumber(value);
  const isMoney = currency === true;
  const formats = getFormats(locality);
  const start = `${sign(isMoney)},`;
  const digits = isNumeric(precision) ? Math.floor(toNumber(precision)) : 0;
  const decimals = countSigFigsAfter(number);
  if (isMoney && decimals > 0 && number < 1000) {
    const rounded = round(number, digits);
    const kept = Math.min(countSigFigsAfter(rounded), digits);
    return formats.format(`${start}.${kept === 1 ? 2 : kept}f`)(rounded);
  }
  if (Math.abs(number) < 1) {
    const isTooSmall = round(number, digits) === 0;
    return formats.format(isTooSmall ? `${start}.1r` : `${start}.${Math.min(digits, decimals)}f`)(number);
  }
  if (Math.abs(number) < 1000) return formats.format(start)(round(number, digits));
  // Leave out decimals that would be zeros.
  const shown = countSigFigsAfter((number / getUnit(number).factor).toFixed(digits));
  return formatInUnit(number, number, Math.min(digits, shown), isMoney, locality);
}

/** Formats a number in a unit that it shares with others, so that the labels of an axis are comparable. */
export function numberFormatSIFixed(
  value: unknown,
  precision?: unknown,
  currency?: unknown,
  locality?: LocalityChanges,
  unit?: unknown,
): string {
  if (!isNumeric(value)) return toText(value);
  const isMoney = currency === true;
  return formatInUnit(toNumber(value), siValue(unit), getPrecision(precision, isMoney), isMoney, locality);
}

/** Returns a unit that all numbers can share, and the decimals that are needed to tell them apart. */
export function findSharedUnit(values: readonly number[]): { unit: number; precision: number } {
  const unit = Math.max(0, ...values.map((value) => siDecimal(Math.abs(value))));
  const { factor } = getUnit(unit);
  const digits = unit > 0 && unit < 1 ? 2 - Math.round(Math.log10(unit)) : 2;
  const decimals = values.map((value) => countSigFigsAfter((value / factor).toFixed(digits)));
  return { unit, precision: Math.max(0, ...decimals) };
}

/** Formats a value as a percentage of a total. Without a positive total, the value is all there is. */
export function numberFormatPercent(value: number, total: unknown, locality?: LocalityChanges): string {
  const share = isNumeric(total) && toNumber(total) > 0 ? toShare(value, toNumber(total)) : 100;
  return `${numberFormat(share, locality?.precision ?? 1, false, locality)}%`;
}

/** Returns a value as a percentage of a total, or 0 if the total is 0. */
export const toShare = (value: number, total: number) => (total === 0 ? 0 : (100 * value) / total);

/** Formats a number in the unit that fits a size: next to millions, 1,500 is 0.0015M. */
function formatInUnit(
  number: number,
  size: number,
  digits: number,
  isMoney: boolean,
  locality: LocalityChanges = {},
): string {
  const { factor, symbol } = getUnit(size, locality);
  const [before, after] = locality.currency ?? DEFAULT_LOCALITY.currency;
  // The symbol belongs after the number, not after a currency sign.
  const formats = getFormats({ ...locality, currency: [before, symbol + after] });
  const text = formats.format(`${sign(isMoney)},.${digits}f`)(number / factor);
  return isMoney ? text : text + symbol;
}

/** Returns the power of 1000 that fits a number. Numbers below 1000 have no unit. */
function getUnit(size: number, locality: LocalityChanges = {}): { factor: number; symbol: string } {
  const [, exponent] = Math.abs(size).toExponential().split('e');
  const wanted = Number(`1e${3 * Math.floor(Number(exponent) / 3)}`);
  const [symbol = '', , factor = 1] = SI_PREFIXES.find(([, , each]) => each >= 1000 && each === wanted) ?? [];
  return { factor, symbol: symbol === 'G' ? (locality.billions ?? DEFAULT_LOCALITY.billions) : symbol };
}

const toText = (value: unknown) => String(value ?? '');

const sign = (isMoney: boolean) => (isMoney ? '$' : '');

const getPrecision = (precision: unknown, isMoney: boolean) =>
  isNumeric(precision) ? toNumber(precision) : isMoney ? 2 : 0;

function getFormats(locality: LocalityChanges = {}): FormatLocaleObject {
  const { decimal, thousands, grouping, currency } = { ...DEFAULT_LOCALITY, ...locality };
  // Use a plain hyphen, so that the text can be parsed as a number again.
  return formatLocale({ decimal, thousands, grouping, currency, minus: '-' });
}
