import { app } from '../app';
import { toDecimal } from './decimals';
import { formatNumber, toPlainNumber, unformatNumberString } from './numbers';

export interface NumberFormat {
  /** Number of decimals. */
  precision: number;
  decimalSeparator: string;
  /** Separates groups of three digits. Empty for no groups. */
  groupingSeparator: string;
}

/** Completes a number format with the server's defaults. */
export function completeNumberFormat(wanted: { [Part in keyof NumberFormat]?: unknown }): NumberFormat {
  const defaults = app.metadata.getConfig();
  return {
    precision: toCount(wanted.precision) ?? toCount(defaults.defaultCurrencySignificantDigits) ?? 2,
    decimalSeparator: toText(wanted.decimalSeparator) || toText(defaults.defaultDecimalSeparator) || '.',
    groupingSeparator:
      toText(wanted.groupingSeparator) ?? toText(defaults.defaultNumberGroupingSeparator) ?? ',',
  };
}

/** The parts of the number format that the user has set. */
export function getUserNumberFormat(): { [Part in keyof NumberFormat]?: unknown } {
  return {
    precision: app.user.getPreference('decimal_precision'),
    decimalSeparator: app.user.getPreference('decimal_separator'),
    groupingSeparator: app.user.getPreference('number_grouping_separator'),
  };
}

/** The format for parsing the user's input. If the user has no grouping separator, the server's is used. */
export function getReadingFormat(): NumberFormat {
  const format = getUserNumberFormat();
  return completeNumberFormat({ ...format, groupingSeparator: format.groupingSeparator || undefined });
}

/** Formats a number in the user's format. */
export function formatNumberLocale(value: unknown): string {
  const { precision, groupingSeparator, decimalSeparator } = completeNumberFormat(getUserNumberFormat());
  return formatNumber(value, precision, precision, groupingSeparator, decimalSeparator);
}

/** Replaces digits, signs and separators of other scripts with those of the user's number format. */
export function toPlainNumberLocale(text: string): string {
  const { groupingSeparator, decimalSeparator } = getReadingFormat();
  return toPlainNumber(text, groupingSeparator, decimalSeparator);
}

/** Parses text in the user's number format. Returns plain decimal text, or a number if asked to. */
export function unformatNumberStringLocale(text: string, toNumber?: false): string;
export function unformatNumberStringLocale(text: string, toNumber: boolean | undefined): string | number;
export function unformatNumberStringLocale(text: string, toNumber?: boolean): string | number {
  const { groupingSeparator, decimalSeparator } = getReadingFormat();
  return unformatNumberString(text, groupingSeparator, decimalSeparator, toNumber);
}

function toCount(value: unknown): number | undefined {
  const count = toDecimal(value);
  return count?.gte(0) ? Math.trunc(count.toNumber()) : undefined;
}

function toText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}
