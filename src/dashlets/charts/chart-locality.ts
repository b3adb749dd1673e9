import type { Locality } from '../../charts/utility/locality';
import type { UserPreferences } from '../../framework/access/user';
import { app } from '../../framework/app';

/** How the user writes numbers, money and dates, as charts want it. */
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
    dateTime: '%a %b %e %X %Y',
    // A list that the server lacks would leave dates without names.
    ...Object.fromEntries(Object.entries(names).filter(([, texts]) => texts.length > 0)),
    ...readTimeFormats(preferences),
  };
}

/** The user's formats of dates and times ("m/d/Y", "h:ia") in the letters that charts know. */
export function readTimeFormats({
  datepref = '',
  timepref = '',
}: UserPreferences): Pick<Locality, 'date' | 'time' | 'periods'> {
  const time = timepref
    .replace('h', 'I')
    .replace('i', 'M')
    .replace(/\s*[aA]/, '');
  const half = /\s*[aA]/.exec(timepref)?.[0] ?? '';
  const getPeriod = (period: string) => {
    const text = half.includes('A') ? period.toUpperCase() : period;
    return half ? `${half.startsWith(' ') ? ' ' : ''}${text}` : '';
  };
  return {
    date: datepref.replace(/[dmy]+/gi, '%$&') || '%b %-d, %Y',
    time: time.replace(/[HIM]+/g, '%$&') || '%-I:%M:%S',
    periods: timepref ? [getPeriod('am'), getPeriod('pm')] : ['AM', 'PM'],
  };
}

export function getUserCurrencyId(): string {
  return app.user.getPreference('currency_id') || app.currency.getBaseCurrencyId();
}

const getUserCurrencySymbol = () => app.currency.getCurrencySymbol(getUserCurrencyId());

/** An amount of the company's currency in that of the user, as a number to draw. */
export function toUserCurrency(amount: unknown): number {
  const converted = Number(app.currency.convertFromBase(amount, getUserCurrencyId()));
  return Number.isFinite(converted) ? converted : 0;
}

/** Writes an amount in the user's currency without decimals. */
export const writeUserAmount = (amount: number) =>
  String(app.currency.formatAmountLocale(amount, getUserCurrencyId(), 0));
