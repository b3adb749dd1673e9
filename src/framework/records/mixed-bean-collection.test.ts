/*
 * Loads and changes mixed collections, with answers that the tests give themselves. Without a
 * parent bean, a collection searches modules, and narrows down their list before it sends a
 * request. With one, it mirrors a collection per link, so the last test changes either side and
 * looks at the other.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import { lastRequest, requests, setUpApp } from './test-app';

beforeEach(setUpApp);

test('searches the modules that the user can see, and only modules with assigned users for own items', () => {
  const list = app.data.createMixedBeanCollection();
  list.fetch({ query: 'li', module_list: ['Calls', 'Secrets', 'Contacts'], fields: ['name'] });
  expect(lastRequest()).toMatchObject({ line: 'search', params: { q: 'li', module_list: 'Calls,Contacts' } });
  expect(lastRequest().params).not.toHaveProperty('fields');
  lastRequest().answer({
    records: [{ id: 'c1', _module: 'Calls' }],
    next_offset: -1,
    xmod_aggs: { Calls: 1 },
  });
  expect(list.at(0)).toBeInstanceOf(app.data.getBeanClass('Calls'));
  expect(list).toMatchObject({ query: 'li', xmod_aggs: { Calls: 1 }, tags: null });

  // Without a list of its own, this load goes on with the modules of the first one, of which only
  // Calls is both visible and has assigned users.
  list.fetch({ myItems: true });
  expect(lastRequest().params?.module_list).toBe('Calls');
});

test('completes at once without results when there is no module to search', () => {
  // Starts with a record to show that the empty result replaces what was there.
  const list = app.data.createMixedBeanCollection([{ id: 'c1', _module: 'Calls' }]);
  const [success, complete] = [vi.fn(), vi.fn()];
  list.fetch({ module_list: ['Secrets'], success, complete });
  expect(requests).toHaveLength(0);
  expect(success).toHaveBeenCalledWith(list, [], expect.anything());
  expect(complete).toHaveBeenCalledOnce();
  expect(list).toMatchObject({ length: 0, dataFetched: true, next_offset: -1 });
});

test('a collection-type field contains the records of its links, and loads pages for each link', () => {
  const account = app.data.createBean('Accounts', { id: 'a1' });
  const contacts = account.getRelatedCollection('contacts');
  contacts.add({ id: 'c0', _link: 'contacts' });
  const people = app.data.createMixedBeanCollection(null, {
    links: { contacts, calls: 'Calls' },
    parentBean: account,
    collectionField: 'people',
  });
  expect(people.pluck('id')).toEqual(['c0']);
  // Each record goes to the collection of its `_link`. There is none for `unknown`, so c3 is
  // dropped, and c0 disappears because contacts is reset as well.
  people.reset([
    { id: 'c1', _module: 'Contacts', _link: 'contacts' },
    { id: 'c2', _module: 'Calls', _link: 'calls' },
    { id: 'c3', _module: 'Calls', _link: 'unknown' },
  ]);
  expect(people.pluck('id')).toEqual(['c1', 'c2']);
  contacts.add({ id: 'c4', _link: 'contacts' });
  contacts.remove('c1');
  expect(people.pluck('id')).toEqual(['c2', 'c4']);
  // With c1 gone, c4 is the last contact, so its removal here has to empty the linked collection.
  people.remove('c4');
  expect(contacts.length).toBe(0);

  people.offset = { contacts: 1, calls: 2 };
  people.paginate({ add: true });
  expect(lastRequest()).toMatchObject({
    line: 'read Accounts/a1/collection/people',
    params: { offset: { contacts: 1, calls: 2 } },
  });
  lastRequest().answer({
    records: [{ id: 'c5', _module: 'Contacts', _link: 'contacts' }],
    next_offset: { contacts: -1, calls: 2 },
  });
  // The new record reaches contacts through its `_link`, while people keeps c2 because of `add`
  // and so has two records.
  expect(contacts.pluck('id')).toEqual(['c5']);
  expect(people).toMatchObject({ length: 2, offset: { contacts: -1, calls: 2 } });
});
