/*
 * Checks the life of a context: preparing its record and collection, loading them once, finding
 * child contexts and clearing everything. Each test starts from a fresh app and compares the
 * return values of loading with the requests that were sent.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import { Context } from './context';
import { lastRequest, requests, setUpApp } from './test-app';

beforeEach(setUpApp);

test('loads its list once, in the default order of the module, until it is reloaded', () => {
  app.config.orderByDefaults = { Calls: { field: 'name', direction: 'desc' } };
  const context = new Context({ module: 'Calls', dataView: 'list', limit: 5 }).prepare();
  // The first call marks the context as loaded before any answer arrives, so the second returns
  // false and sends nothing.
  expect([context.loadData(), context.loadData()]).toEqual([true, false]);
  expect(requests).toHaveLength(1);
  const params = { view: 'list', max_num: 5, order_by: 'name:desc' };
  expect(lastRequest()).toMatchObject({ line: 'read Calls', params });
  const onReload = vi.fn();
  context.on('reload', onReload);
  context.reloadData();
  expect(requests).toHaveLength(2);
  expect(onReload).toHaveBeenCalledOnce();
});

test('does not load a new record unless forced to, and a skipped load counts as loaded', () => {
  const context = new Context({ module: 'Calls', create: true }).prepare();
  expect(context.get('collection')?.at(0)).toBe(context.get('model'));
  expect(context.loadData()).toBe(false);
  expect(context.loadData({ forceFetch: true })).toBe(true);
  const skipped = new Context({ module: 'Calls', modelId: 'c1', skipFetch: true }).prepare();
  // The load is marked as called before skipFetch is looked at, which is why it returns false and
  // still counts as fetched.
  expect([skipped.loadData(), skipped.isDataFetched()]).toEqual([false, true]);
  expect(requests).toHaveLength(1);
});

test('the records of a link have a child context, which can be found by the link', () => {
  const context = new Context({ module: 'Accounts', modelId: 'a1' }).prepare();
  const child = context.getChildContext({ link: 'contacts' }).prepare();
  expect(context.getChildContext({ link: 'contacts' })).toBe(child);
  expect(context.getChildContext({ link: 'contacts', forceNew: true })).not.toBe(child);
  // Without a link or module there is no key to search by, so a new child is made and takes over
  // the parent's module.
  expect(context.getChildContext().get('module')).toBe('Accounts');
  expect(child.attributes).toMatchObject({ module: 'Contacts', parentModule: 'Accounts' });
  child.loadData();
  expect(lastRequest().line).toBe('read Accounts/a1/link/contacts');
});

test('clearing a context aborts its load, but does not dispose records that were passed in', () => {
  const parentModel = app.data.createBean('Accounts', { id: 'a1' });
  const context = new Context({ link: 'contacts', parentModel }).prepare();
  const [onParent, onOwn] = [vi.fn(), vi.fn()];
  parentModel.on('change', onParent);
  // Kept in a variable because clearing empties the attributes.
  const own = context.get('model');
  own?.on('change', onOwn);
  context.loadData();
  context.clear();
  expect(lastRequest().aborted).toBe(true);
  expect(context.attributes).toEqual({});
  parentModel.set({ name: 'Lime' });
  own?.set({ name: 'Mia' });
  // The passed-in parent keeps its listener and reports one change. The record that the context
  // created has lost its listeners, so it reports none.
  expect([onParent.mock.calls.length, onOwn.mock.calls.length]).toEqual([1, 0]);
});
