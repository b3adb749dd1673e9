import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { repeatedDays } from '../../../server/crm/series.ts';
import { findUsualStart, followTimeZone } from '../../app/utils/profile-days';
import type { Attributes } from '../../framework/records/model';
import { startApp } from '../../test-app';
import {
  checkRule,
  completeRule,
  followStart,
  MovingRule,
  nameEventDays,
  toRecordValues,
  toRule,
} from './recurrence-rule';

beforeEach(() => startApp());

const wednesday = new Date(2026, 6, 1, 12).toISOString();
const weekly = { repeat_type: 'Weekly', repeat_interval: 1, repeat_end_type: 'Occurrences', repeat_count: 5 };

test.each<[string, Attributes, Attributes]>([
  ['a weekly rule gets a default weekday', { ...weekly, date_start: wednesday }, { repeat_dow: ['3'] }],
  ['chosen days stay', { ...weekly, date_start: wednesday, repeat_dow: ['1'] }, {}],
  [
    'a yearly rule has no list of days',
    { repeat_type: 'Yearly', repeat_selector: 'Each' },
    { repeat_selector: 'None' },
  ],
])('%s', (_rule, rule, values) => {
  expect(completeRule(rule)).toEqual(values);
});

const DAY = 24 * 60 * 60 * 1000;
const each = (...days: number[]) => ({ repeat_selector: 'Each', repeat_days: days.map(String) });
const monthly = { repeat_type: 'Monthly', repeat_selector: 'On', repeat_unit: 'Mon' };

test.each<[string, Attributes, start: string, Attributes]>([
  ['a weekly event', { ...weekly, repeat_dow: '1' }, '2026-07-28', { repeat_dow: '2' }],
  ['one at another time of the day', { ...weekly, repeat_dow: '1' }, '2026-07-27', { repeat_dow: '1' }],
  ['one with two weekdays', { ...weekly, repeat_dow: '13' }, '2026-07-28', {}],
  ['one whose series is on another day', { ...weekly, repeat_dow: '3' }, '2026-07-28', {}],
  ['a daily event', { repeat_type: 'Daily', repeat_dow: '1' }, '2026-07-28', {}],
  [
    'a monthly event on one day',
    { ...monthly, repeat_selector: 'Each', repeat_days: '27' },
    '2026-08-01',
    { repeat_days: '1' },
  ],
  [
    'a monthly event on two days',
    { ...monthly, repeat_selector: 'Each', repeat_days: '2,27' },
    '2026-08-01',
    {},
  ],
  [
    'one on the last Monday',
    { ...monthly, repeat_ordinal: 'last' },
    '2026-07-28',
    { repeat_unit: 'Tue', repeat_ordinal: 'last' },
  ],
  [
    'one on the fourth Monday',
    { ...monthly, repeat_ordinal: 'fourth' },
    '2026-07-31',
    { repeat_unit: 'Fri', repeat_ordinal: 'last' },
  ],
  ['one on the first Monday', { ...monthly, repeat_ordinal: 'first' }, '2026-07-28', {}],
])('the rule of %s that moves from Monday, 27 July, to %3$s', (_event, rule, start, values) => {
  const monday = new Date(2026, 6, 27, 12).toISOString();
  expect({ ...rule, ...followStart(rule, monday, `${start}T23:00`) }).toEqual({ ...rule, ...values });
});

test.each([
  [
    'America/New_York',
    'Europe/London',
    ['2026-12-01T00:00:00Z', '1', '2026-12-14'],
    ['2026-12-03T00:00:00Z', '3', '2026-12-14'],
  ],
  [
    'Europe/London',
    'Europe/London',
    ['2026-12-01T00:00:00Z', '2', '2026-12-15'],
    ['2026-12-03T00:00:00Z', '4', '2026-12-15'],
  ],
  // At noon it is the same day in both zones.
  [
    'Asia/Kolkata',
    'Europe/Berlin',
    ['2026-12-01T22:30:00Z', '3', '2026-12-16'],
    ['2026-12-03T11:00:00Z', '4', '2026-12-15'],
  ],
])(
  'a series repeats on the days of a user from %s, who sees those in %s',
  (timezone, place, [date_start, ...stored], [start, repeat_dow, repeat_until]) => {
    onTestFinished(() => void vi.unstubAllEnvs());
    vi.stubEnv('TZ', place);
    startApp({ user: { preferences: { timezone } } });
    const seen = { repeat_dow: ['2'], repeat_until: '2026-12-15' };
    const series = { ...weekly, repeat_end_type: 'Until', repeat_until: seen.repeat_until, date_start };
    const rule = { ...series, ...completeRule(series) };
    expect(rule).toMatchObject(seen);
    const record: Attributes = { ...series, ...toRecordValues(rule) };
    expect([record.repeat_dow, record.repeat_until]).toEqual(stored);
    expect(toRule(record)).toMatchObject(seen);
    expect(followStart(record, date_start, start)).toMatchObject({ repeat_dow, repeat_until });
  },
);

