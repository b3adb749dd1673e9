/*
 * Checks how a bulk answer becomes a count to show, and how a stored order of links is applied to
 * the entries.
 */
import { expect, test } from 'vitest';
import { readCount, sortByLinks } from './related-entries';

const records = (count: number) => Array.from({ length: count }, (_, id) => ({ id }));

test.each([
  ['all records', 200, { records: records(10), next_offset: -1 }, 10, false],
  ['the first of many', 200, { records: records(10), next_offset: 10 }, '10+', false],
  ['none', 200, { records: [], next_offset: -1 }, 0, true],
  ['something else', 200, {}, undefined, false],
  ['a refusal', 403, { error: 'not_authorized' }, '!', false],
])('reads the count from a response with %s', (_what, status, contents, recordsCount, isEmpty) => {
  // The limit of 10 only shows up in the text "10+", when the offset says that more records
  // follow.
  expect(readCount({ status, contents }, 10)).toEqual({ recordsCount, isEmpty });
});

// The link "gone" matches no entry and is skipped, while "cases" isn't named and goes last.
test.each([
  [undefined, 'contacts,cases,calls'],
  [['calls', 'gone', 'contacts'], 'calls,contacts,cases'],
])('sorts the links in the order %j', (links, expected) => {
  const entries = ['contacts', 'cases', 'calls'].map((link) => ({ context: { link } }));
  expect(
    sortByLinks(entries, links)
      .map(({ context }) => context.link)
      .join(),
  ).toBe(expected);
});
