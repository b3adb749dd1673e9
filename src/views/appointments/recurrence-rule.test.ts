import { expect, test } from 'vitest';
import type { Attributes } from '../../framework/records/model';
import { checkRule, completeRule, toRecordValues } from './recurrence-rule';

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

test('clears the values that the rule does not use', () => {
  const rule = { ...weekly, repeat_dow: ['1', '3'], repeat_days: ['4'], repeat_until: '2027-01-01' };
  expect(toRecordValues(rule)).toMatchObject({
    repeat_dow: '13',
    repeat_days: '',
    repeat_count: 5,
    repeat_until: '',
  });
  const monthly = { ...rule, repeat_type: 'Monthly', repeat_selector: 'Each', repeat_days: ['4', '31'] };
  expect(toRecordValues(monthly)).toMatchObject({ repeat_dow: '', repeat_days: '4,31' });
  const values = Object.values(toRecordValues({ ...rule, repeat_type: '' }));
  expect(new Set(values)).toEqual(new Set(['']));
});