test.each([
  ['was moved alone', '2027-03-25T14:00:00Z', '2027-03-25T09:00:00.000Z'],
  ['was not', '2027-03-25T09:00:00Z', '2027-03-25T09:00:00.000Z'],
])(
  'knows when a series starts whose first event %s, also after the clocks have changed',
  (_what, first, usual) => {
    startApp({ user: { preferences: { timezone: 'Europe/London' } } });
    expect(findUsualStart([first, '2027-04-01T08:00:00Z', '2027-04-08T08:00:00Z'])).toBe(usual);
    // Either of two can be the one that was moved.
    expect(findUsualStart([first, '2027-04-01T11:00:00Z'])).toBe(new Date(first).toISOString());
  },
);

const monthEnd = { repeat_selector: 'On', repeat_ordinal: 'last', repeat_unit: 'Day' };
const firstMonday = { repeat_selector: 'On', repeat_ordinal: 'first', repeat_unit: 'Mon' };

test.each<[place: string, start: string, rule: Attributes, days: string]>([
  ['Australia/Sydney', '2027-02-01T09:00', {}, '02-01 03-01 04-01 05-01'],
  ['Australia/Sydney', '2027-02-01T09:00', { repeat_type: 'Yearly' }, '02-01 02-01 02-01 02-01'],
  ['Asia/Kolkata', '2027-02-01T00:30', each(1), '02-01 03-01 04-01 05-01'],
  ['Asia/Kolkata', '2027-02-03T00:30', each(3, 15), '02-03 02-15 03-03 03-15'],
  ['America/Los_Angeles', '2027-01-15T17:00', each(15), '01-15 02-15 03-15 04-15'],
  ['America/Los_Angeles', '2027-02-01T17:00', firstMonday, '02-01 03-01 04-05 05-03'],
  // Never misses a month, although the next day is the 31st in the user's profile.
  ['America/Los_Angeles', '2027-01-30T17:00', {}, '01-30 02-27 03-30 04-29'],
  ['America/Los_Angeles', '2027-01-31T17:00', {}, '01-31 02-28 03-31 04-30'],
  ['America/Los_Angeles', '2027-01-31T12:00', {}, '01-31 03-31 05-31 07-31'],
])(
  'an event in %s at %s, whose user has a profile in London, repeats with %j on %s',
  (place, start, days, seen) => {
    onTestFinished(() => void vi.unstubAllEnvs());
    vi.stubEnv('TZ', place);
    startApp({ user: { preferences: { timezone: 'Europe/London' } } });
    const series = { ...weekly, repeat_type: 'Monthly', repeat_selector: 'None', repeat_count: 4, ...days };
    const getDays = (record: Attributes) =>
      [0, ...repeatedDays(record, 'Europe/London')]
        .map((count) => new Date(Date.parse(`${start}Z`) + count * DAY).toISOString().slice(5, 10))
        .join(' ');
    const create = (date_start: string) => ({ date_start, ...toRecordValues({ ...series, date_start }) });
    const record = create(new Date(start).toISOString());
    expect(getDays(record)).toBe(seen);
    expect({ ...record, ...toRecordValues(toRule(record)) }).toEqual(record);

    // The user moves the series to noon, and back.
    const move = (former: Attributes, date_start: string) => ({
      ...former,
      ...followStart(former, former.date_start, date_start),
      date_start,
    });
    const atNoon = create(new Date(`${start.slice(0, 10)}T12:00`).toISOString());
    expect(getDays(move(record, atNoon.date_start))).toBe(getDays(atNoon));
    expect(move(atNoon, record.date_start)).toEqual(record);
  },
);

