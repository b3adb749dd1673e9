/*
 * Checks the filters built from a search term and a module's quick search metadata. `useFilters`
 * replaces the metadata in the global `app`, and `beforeEach` installs a default that a test can
 * replace with its own call.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { buildSearchTermFilter } from './model-search';

const people = { quicksearch_field: ['name', ['first_name', 'last_name']], quicksearch_priority: 2 };
let hash = 0;

function useFilters(...metas: object[]) {
  const filters = Object.fromEntries(metas.map((meta, index) => [`filter${index}`, { meta }]));
  // A new hash discards the cached search fields. Without it, the field `first` found for `Cases`
  // in one test would still be used in the next, which expects `name`.
  hash += 1;
  Object.assign(app, {
    logger: { error: vi.fn() },
    metadata: { getHash: () => String(hash), getModule: () => filters, getField: () => ({ name: 'name' }) },
  });
}

const starts = (field: string, $starts: string) => ({ [field]: { $starts } });
const named = (first: string, last: string) => ({
  $and: [starts('first_name', first), starts('last_name', last)],
});
const whole = (term: string) => [starts('first_name', term), starts('last_name', term)];

// `people` comes second but has the higher priority, so `id` must not appear in a filter.
beforeEach(() => useFilters({ ...people, quicksearch_priority: 1, quicksearch_field: ['id'] }, people));

// Two words give one cut, tried in both orders, before the whole term is tried in each field. The
// plain field keeps the comma of `cd, ab`, while the pair gets the words joined by a space. A lone
// comma leaves no words, so it is searched as it is.
test.each([
  ['Contacts', '   ', []],
  ['Contacts', ',', [{ $or: [starts('name', ','), { $or: whole(',') }] }]],
  ['Contacts', 'ab', [{ $or: [starts('name', 'ab'), { $or: whole('ab') }] }]],
  [
    'Contacts',
    ' ab cd ',
    [
      {
        $or: [starts('name', 'ab cd'), { $or: [named('ab', 'cd'), named('cd', 'ab'), ...whole('ab cd')] }],
      },
    ],
  ],
  [
    'Contacts',
    'cd, ab',
    [
      {
        $or: [starts('name', 'cd, ab'), { $or: [named('cd', 'ab'), named('ab', 'cd'), ...whole('cd ab')] }],
      },
    ],
  ],
])('in %s, "%s" finds matches at the start of a field', (module, term, filter) => {
  expect(buildSearchTermFilter(module, term)).toEqual(filter);
});

test('uses the filter with the highest priority, the first of equal ones, and never priority 0', () => {
  useFilters(
    { quicksearch_field: ['never'], quicksearch_priority: 0 },
    { quicksearch_field: ['first'], quicksearch_priority: 1 },
    { quicksearch_field: ['second'], quicksearch_priority: 1 },
  );
  expect(buildSearchTermFilter('Cases', 'x')).toEqual([starts('first', 'x')]);
});

test('searches by name without a quick search, and never finds users who have left', () => {
  useFilters({ quicksearch_field: ['never'], quicksearch_priority: 0 });
  expect(buildSearchTermFilter('Cases', 'x')).toEqual([starts('name', 'x')]);
  expect(buildSearchTermFilter('Users', 'x')).toEqual([
    { $and: [{ status: { $not_equals: 'Inactive' } }, starts('name', 'x')] },
  ]);
});

// The group of three is reported and dropped first. Two pairs remain, which causes the second
// error, and only the first pair is searched.
test('searches one pair of fields and reports a second one', () => {
  useFilters({
    quicksearch_field: [
      ['a', 'b', 'c'],
      ['first_name', 'last_name'],
      ['d', 'e'],
    ],
    quicksearch_priority: 1,
  });
  expect(buildSearchTermFilter('Leads', 'ab')).toEqual([{ $or: whole('ab') }]);
  expect(vi.mocked(app.logger.error).mock.calls.flat()).toEqual([
    'Cannot have more than 2 fields in a complex filter',
    'Cannot have more than 1 split term filter',
  ]);
});
