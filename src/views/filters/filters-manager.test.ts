import { beforeEach, describe, expect, test, vi } from 'vitest';
import { createBucket } from '../../app/stores/test-bucket';
import { app } from '../../framework/app';
import { lastRequest, requests, setUpApp } from '../../framework/records/test-app';
import { dropStoredFilter, getStoredFilters, mergeServerFilters, storeFilters } from './filter-store';
import { FiltersManager, type FilterToSave } from './filters-manager';
import type { SavedFilter } from './saved-filter';

const own = (id: string): SavedFilter => ({ id, name: id, local: true, custom: true });
const onServer = (id: string): SavedFilter => ({ id, name: id, custom: true });

const callback = vi.fn();
const getIds = () => getStoredFilters('Accounts').map(({ id }) => id);

function manage(filter: object): FiltersManager {
  return new FiltersManager(app.data.createBean('Filters', { ...filter }), 'Accounts');
}

function setConnection(type: string): void {
  Object.assign(app, { network: { type } });
}

function save(filterDef: FilterToSave): void {
  manage({}).localSave({ filterDef, callback });
}

beforeEach(() => {
  setUpApp();
  callback.mockReset();
  Object.assign(app, {
    alert: { show: vi.fn(), get: vi.fn() },
    controller: { goBack: vi.fn(), layoutManager: { watchShown: () => () => true } },
    dialogs: { showConfirm: vi.fn(async () => true) },
    tarvo: { stores: { filters: createBucket() } },
    trigger: vi.fn(),
  });
  setConnection('wifi');
  const fields = Object.fromEntries(
    ['_hash', 'id', 'name', 'filter_definition'].map((name) => [name, { name }]),
  );
  app.data.declareModel('Filters', { fields });
  Object.assign(app.metadata, { getField: () => fields });
});

describe('on the device', () => {
  test('reads and stores filters as text', () => {
    app.tarvo.stores.filters?.set('Accounts', JSON.stringify([own('a')]));
    save({ id: 'b', name: 'Big' });
    expect(app.tarvo.stores.filters?.get('Accounts')).toBe(JSON.stringify(getStoredFilters('Accounts')));
    expect(getIds()).toEqual(['a', 'b']);
  });

  test('keeps the position of a filter, adds a new one at the end, and puts the applied one first', () => {
    expect(getIds()).toEqual([]);
    save({ id: 'a', name: 'Food' });
    save({ name: 'Big' });
    save({ id: '0', name: 'Now' });
    save({ id: '0', name: 'Later' });
    save({ id: 'a', name: 'Food and drinks' });
    const [{ filterId }] = callback.mock.calls[1] ?? [];
    expect(getStoredFilters('Accounts')).toEqual([
      { id: '0', name: 'Later', temporary: true, local: true, custom: true },
      { id: 'a', name: 'Food and drinks', temporary: false, local: true, custom: true },
      { id: filterId, name: 'Big', temporary: false, local: true, custom: true },
    ]);
    expect(filterId).toMatch(/^[\da-f-]{36}$/);
    dropStoredFilter('Accounts', '0');
    expect(getIds()).toEqual(['a', filterId]);
  });

  test('replaces the copies with the filters of the server, including those that were moved there', () => {
    const stored = [own('0'), onServer('old'), own('moved'), own('c')];
    const near = { $distance: { $in_radius_from_coords: { radius: 5 } } };
    const fetched = [
      { ...onServer('a'), filter_definition: [near], module_name: 'Accounts' },
      { ...onServer('moved') },
    ];
    const merged = mergeServerFilters(stored, fetched);
    expect(merged.map(({ id, local }) => [id, local])).toEqual([
      ['0', true],
      ['a', undefined],
      ['moved', undefined],
      ['c', true],
    ]);
    expect(merged.map((filter) => filter.requiresCurrentLocation)).toEqual([
      undefined,
      true,
      false,
      undefined,
    ]);
  });

  test("reads a server's filter that holds a single clause instead of a list", () => {
    const fetched = [{ ...onServer('a'), filter_definition: { name: 'Acme' } }];
    expect(mergeServerFilters([], fetched)[0]?.filter_definition).toEqual([{ name: 'Acme' }]);
  });
});

