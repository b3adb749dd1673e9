/*
 * Pins down which values count as empty and how members compare, where a key that only one object
 * has counts as different even if its value is undefined.
 */
import { expect, test } from 'vitest';
import { changed, isEmptyValue } from './objects';

test.each([
  [0, false],
  [false, false],
  [new Date(), false],
  ['', true],
  [[], true],
  [{}, true],
  [null, true],
  ['0', false],
])('%j is empty: %s', (value, isEmpty) => {
  expect(isEmptyValue(value)).toBe(isEmpty);
});

test('returns the members that differ', () => {
  expect(changed({ a: 1, b: [1], c: 1 }, { a: 1, b: [2], d: undefined })).toEqual({
    a: false,
    b: true,
    c: true,
    d: true,
  });
  expect(changed({}, {})).toBeUndefined();
});
