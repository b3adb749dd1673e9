import dayjs from 'dayjs';
import type { Locality } from '../../charts/utility/locality';
import type { UserPreferences } from '../../framework/access/user';
import { app } from '../../framework/app';
import { completeNumberFormat, getUserNumberFormat } from '../../framework/utils/number-format';
import { formatNumber } from '../../framework/utils/numbers';
import type { Charts } from './chart-place';

/** The user's formats for numbers, money and dates, as charts expect them. */
export function getChartLocality(): Partial<Locality> {
  const { preferences = {} } = app.user.attributes;
  const listTexts = (name: string) =>
    Object.values(app.lang.getAppListStrings(name)).filter((text) => text !== '');
  const names = {
    days: listTexts('dom_cal_day_long'),
    shortDays: listTexts('dom_cal_day_short'),
    months: listTexts('dom_cal_month_long'),
    shortMonths: listTexts('dom_cal_month_short'),
  };
  return {
    decimal: preferences.decimal_separator,
    thousands: preferences.number_grouping_separator,
    grouping: [3],
    currency: [getUserCurrencySymbol(), ''],
    precision: Number(preferences.decimal_precision ?? 2),
    billions: getBillions(dayjs.locale()),
    dateTime: '%a %b %e %X %Y',
    // Skip lists that the server lacks. They would leave dates without names.
    ...Object.fromEntries(Object.entries(names).filter(([, texts]) => texts.length > 0)),
    ...readTimeFormats(preferences),
  };
}

/**
 * Returns what stands after a number of billions in a language: "1.2B", "1,2 Mrd.". The charts use M and T for other units.
 */
export function getBillions(language: string): string | undefined {
  for (const compactDisplay of ['short', 'long'] as const) {
    const format = new Intl.NumberFormat(language, {
      notation: 'compact',
      compactDisplay,
      numberingSystem: 'latn',
    });
    const [first, ...rest] = format.formatToParts(1e9).filter(({ value }) => value !== '\u200f');
    const text = rest.map(({ value }) => value).join('');
    // Some languages count them in other units, such as thousands of millions.
    if (first?.value === '1' && !['M', 'T'].includes(text.trim())) return text;
  }
  return undefined;
}

const TIME_CODES: Record<string, string> = { H: '%H', h: '%I', G: '%-H', g: '%-I', i: '%M' };

/** Converts the user's date and time formats ("m/d/Y", "h:ia") to the format codes of the charts. */
export function readTimeFormats({
  datepref = '',
  timepref = '',
}: UserPreferences): Pick<Locality, 'date' | 'time' | 'periods'> {
  const time = timepref.replace(/\s*[aA]/, '').replace(/[HhGgi]/g, (letter) => TIME_CODES[letter] ?? letter);
  const half = /\s*[aA]/.exec(timepref)?.[0] ?? '';
  const getPeriod = (period: string) => {
    const text = half.includes('A') ? period.toUpperCase() : period;
    return half ? `${half.startsWith(' ') ? ' ' : ''}${text}` : '';
  };
  return {
    date: datepref.replace(/[dmy]+/gi, '%$&') || '%b %-d, %Y',
    time: time || '%-I:%M:%S',
    periods: timepref ? [getPeriod('am'), getPeriod('pm')] : ['AM', 'PM'],
  };
}

const getUserCurrencySymbol = () => app.currency.getCurrencySymbol(app.currency.getUserCurrencyId());

/** Converts an amount from the company's currency to the user's, as a number to draw. */
export function toUserCurrency(amount: unknown): number {
  const converted = Number(app.currency.convertFromBase(amount, app.currency.getUserCurrencyId()));
  return Number.isFinite(converted) ? converted : 0;
}

/** Formats an amount in the user's currency without decimals. */
export const writeUserAmount = (amount: number) =>
  String(app.currency.formatAmountLocale(amount, app.currency.getUserCurrencyId(), 0));

/** Formats an amount in the user's currency in short form, with this number of digits: 1234567 as €1.23M. */
export function writeShortUserAmount({ utility }: Charts, amount: number, digits: number): string {
  const [, exponent] = amount.toExponential(digits - 1).split('e');
  // A unit covers three powers of ten. Numbers below 1 have none.
  const beforePoint = 1 + (Number(exponent) < 0 ? Number(exponent) : Number(exponent) % 3);
  const rounded = Number(amount.toPrecision(digits));
  const decimals = Math.max(0, digits - beforePoint);
  return utility.numberFormatSIFixed(rounded, decimals, true, getChartLocality(), rounded);
}

/** Formats a percentage with the user's separators. It keeps its own number of decimals. */
export function writeUserPercent(share: number | string): string {
  const { groupingSeparator, decimalSeparator } = completeNumberFormat(getUserNumberFormat());
  return `${formatNumber(share, null, null, groupingSeparator, decimalSeparator)}%`;
}
