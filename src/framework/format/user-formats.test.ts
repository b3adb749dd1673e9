/*
 * Runs the real user, currency, date and number helpers together against stubbed metadata. The
 * same date, amount and name are formatted for three kinds of users and then parsed back, so both
 * directions must agree on each user's preferences. The later tests use a new user and cover
 * incomplete names, unreadable numbers, amounts as people type them, and currency conversion.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { User, type UserPreferences } from '../access/user';
import { app } from '../app';
import { formatNameLocale, formatNameModel, formatNumberLocale, unformatNumberStringLocale } from '../utils';
import { CurrencyHelper } from './currency';
import { createDateHelper } from './date-helper';
import { parseDate } from './date-parsing';
import { MathHelper } from './math';

interface Formats {
  date: string;
  time: string;
  amount: string;
  number: string;
  name: string;
}

/**
 * The precision is a number for one user and a text for another, and both must work. The user
 * without preferences gets the defaults of the stubbed config below: one decimal, a decimal comma
 * and an apostrophe between groups.
 */
const USERS: Record<string, { preferences: UserPreferences; formats: Formats }> = {
  American: {
    preferences: {
      datepref: 'm/d/Y',
      timepref: 'h:ia',
      decimal_separator: '.',
      number_grouping_separator: ',',
      decimal_precision: 2,
      default_locale_name_format: 's f l',
    },
    formats: {
      date: '02/29/2024',
      time: '02/29/2024 02:05pm',
      amount: 'Fr.1,234,567.50',
      number: '1,234,567.50',
      name: 'Dr. Mia Long',
    },
  },
  German: {
    preferences: {
      datepref: 'd.m.Y',
      timepref: 'H:i',
      decimal_separator: ',',
      number_grouping_separator: '.',
      decimal_precision: '3',
      default_locale_name_format: 'l, f',
    },
    formats: {
      date: '29.02.2024',
      time: '29.02.2024 14:05',
      amount: 'Fr.1.234.567,500',
      number: '1.234.567,500',
      name: 'Long, Mia',
    },
  },
  'user without preferences': {
    preferences: {},
    formats: {
      date: '2024-02-29',
      time: '2024-02-29 14:05',
      amount: "Fr.1'234'567,5",
      number: "1'234'567,5",
      name: 'Dr. Mia Long',
    },
  },
};

/**
 * One rate is a number and the other a text, so conversion has to accept both.
 */
const CURRENCIES = {
  '-99': { symbol: '$', conversion_rate: 1 },
  chf: { symbol: 'Fr.', iso4217: 'CHF', conversion_rate: '0.9' },
};

const person = { salutation: 'Dr.', first_name: 'Mia', last_name: 'Long' };

// Each test starts with new helpers and a user without preferences, so preferences set in one test
// can't affect the next.
beforeEach(() => {
  Object.assign(app, {
    user: new User(),
    math: new MathHelper(),
    currency: new CurrencyHelper(),
    date: createDateHelper(),
    metadata: {
      getBaseCurrencyId: () => '-99',
      getCurrencies: () => CURRENCIES,
      // An unknown id gives undefined here, which the conversion tests rely on.
      getCurrency: (id: string) => new Map(Object.entries(CURRENCIES)).get(id),
      getConfig: () => ({
        defaultCurrencySignificantDigits: 1,
        defaultDecimalSeparator: ',',
        defaultNumberGroupingSeparator: "'",
      }),
      // Maps the letters of a name format to fields: "l, f" reads `last_name` and `first_name`.
      // Other modules have no such map, so their records get an empty name.
      getModule: (module: string) =>
        module === 'Contacts' ? { s: 'salutation', f: 'first_name', l: 'last_name' } : [],
    },
  });
});

describe.each(Object.entries(USERS))('%s', (_who, { preferences, formats }) => {
  // This runs after the outer `beforeEach`, so the preferences go to the user just created.
  beforeEach(() => {
    app.user.set({ preferences });
  });

  test('formats dates, amounts and names for each user', () => {
    // The 30 seconds appear in none of the formats, so the parsed date in the next test has none
    // either.
    const moment = app.date('2024-02-29 14:05:30');
    expect({
      date: moment.formatUser(true),
      time: moment.formatUser(),
      amount: app.currency.formatAmountLocale('1234567.5', 'chf'),
      number: formatNumberLocale(1234567.5),
      name: formatNameModel('Contacts', person),
    }).toEqual(formats);
  });

  test('parses dates and amounts in the format of each user', () => {
    // The fallbacks must match what `formatUser` prints for a user without preferences.
    const format = `${preferences.datepref ?? 'Y-m-d'} ${preferences.timepref ?? 'H:i'}`;
    // Months count from 0, so 1 is February.
    expect(parseDate(formats.time, format)).toEqual(new Date(2024, 1, 29, 14, 5));
    // With `true` the result is a number. Without it, it is a text, as in the tests below.
    expect(app.currency.unformatAmountLocale(formats.amount, true)).toBe(1234567.5);
    expect(unformatNumberStringLocale(formats.number, true)).toBe(1234567.5);
  });
});

test('missing parts of a name leave no gaps, and only persons have a name', () => {
  app.user.setPreference('default_locale_name_format', 'l, f');
  // The comma of "l, f" disappears together with the missing first name.
  expect(formatNameLocale({ last_name: 'Long' })).toBe('Long');
  expect(formatNameModel('Accounts', person)).toBe('');
});

test('does not parse text that is not a number', () => {
  // Unreadable text gives an empty text, or NaN when a number is asked for.
  expect(unformatNumberStringLocale('about 12')).toBe('');
  expect(unformatNumberStringLocale('1.2.3', true)).toBeNaN();
});

test('an empty grouping separator turns grouping off when formatting, but the default applies when parsing', () => {
  app.user.set({
    preferences: { number_grouping_separator: '', decimal_separator: '.', decimal_precision: 2 },
  });
  // Without a currency id, the base currency "-99" applies, hence the "$".
  expect(app.currency.formatAmountLocale(1234.5)).toBe('$1234.50');
  expect(app.currency.unformatAmountLocale("$1'234.50")).toBe('1234.50');
});

test.each([
  ['\u22125,5', '-5.5'],
  ['-$5', '-5'],
  ['\u200fCHF \u22125', '-5'],
  ['fr.\u0665', '5'],
  ['\u20aa5', '5'],
  ['--5', ''],
  ['-$-5', ''],
  ['(5)', ''],
  ['minus 5', ''],
  ['5-', ''],
  ['-5,50\u00a0\u20ac', '-5.50'],
  ['1234 CHF', '1234'],
  ['5 fr.', '5'],
  ['5 k', ''],
  ['5 %', ''],
])('reads the amount "%s" as "%s"', (text, amount) => {
  expect(app.currency.unformatAmountLocale(text)).toBe(amount);
});

// An amount is divided by the first currency's rate and multiplied by the second's: 9 / 0.9 * 1 =
// 10, and 0.1 / 1 * 0.9 = 0.09. With an unknown currency the amount keeps its value, and text that
// isn't a number comes back unchanged.
test.each([
  [10, 'eur', 'eur', '10.000000'],
  [9, 'chf', '-99', '10.000000'],
  ['0.1', '-99', 'chf', '0.090000'],
  [10, 'unknown', '-99', '10.000000'],
  ['n/a', 'chf', '-99', 'n/a'],
])('converts %s from %s to %s', (amount, from, to, converted) => {
  expect(app.currency.convertAmount(amount, from, to)).toBe(converted);
});
