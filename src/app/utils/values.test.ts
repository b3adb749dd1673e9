/*
 * Tests small helpers that share no code: merging, checks of values, comparison of records and
 * tags, promise series, and base64 for extensions. Only the record comparison needs `app`, whose
 * network type it sets before each case.
 */
import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { forExtensions } from './for-extensions';
import { promise } from './promises';
import { isModelSynchronized, normalizeTagFilterDef } from './records';
import { isEmptyOrBoolean, isInt64, merge } from './values';

test('merges records without letting a key change the object prototype', () => {
  const union = (first: string[], second: string[]) => [...first, ...second];
  // A key that only one side has is copied. The union function is called for `b`, which both have,
  // with the first object's value first.
  expect(merge({ a: ['1'], b: ['2'] }, { b: ['3'] }, union)).toEqual({ a: ['1'], b: ['2', '3'] });
  expect(merge(undefined, { a: 1 })).toEqual({ a: 1 });
  // JSON.parse creates an own key named `__proto__`, whereas an object literal would set the
  // prototype and leave nothing to merge.
  merge({}, JSON.parse('{"__proto__": {"polluted": 1}}'));
  expect({}).not.toHaveProperty('polluted');
});

// Zero isn't empty, neither as a number nor as text, but false and NaN are.
test.each([
  [null, true],
  ['', true],
  [[], true],
  [{}, true],
  [false, true],
  [Number.NaN, true],
  [0, false],
  ['0', false],
])('%j is empty: %s', (value, isEmpty) => {
  expect(isEmptyOrBoolean(value)).toBe(isEmpty);
});

// The first number is 2^63 - 1, the largest signed 64-bit integer, and the second is one more.
test.each([
  ['9223372036854775807', true],
  ['9223372036854775808', false],
  ['1.5', false],
  ['many', false],
])('%s fits into 64 bits: %s', (value, fits) => {
  expect(isInt64(value)).toBe(fits);
});

// The device's own date counts only offline: the same data fails with "none" and matches with
// "wifi".
test.each([
  ['none', { date_modified: '1', _client_date_modified: '2', name: 'a' }, false],
  ['wifi', { date_modified: '1', _client_date_modified: '2', name: 'a' }, true],
  ['wifi', { date_modified: '1', name: 'b' }, false],
  ['wifi', { date_modified: '2', name: 'a' }, false],
])('with the connection "%s", a record matches %j: %s', (type, data, isSynchronized) => {
  Object.assign(app, { network: { type } });
  const attributes = { date_modified: '1', _client_date_modified: '1', name: 'a' };
  expect(isModelSynchronized({ attributes }, data)).toBe(isSynchronized);
});

test('compares typed and chosen tags in lower case', () => {
  // toEqual ignores undefined properties, so this also matches a typed tag that has no `id` key at
  // all.
  expect(normalizeTagFilterDef('VIP')).toEqual([
    { id: undefined, name: 'VIP', name_lower: 'vip', tags__name_lower: 'vip' },
  ]);
  expect(normalizeTagFilterDef([{ id: 't1', name: 'Big', tags__name_lower: 'big' }])).toEqual([
    { id: 't1', name: 'Big', name_lower: 'big', tags__name_lower: 'big' },
  ]);
  expect(normalizeTagFilterDef(null)).toEqual([]);
});

test('runs a series one by one and stops at the first failure', async () => {
  const steps: string[] = [];
  const work = async (item: string, index: number) => {
    steps.push(`${item} starts`);
    // Gives a second item the chance to start early. If the items overlapped, "a starts" would
    // appear twice in a row.
    await Promise.resolve();
    if (item === 'b') throw new Error('b failed');
    steps.push(`${item} ends`);
    return index;
  };
  await expect(promise.mapSeries(['a', 'a'], work)).resolves.toEqual([0, 1]);
  expect(steps).toEqual(['a starts', 'a ends', 'a starts', 'a ends']);
  await expect(promise.mapSeries(['b', 'c'], work)).rejects.toThrow('b failed');
  expect(steps).not.toContain('c starts');
});

test('turns a thrown error into a rejection, and never rejects when waiting for all', async () => {
  const fail = () => {
    throw new Error('no');
  };
  await expect(promise.try(fail)).rejects.toThrow('no');
  // Unlike the built-in Promise.allSettled, this one returns plain values, with the error itself
  // in place of a failed result.
  expect(await promise.allSettled([promise.try(fail), 1, Promise.resolve(2)])).toEqual([
    new Error('no'),
    1,
    2,
  ]);
});

test('encodes and decodes the texts of a record', () => {
  const record = { label: 'Größe', id: 7, steps: [{ name: '✓' }] };
  const copy = structuredClone(record);
  // Texts are encoded as UTF-8 first: ✓ is the bytes E2 9C 93, which give 4pyT. Nested texts are
  // included, and numbers stay.
  expect(forExtensions.base64Parse(copy, true)).toEqual({
    label: 'R3LDtsOfZQ==',
    id: 7,
    steps: [{ name: '4pyT' }],
  });
  // Without the second argument, the function decodes. The comparison looks at `copy` itself, not
  // at a returned value.
  forExtensions.base64Parse(copy);
  expect(copy).toEqual(record);
});
