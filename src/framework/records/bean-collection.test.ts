/*
 * Tests lists of records against requests that are recorded and answered by hand, so a test
 * decides when an answer arrives and in which order. Typically a list is loaded, the parameters of
 * the last request are checked, and an answer is given that changes the records and the paging
 * counters `offset`, `next_offset` and `total`. The later tests cover stepping through records,
 * counting them, and the link changes that a parent record would save.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import type { BeanCollection } from './bean-collection';
import { lastRequest, requests, setUpApp } from './test-app';

beforeEach(setUpApp);

/** The records from `first` to `last` of a long list, as the server sends them. */
function page(first: number, last: number, next_offset = last) {
  // The ids follow the position in the full list: `page(1, 20)` has `a1` to `a20`, and the next
  // page starts at 20 unless the caller says otherwise. A `next_offset` of -1 marks the last page.
  const records = Array.from({ length: last - first + 1 }, (_, index) => ({ id: `a${first + index}` }));
  return { records, next_offset, total: 100 };
}

function loadList(options = {}): BeanCollection {
  const list = app.data.createBeanCollection('Accounts');
  list.fetch(options);
  // The answer is applied at once, so the returned list already has its 20 records.
  lastRequest().answer(page(1, 20));
  return list;
}

test('loads page by page, and the total stays when a page is added or replaces the loaded records', () => {
  const list = app.data.createBeanCollection('Accounts');
  list.orderBy = { field: 'name', direction: 'asc' };
  list.fetch({ filter: [{ status: 'New' }], myItems: true });
  const criteria = {
    erased_fields: 1,
    order_by: 'name:asc',
    my_items: '1',
    filter: [{ status: 'New' }],
    max_num: 20,
  };
  expect(lastRequest()).toMatchObject({ line: 'read Accounts', params: criteria });
  // The first page is requested without an offset.
  expect(lastRequest().params).not.toHaveProperty('offset');
  lastRequest().answer(page(1, 20));
  expect(list).toMatchObject({
    length: 20,
    offset: 20,
    next_offset: 20,
    total: 100,
    page: 1,
    dataFetched: true,
  });

  // Only `add` is given. The filter, the order and the other criteria have to come from the load
  // before.
  list.paginate({ add: true });
  expect(lastRequest().params).toEqual({ ...criteria, offset: 20 });
  // This answer has no total, so the known 100 must survive.
  lastRequest().answer({ ...page(21, 40), total: undefined });
  expect(list).toMatchObject({ length: 40, offset: 40, total: 100, page: 2 });

  // `page` counts from the current end of the list: 40 + (2 - 1) * 20 = 60. Without `add`, the 7
  // records of the answer replace the 40 loaded ones.
  list.paginate({ page: 2 });
  expect(lastRequest().params?.offset).toBe(60);
  lastRequest().answer(page(61, 67, -1));
  expect(list).toMatchObject({ length: 7, offset: 67, next_offset: -1, total: 100 });
  expect(list.hasMoreRecords()).toBe(false);
});

test('the list ends with a page that says nothing about a next one', () => {
  const list = loadList();
  list.paginate({ add: true });
  // Only the records are passed on, without `next_offset` and `total`. The offset still advances
  // by the number of records, from 20 to 23.
  lastRequest().answer({ records: page(21, 23).records });
  expect(list).toMatchObject({ length: 23, offset: 23 });
  expect(list.hasMoreRecords()).toBe(false);
});

test('a page that overlaps the list is only added if it still follows the list', () => {
  const list = loadList();
  list.paginate({ add: true, overlap: true });
  // The request starts one record earlier and asks for one more: 20 - 1 = 19 and 20 + 1 = 21. The
  // extra record should be `a20`, the last one loaded.
  expect(lastRequest().params).toMatchObject({ offset: 19, max_num: 21 });
  lastRequest().answer(page(20, 40));
  expect(list).toMatchObject({ length: 40, offset: 40, page: 2, hasShifted: false });
  list.paginate({ add: true, overlap: true });
  // The first record should be `a40` again. `a42` in its place means that two earlier records have
  // left, and adding the page would leave a gap. So the list stays as it is, and `next_offset` is
  // 40 instead of the server's 60.
  lastRequest().answer(page(42, 62, 60));
  expect(list).toMatchObject({ length: 40, offset: 40, next_offset: 40, hasShifted: true });
});

