import { app } from '../app';
import { toDecimal } from './decimals';
import { formatNumber, unformatNumberString } from './numbers';

export interface NumberFormat {
  /** Decimals shown. */
  precision: number;
  decimalSeparator: string;
  /** Stands between groups of three digits; empty for no groups. */
  groupingSeparator: string;
}

/** The wanted number format, filled up from the server's defaults. */
export function completeNumberFormat(wanted: { [Part in keyof NumberFormat]?: unknown }): NumberFormat {
  const defaults = app.metadata.getConfig();
  return {
    precision: toCount(wanted.precision) ?? toCount(defaults.defaultCurrencySignificantDigits) ?? 2,
    decimalSeparator: toText(wanted.decimalSeparator) || toText(defaults.defaultDecimalSeparator) || '.',
    groupingSeparator:
      toText(wanted.groupingSeparator) ?? toText(defaults.defaultNumberGroupingSeparator) ?? ',',
  };
}

/** The user's number format as far as the user has chosen one. */
export function getUserNumberFormat(): { [Part in keyof NumberFormat]?: unknown } {
  return {
    precision: app.user.getPreference('decimal_precision'),
    decimalSeparator: app.user.getPreference('decimal_separator'),
    groupingSeparator: app.user.getPreference('number_grouping_separator'),
  };
}

/** The format in which the user types numbers: without a grouping separator of their own, the server's counts. */
export function getReadingFormat(): NumberFormat {
  const format = getUserNumberFormat();
  return completeNumberFormat({ ...format, groupingSeparator: format.groupingSeparator || undefined });
}

/** A number in the user's format. */
export function formatNumberLocale(value: unknown): string {
  const { precision, groupingSeparator, decimalSeparator } = completeNumberFormat(getUserNumberFormat());
  return formatNumber(value, precision, precision, groupingSeparator, decimalSeparator);
}

/** Text in the user's number format as plain decimal text, or as a number when asked. */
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
