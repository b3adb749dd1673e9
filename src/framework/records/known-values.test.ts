/*
 * Checks when an empty or absent status counts as known, first for beans made from given values,
 * then for one that a fetch has updated.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../app';
import { isKnown } from './known-values';
import type { Attributes } from './model';
import { lastRequest, setUpApp } from './test-app';

beforeEach(() => setUpApp());

const date_modified = 'monday';

// In the last row, `_is_whole` is 0 but there is no date, so isWhole returns true and the null
// status counts as empty. With the date of the fourth row, the same null is unknown.
test.each<[of: string, values: Attributes, isStatusKnown: boolean]>([
  ['a new record', {}, true],
  ['a list without the field', { id: 'a1' }, false],
  ['a list in which it is empty', { id: 'a1', status: null }, true],
  ['a record that the device has in part', { id: 'a1', date_modified, _is_whole: 0, status: null }, false],
  ['such a record, in which it is empty', { id: 'a1', date_modified, _is_whole: 0, status: '' }, true],
  ['a whole record, whose field the user may not see', { id: 'a1', date_modified, _is_whole: 1 }, true],
  ['a record that only the device has', { id: 'a1', date_modified: null, _is_whole: 0, status: null }, true],
])('whether a value is known: of %s', (_of, values, isStatusKnown) => {
  expect(isKnown(app.data.createBean('Accounts', values), 'status')).toBe(isStatusKnown);
});

test.each([
  ['the whole record', {}, true],
  ['single fields', { fields: ['name'] }, false],
])(
  'after the server has answered with %s, what it left out is known: %s',
  (_what, options, isStatusKnown) => {
    // The status is unknown at first, so a true result can only come from the fetch, whose answer
    // lacks the status in both cases.
    const record = app.data.createBean('Accounts', { id: 'a1', date_modified, _is_whole: 0, status: null });
    record.fetch(options);
    lastRequest().answer({ id: 'a1', name: 'Lime', date_modified });
    expect(isKnown(record, 'status')).toBe(isStatusKnown);
  },
);