test('the next page moves up when a record is deleted or leaves the list, but not when an answer replaces it', () => {
  const list = loadList();
  list.at(0)?.destroy({ wait: true });
  // With `wait`, the record leaves the list only now. Its removal lowers `total`, and its
  // `destroy` event moves both offsets up.
  lastRequest().answer({ id: 'a1' });
  expect(list).toMatchObject({ length: 19, offset: 19, next_offset: 19, total: 99 });

  const closed = list.at(0);
  // A plain `remove` would lower only `total`. `removeOutdated` also moves the offsets, because
  // the record has left the list on the server.
  if (closed) list.removeOutdated(closed);
  expect(list).toMatchObject({ length: 18, offset: 18, next_offset: 18, total: 98 });

  // `a30` arrives with the next page and is removed as soon as that is applied. The length is 18 +
  // 20 - 1 = 37, but the offset is 38, since a plain removal doesn't move the server's pages.
  list.once('sync', () => list.remove('a30'));
  list.paginate({ add: true });
  lastRequest().answer(page(21, 40, -1));
  expect(list).toMatchObject({ length: 37, offset: 38, next_offset: -1, total: 98 });
});

test('records on show stay the same objects in another load, with only the values and the marked text that it has found', () => {
  const list = loadList();
  const record = list.at(0);
  // None of these values may survive: the answer has another name, and the other two values aren't
  // in it at all.
  record?.set({ name: 'Entered', description: 'Saved in a form', _is_whole: 1 });
  const found = { id: record?.id, name: 'Mill', _search: { highlighted: { name: { text: 'Mill' } } } };
  list.fetch({ keepsRecords: true });
  lastRequest().answer({ records: [{ id: 'new' }, found], next_offset: -1 });
  expect(list.map(({ id }) => id)).toEqual(['new', record?.id]);
  // `toBe` checks the identity. An equal copy would not be enough for code that holds on to the
  // record.
  expect(list.at(1)).toBe(record);
  expect(record?.attributes).toEqual({ id: record?.id, name: 'Mill' });
  expect([record?.getSynced('name'), record?.searchInfo]).toEqual(['Mill', found._search]);
});

test('a new load aborts the running one, and late answers and requests of other records are ignored', () => {
  const list = loadList();
  const [error, complete] = [vi.fn(), vi.fn()];
  list.fetch({ query: 'li', error, complete });
  const first = lastRequest();
  list.fetch({ query: 'lime' });
  // The aborted request still gets an answer, which must not reach the list. Its `complete` has
  // run once, but `error` hasn't, because a newer load isn't a failure.
  first.answer(page(50, 60));
  expect([first.aborted, error.mock.calls.length, complete.mock.calls.length]).toEqual([true, 0, 1]);
  expect(list.length).toBe(20);

  const search = lastRequest();
  // A collection also fires the events of its records. The end of this record's own load must not
  // be taken for the end of the search.
  list.at(0)?.fetch();
  lastRequest().answer({ id: 'a1' });
  expect(list.getFetchRequest()).toBe(search);
  search.answer({ records: [{ id: 'a7', _search: { score: 3 } }], next_offset: -1 });
  expect(list.getFetchRequest()).toBeNull();
  expect(list.at(0)).toMatchObject({ id: 'a7', searchInfo: { score: 3 } });
  expect(list.at(0)?.attributes).not.toHaveProperty('_search');
});

test.each([{ query: 'lime' }, { params: { q: 'lime' } }])(
  'a search in a module uses the global search, sorts by relevance and keeps the list’s own order: %o',
  (options) => {
    const list = loadList();
    list.orderBy = { field: 'name', direction: 'asc' };
    list.fetch(options);
    expect(lastRequest()).toMatchObject({ line: 'search', params: { q: 'lime', module_list: 'Accounts' } });
    expect(lastRequest().params).not.toHaveProperty('order_by');
    expect(list.orderBy.field).toBe('name');
    // The new term has to win over the `lime` of the load before, which serves only as a default.
    list.fetch({ params: { q: 'lemon' } });
    expect(lastRequest().params?.q).toBe('lemon');
  },
);