test.each<[rule: Attributes, former: string, start: string, timezone: string]>([
  [{ repeat_type: 'Weekly', repeat_dow: '1' }, 'Europe/London', '2027-01-11T20:30:00Z', 'Asia/Kolkata'],
  [{ repeat_type: 'Weekly', repeat_dow: '12345' }, 'Asia/Kolkata', '2027-01-11T20:30:00Z', 'Europe/London'],
  [
    { repeat_type: 'Daily', repeat_until: '2027-01-15' },
    'Europe/London',
    '2027-01-11T20:30:00Z',
    'Asia/Kolkata',
  ],
  [
    { repeat_type: 'Daily', repeat_until: '2027-01-15' },
    'Asia/Kolkata',
    '2027-01-11T20:30:00Z',
    'Europe/London',
  ],
  [{ repeat_type: 'Monthly' }, 'Asia/Kolkata', '2027-01-31T20:30:00Z', 'Europe/London'],
  [{ repeat_type: 'Monthly', ...monthEnd }, 'Europe/London', '2027-01-31T20:30:00Z', 'Asia/Kolkata'],
  [
    { repeat_type: 'Monthly', repeat_selector: 'Each', repeat_days: '11,20' },
    'Europe/London',
    '2027-01-11T20:30:00Z',
    'Asia/Kolkata',
  ],
])(
  'the days of a series with %j stay the same when the profile moves from %s',
  (rule, former, date_start, timezone) => {
    startApp({ user: { preferences: { timezone } } });
    const record = { date_start, repeat_selector: 'None', repeat_count: 8, ...rule };
    const days = [0, ...repeatedDays(record, former)];
    const starts = days.map((count) => new Date(Date.parse(date_start) + count * DAY).toISOString());
    const renamed = { ...record, ...nameEventDays(record, starts) };
    expect([0, ...repeatedDays(renamed, timezone)]).toEqual(days);
    expect(nameEventDays(renamed, starts)).toEqual({});
    // The same for a series that still waits, and has no other events.
    const waiting = { repeat_ordinal: '', repeat_unit: '', ...record };
    expect([0, ...repeatedDays({ ...waiting, ...followTimeZone({}, waiting, former) }, timezone)]).toEqual(
      days,
    );
  },
);

test.each<[rule: Attributes, days: number[]]>([
  [{ repeat_type: 'Weekly', repeat_dow: '1' }, [12, 18]],
  [{ repeat_type: 'Daily', repeat_until: '2027-01-15' }, [11, 12, 13, 14, 16]],
  [{ repeat_type: 'Daily', repeat_until: '2027-01-15' }, [11, 12, 13, 14, 14]],
  [{ repeat_type: 'Daily', repeat_until: '2027-01-15' }, [11, 12, 13, 15, 16]],
  [{ repeat_type: 'Daily', repeat_interval: 2, repeat_until: '2027-01-15' }, [11, 13, 16]],
])('a rule with %j names the same days after a single event has moved', (rule, days) => {
  const starts = days.map((day) => `2027-01-${day}T12:00`);
  expect(nameEventDays({ ...rule, date_start: starts[0] }, starts)).toEqual({});
});

test('a rule is the same again when its series moves back, unless the user has chosen another one', () => {
  const series = new MovingRule();
  let rule: Attributes = { ...monthly, repeat_ordinal: 'last', date_start: '2026-07-27T12:00' };
  const moveTo = (start: string) => {
    rule = { ...rule, ...series.follow(rule, rule.date_start, start), date_start: start };
    return [rule.repeat_ordinal, rule.repeat_unit];
  };
  expect(moveTo('2026-07-21T12:00')).toEqual(['third', 'Tue']);
  moveTo('');
  expect(moveTo('2026-07-27T12:00')).toEqual(['last', 'Mon']);
  rule.repeat_ordinal = 'fourth';
  moveTo('2026-07-21T12:00');
  expect(moveTo('2026-07-27T12:00')).toEqual(['fourth', 'Mon']);
});

test.each<[Attributes, Attributes]>([
  [{ repeat_interval: '0' }, { repeat_interval: { interval: 'ERROR_INTERVAL_INVALID' } }],
  [{ repeat_interval: '100' }, { repeat_interval: { interval: 'ERROR_INTERVAL_INVALID' } }],
  [{ repeat_interval: '07' }, { repeat_interval: { interval: 'ERROR_INTERVAL_INVALID' } }],
  [{ repeat_interval: '99' }, {}],
  [{ repeat_count: '' }, { repeat_count: { required: true } }],
  [{ repeat_count: 0 }, { repeat_count: { minValue: 1 } }],
  [{ repeat_end_type: 'Until' }, { repeat_until: { required: true } }],
  [{ repeat_type: '', repeat_interval: '0' }, {}],
])('for the change %j of a weekly rule, reports %j', (change, errors) => {
  expect(checkRule({ ...weekly, ...change })).toEqual(errors);
});

test('resets the values that the rule does not use', () => {
  const rule = { ...weekly, repeat_dow: ['1', '3'], repeat_days: ['4'], repeat_until: '2027-01-01' };
  expect(toRecordValues({ ...rule, repeat_selector: 'Each' })).toMatchObject({
    repeat_selector: 'None',
    repeat_dow: '13',
    repeat_days: '',
    repeat_count: 5,
    repeat_until: '',
  });
  const monthly = { ...rule, repeat_type: 'Monthly', repeat_selector: 'Each', repeat_days: ['4', '31'] };
  expect(toRecordValues(monthly)).toMatchObject({ repeat_dow: '', repeat_days: '4,31' });
  expect(toRecordValues({ ...rule, repeat_type: '', repeat_interval: 2 })).toEqual({
    repeat_type: '',
    repeat_interval: 1,
    repeat_selector: 'None',
    repeat_days: '',
    repeat_ordinal: '',
    repeat_unit: '',
    repeat_dow: '',
    repeat_count: '',
    repeat_until: '',
  });
});