describe('on the server', () => {
  test.each([
    ['a new filter', {}, { name: 'Big' }, expect.stringMatching('create Filters/.{36}'), { name: 'Big' }],
    [
      'an existing filter',
      { id: 'a' },
      { id: 'a', name: 'Big' },
      'update Filters/a',
      { id: 'a', name: 'Big' },
    ],
    [
      'a filter of the device',
      { local: true },
      { id: 'a', name: 'Big' },
      'create Filters/a',
      { id: 'a', name: 'Big' },
    ],
  ])('saves %s and updates the lists at once', async (_name, model, filterDef, line, body) => {
    storeFilters('Accounts', [own('a')]);
    manage(model).remoteSave({ filterDef, callback });
    await expect.poll(lastRequest).toMatchObject({ line, body });
    lastRequest().answer({ id: 'a' });
    await expect.poll(() => callback.mock.calls).toEqual([[{ filterId: 'a' }]]);
    const copy = { id: 'a', name: 'Big', custom: true, requiresCurrentLocation: false };
    expect(getStoredFilters('Accounts')).toEqual([copy]);
  });

  test('creates a filter again that was deleted on another device', async () => {
    storeFilters('Accounts', [onServer('a'), own('b')]);
    manage({ id: 'a' }).remoteSave({ filterDef: { id: 'a', name: 'Big' }, callback });
    await expect.poll(() => requests).toHaveLength(1);
    lastRequest().fail(404, { error: 'not_found' });
    await expect.poll(() => lastRequest().line).toMatch(/^create Filters\/(?!a$)/);
    lastRequest().answer({ id: 'c' });
    await expect.poll(() => callback.mock.calls).toEqual([[{ filterId: 'c' }]]);
    expect(getIds()).toEqual(['b', 'c']);
  });

  test('reports errors, even without a connection', async () => {
    manage({}).remoteSave({ filterDef: { name: 'Big' }, callback });
    lastRequest().fail(500);
    await expect
      .poll(() => callback.mock.lastCall)
      .toEqual([{ error: expect.objectContaining({ status: 500 }) }]);
    setConnection('none');
    manage({}).remoteSave({ filterDef: { name: 'Big' }, callback });
    expect(requests).toHaveLength(1);
    callback.mock.lastCall?.[0].error();
    expect(app.alert.show).toHaveBeenCalledWith(
      'filter_warning',
      expect.objectContaining({ level: 'warning' }),
    );
  });
});

test.each([
  ['a filter of the device', { id: 'a', local: true }, 'none', [], ['b']],
  ['a filter of the server', { id: 'b' }, 'wifi', ['delete Filters/b'], ['a']],
  ['a filter that no longer exists', { id: 'b' }, 'wifi', ['delete Filters/b'], ['a'], 404],
])('deletes %s and leaves the editor', async (_name, model, type, lines, left, status = 0) => {
  storeFilters('Accounts', [own('a'), onServer('b')]);
  setConnection(type);
  const deletion = manage(model).deleteCurrentFilter();
  await expect.poll(() => requests.map(({ line }) => line)).toEqual(lines);
  if (status) requests[0]?.fail(status, { error: 'not_found' });
  else requests[0]?.answer({});
  await deletion;
  expect(getIds()).toEqual(left);
  expect(app.controller.goBack).toHaveBeenCalledOnce();
  expect(app.trigger).toHaveBeenCalledWith('app:filters:changed');
});

test.each([
  ['the user does not confirm', { isConfirmed: false }],
  ['there is no connection', { type: 'none' }],
  ['the server rejects it', { status: 403 }],
])('deletes nothing when %s', async (_reason, { isConfirmed = true, type = 'wifi', status }: Refusal) => {
  app.dialogs.showConfirm = async () => isConfirmed;
  setConnection(type);
  const deletion = manage({ id: 'b' }).deleteCurrentFilter();
  if (status) {
    await expect.poll(() => requests).toHaveLength(1);
    lastRequest().fail(status);
  }
  await deletion;
  expect(app.controller.goBack).not.toHaveBeenCalled();
});

interface Refusal {
  isConfirmed?: boolean;
  type?: string;
  status?: number;
}
