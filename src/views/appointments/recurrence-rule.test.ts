/*
 * Tests how a rule is completed, moved with its series, checked and converted to stored values.
 * The tables list a rule and only the values expected to change, so an empty object means that the
 * rule stays as it is or has no errors. Dates are given in local time, because the code reads
 * weekdays and days of the month in local time.
 */
import { expect, test } from 'vitest';
import type { Attributes } from '../../framework/records/model';
import { checkRule, completeRule, followStart, MovingRule, toRecordValues } from './recurrence-rule';

/**
 * Months count from 0, so this is 1 July 2026. Its getDay() is 3, hence the default weekday "3"
 * below.
 */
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

const monthly = { repeat_type: 'Monthly', repeat_selector: 'On', repeat_unit: 'Mon' };

// 27 July 2026 is both the fourth and the last Monday, as 3 August is in the next month. So
// "fourth" and "last" both match the former start, while "first" doesn't and leaves the rule
// alone. 31 July is a fifth Friday: Math.ceil(31 / 7) is 5, which has no ordinal of its own, so
// "fourth" becomes "last".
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
  // Without an offset, the new start is read as local time, so 23:00 stays on the given day in
  // every time zone.
  expect(followStart(rule, new Date(2026, 6, 27, 12).toISOString(), `${start}T23:00`)).toEqual(values);
});

test('a rule is the same again when its series moves back, unless the user has chosen another one', () => {
  const series = new MovingRule();
  let rule: Attributes = { ...monthly, repeat_ordinal: 'last', date_start: '2026-07-27T12:00' };
  // Applies the returned values and the new start to the rule, as the next move has to find them
  // there. Otherwise the rule would look like one that the user has changed.
  const moveTo = (start: string) => {
    rule = { ...rule, ...series.follow(rule, rule.date_start, start), date_start: start };
    return [rule.repeat_ordinal, rule.repeat_unit];
  };
  // 21 July is the third Tuesday and not the last, as 28 July is still in the same month.
  expect(moveTo('2026-07-21T12:00')).toEqual(['third', 'Tue']);
  // An empty start changes nothing and must not make the series forget the chosen rule.
  moveTo('');
  // Moving on from the third Tuesday would give "fourth", the first ordinal that fits 27 July.
  // "last" only returns because the chosen rule is remembered.
  expect(moveTo('2026-07-27T12:00')).toEqual(['last', 'Mon']);
  // This differs from the values of the last move, so it counts as a new choice of the user.
  rule.repeat_ordinal = 'fourth';
  moveTo('2026-07-21T12:00');
  expect(moveTo('2026-07-27T12:00')).toEqual(['fourth', 'Mon']);
});

// An interval is a whole number from 1 to 99 without a leading zero. A count of 0 isn't empty, so
// it breaks the minimum and not the required check. A rule without a type shows no interval, so a
// wrong one isn't reported.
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
  // Days of the month need a comma, since they can have two digits. Weekdays have one digit each
  // and are joined without one.
  expect(toRecordValues(monthly)).toMatchObject({ repeat_dow: '', repeat_days: '4,31' });
  // The exact comparison also proves that repeat_end_type isn't among the stored values.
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