test('steps from record to record, and loads the next page at the end', () => {
  const list = loadList();
  const [first, second, last] = [list.at(0), list.at(1), list.last()];
  if (!first || !second || !last) throw new Error('The list is too short.');
  const callback = vi.fn();
  list.getNext(first, callback);
  expect(callback).toHaveBeenLastCalledWith(second, 'next');
  // There is nothing before the first record, yet the callback is still called, with undefined.
  list.getPrev(first, callback);
  expect(callback).toHaveBeenLastCalledWith(undefined, 'prev');
  // The last loaded record has no neighbor yet, so the callback has to wait for the next page,
  // which brings `a21`.
  list.getNext(last, callback);
  lastRequest().answer(page(21, 21, -1));
  expect(callback).toHaveBeenLastCalledWith(list.last(), 'next');
  expect(list.last()?.id).toBe('a21');
  expect(list.hasNextModel(last)).toBe(true);
  expect(list.last() && list.hasNextModel(list.last() ?? last)).toBe(false);
});

test('requests the total only once', () => {
  const list = app.data.createBeanCollection('Accounts');
  const success = vi.fn();
  list.fetchTotal({ filterDef: { status: 'New' }, success });
  expect(lastRequest()).toMatchObject({ line: 'count Accounts', params: { filter: [{ status: 'New' }] } });
  // The server sends the count as text, but the callback gets a number.
  lastRequest().answer({ record_count: '12' });
  list.fetchTotal({ success });
  // The second call is answered from the stored total, without another request.
  expect(requests).toHaveLength(1);
  expect(success.mock.calls).toEqual([[12], [12]]);
});

test('checks whether there are enough records without loading them', () => {
  const list = app.data.createBeanCollection('Accounts');
  const success = vi.fn();
  list.hasAtLeast(5, { success });
  expect(lastRequest().params).toMatchObject({ fields: 'id', max_num: 5 });
  lastRequest().answer(page(1, 3, -1));
  // Three records and no further page are fewer than five, hence false. The ids loaded for the
  // check don't stay in the list.
  expect(success).toHaveBeenCalledWith(false, { length: 3, hasMore: false });
  expect(list.length).toBe(0);
});

test('loads the records of a link, and keeps the changes of the user until the next load', () => {
  const account = app.data.createBean('Accounts', { id: 'a1' });
  const contacts = app.data.createRelatedCollection(account, 'contacts');
  expect(String(contacts)).toBe('coll:Accounts/a1/Contacts-0');
  contacts.fetch();
  expect(lastRequest().line).toBe('read Accounts/a1/link/contacts');
  lastRequest().answer({ records: [{ id: 'c1' }, { id: 'c2' }], next_offset: -1 });
  expect(contacts.hasDelta()).toBe(false);

  contacts.remove('c1');
  // This is a new object with the same id. Adding it cancels the removal, so there's nothing to
  // send to the server.
  contacts.add({ id: 'c1' });
  expect(contacts.hasDelta()).toBe(false);
  contacts.remove('c2');
  expect(contacts.getDelta()).toEqual({ create: [], add: [], delete: ['c2'] });
  // A linked record that has been saved fires `sync` through the collection too. Only the
  // collection's own `sync` may discard the changes, or the removal of `c2` would be lost.
  contacts.at(0)?.trigger('sync', contacts.at(0));
  expect(contacts.hasDelta()).toBe(true);
  contacts.fetch();
  // The empty answer also takes `c1` out of the list, but that isn't a change by the user and must
  // not be recorded as one.
  lastRequest().answer({ records: [], next_offset: -1 });
  expect(contacts.hasDelta()).toBe(false);
  contacts.reset();
  expect(contacts.hasDelta()).toBe(false);
});
