/*
 * Covers the helpers that the folder's index exports, mostly as plain calls with an input and an
 * expected result. The helpers that read the global app object get just the members they need,
 * assigned to it inside the test. Those assignments stay in place for the tests that follow, so a
 * new test that depends on the configuration or metadata should set its own.
 */
import dayjs from 'dayjs';
import { afterEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import {
  buildUrl,
  classify,
  deepCopy,
  doWhen,
  escapeHtml,
  formatString,
  generateUUID,
  getChangedProps,
  getTimestamp,
  isSortable,
  isValidEmailAddress,
} from './index';

// Only one test fakes the timers. Restoring them here also works when that test fails halfway.
afterEach(() => vi.useRealTimers());

test('escaped text can neither open a tag nor leave an attribute', () => {
  expect(escapeHtml(`<a href="x" title='y'>&`)).toBe('&lt;a href=&quot;x&quot; title=&#39;y&#39;&gt;&amp;');
  expect(escapeHtml(null)).toBe('');
});

test('fills numbered placeholders and converts codes to names', () => {
  expect(formatString('{0} of {1}, {0} {2}', [0, 'ten'])).toBe('0 of ten, 0 {2}');
  expect(classify('invalid_grant')).toBe('InvalidGrant');
});

// The list and the objects in it are new, but a class instance isn't a plain object, so the copy
// refers to the same one.
test('copies data deeply but not the records in it', () => {
  class Holder {}
  const original = { list: [{ holder: new Holder() }] };
  const copy = deepCopy(original);
  expect(copy.list[0]).not.toBe(original.list[0]);
  expect(copy.list[0]?.holder).toBe(original.list[0]?.holder);
});

test('finds the members that differ, and ignores additional ones in the second object', () => {
  expect(getChangedProps({ a: 1, b: [2], c: 3 }, { a: 1, b: [2], c: 4, d: 5 })).toEqual({ c: 3 });
});

// The site's address ends with a slash and the second path starts with one, yet exactly one slash
// may join them. An address with its own scheme and host stays as it is.
test.each([
  ['cache/labels.json', 'https://crm.example/site/cache/labels.json'],
  ['/cache/labels.json', 'https://crm.example/site/cache/labels.json'],
  ['https://other.example/x', 'https://other.example/x'],
])('makes %s absolute', (url, absolute) => {
  Object.assign(app, { config: { siteUrl: 'https://crm.example/site/' } });
  expect(buildUrl(url)).toBe(absolute);
});

test('timestamps with and without milliseconds sort by time, and parse to the same time', () => {
  const moment = new Date('2024-02-29T10:00:05.250Z');
  const [short, long] = [getTimestamp(moment), getTimestamp(moment, { msecPrecision: true })];
  // This is 10:00:06 in UTC, one second after the moment above. Converting to UTC is what makes
  // texts from different time zones sortable.
  const next = getTimestamp('2024-02-29T12:00:06+02:00');
  // Both texts start with 10:00:05, then "+" meets ".250". As "+" sorts before ".", the short one
  // comes first.
  expect([next, long, short].sort()).toEqual([short, long, next]);
  expect(dayjs(long).valueOf()).toBe(moment.getTime());
});

test('waits until a condition is true, unless cancelled', () => {
  vi.useFakeTimers();
  let isReady = false;
  const [onReady, onStopped] = [vi.fn(), vi.fn()];
  doWhen(() => isReady, onReady);
  // The second pair of parentheses calls the returned cancel function at once, before the
  // condition has become true.
  doWhen(() => isReady, onStopped)();
  vi.advanceTimersByTime(1000);
  expect(onReady).not.toHaveBeenCalled();
  isReady = true;
  // Leaves room for many polls after the condition is true, so a timer that kept running would
  // call back more than once.
  vi.advanceTimersByTime(1000);
  expect(onReady).toHaveBeenCalledOnce();
  expect(onStopped).not.toHaveBeenCalled();
});

test('generates version 4 identifiers', () => {
  expect(generateUUID()).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/);
});

test.each([
  ['mia.long@mail.example.com', true],
  ["o'neil+crm@example.org", true],
  ['mia@localhost', false],
  ['mia long@example.com', false],
  ['a@example.com, b@example.com', false],
])('e-mail address %s: %s', (text, isValid) => {
  expect(isValidEmailAddress(text)).toBe(isValid);
});

test('lists can be sorted by stored fields, unless a definition says otherwise', () => {
  const fields: Record<string, object> = {
    name: { type: 'name' },
    full_name: { type: 'fullname', source: 'non-db', sort_on: 'last_name' },
    total: { type: 'int', source: 'non-db' },
    notes: { type: 'text', sortable: false },
  };
  Object.assign(app, { metadata: { getField: ({ name }: { name: string }) => fields[name] } });
  const names = [...Object.keys(fields), 'unknown'];
  // The field total drops out because it isn't stored and names no sort_on, which full_name does.
  // A name without a field definition can't be sorted by either.
  expect(names.filter((name) => isSortable('Contacts', { name }))).toEqual(['name', 'full_name']);
  expect(isSortable('Contacts', { name: 'name', sortable: false })).toBe(false);
});
