/*
 * Checks how applyState merges a list's conditions into load options, first case by case from
 * empty options, then with options that already hold competing parameters.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { setUpApp } from '../../framework/records/test-app';
import { applyState, type ListLoadOptions, type ListState } from './list-state';

const OPEN = { status: { $not_equals: 'Closed' } };
/**
 * The clause that the search text "har" must become for Accounts; it follows the list's own filter
 * clauses.
 */
const NAME = { name: { $starts: 'har' } };

beforeEach(() => {
  setUpApp();
  app.metadata.getHash = () => '1';
});

// An empty q must still give query '', since only an undefined q is left out.
test.each<[what: string, ListState, Partial<ListLoadOptions>]>([
  ['nothing', {}, { params: {} }],
  ['a text', { searchQuery: 'har' }, { params: { filter: [NAME] } }],
  [
    'a text within a filter, sorted',
    { searchQuery: 'har', filter: [OPEN], order_by: 'name:asc' },
    { params: { filter: [OPEN, NAME], order_by: 'name:asc' } },
  ],
  [
    'facets and tags',
    { my_items: true, available_modules: ['Accounts'], tagFilters: ['t1'] },
    { params: { my_items: true, available_modules: ['Accounts'], tagFilters: ['t1'] } },
  ],
  ['a text in all modules', { q: 'har', favorites: true }, { query: 'har', params: { favorites: true } }],
  ['all records of all modules after a text search', { q: '' }, { query: '', params: {} }],
])('builds the request of a list that asks for %s', (_what, state, expected) => {
  // Appending the search clause to state.filter itself would add it again at each load.
  const before = structuredClone(state);
  expect(applyState(state, {}, 'Accounts')).toEqual(expected);
  expect(state).toEqual(before);
});

// The state is spread after options.params, so my_items false beats true, while view and limit
// survive. Here "har" lands in params.query, not in the top-level query that q fills.
test("prefers the list's conditions over the options of a load, and supports lists with their own search parameter", () => {
  const options = { searchQueryAttribute: 'query', limit: 5, params: { view: 'list', my_items: true } };
  expect(applyState({ searchQuery: 'har', my_items: false }, options, 'Accounts')).toEqual({
    ...options,
    params: { view: 'list', my_items: false, query: 'har' },
  });
});
