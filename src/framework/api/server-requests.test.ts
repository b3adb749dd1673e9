import { beforeEach, expect, test, vi } from 'vitest';
import { startApp } from '../../test-app';
import { app } from '../app';
import type { RequestCallbacks } from './record-requests';
import type { FakeNetwork } from './test-network';

let network: FakeNetwork;

beforeEach(() => {
  network = startApp();
});

const GONE = { error: 'not_found' };
const path = { id: 'a1', link: 'contacts', relatedId: 'c1', related: { title: 'Chef' } };

test('a change of a record that has left its link goes on as one request, which can still be aborted', async () => {
  const [success, error, complete] = [vi.fn(), vi.fn(), vi.fn()];
  const headers = { 'X-TIMESTAMP': 'now' };
  const change = () =>
    app.api.relationships('update', 'Accounts', path, {}, { success, error, complete }, { headers });
  change();
  await network.answer('Accounts/a1/link/contacts/c1', GONE, 404);
  expect([error, complete].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);
  expect(network.last('Contacts/c1')).toMatchObject({
    method: 'PUT',
    headers,
    body: JSON.stringify(path.related),
  });
  await network.answer('Contacts/c1', { id: 'c1', title: 'Chef' });
  expect(success.mock.lastCall?.[0]).toEqual({ related_record: { id: 'c1', title: 'Chef' } });

  const request = change();
  await network.answer('Accounts/a1/link/contacts/c1', GONE, 403);
  request.abort();
  expect(error.mock.lastCall?.[0]).toMatchObject({ textStatus: 'abort' });
  expect(complete).toHaveBeenCalledTimes(2);
});

test.each([
  ['a comment', 'read', 'Accounts', 'commentlog_link'],
  ['a line item of a quote', 'update', 'ProductBundles', 'products'],
] as const)('%s is only looked for behind its link', async (_what, method, module, link) => {
  const error = vi.fn();
  app.api.relationships(method, module, { ...path, link }, {}, { error });
  await network.answer(`${module}/a1/link/${link}/c1`, GONE, 404);
  expect(error.mock.lastCall?.[0]).toMatchObject({ status: 404 });
  expect(network.log).toEqual([]);
});

test.each<[what: string, url: string, remove: (callbacks: RequestCallbacks) => unknown]>([
  [
    'record',
    'Accounts/a1',
    (callbacks) => app.api.records('delete', 'Accounts', { id: 'a1' }, {}, callbacks),
  ],
  [
    'link',
    'Accounts/a1/link/contacts/c1',
    (callbacks) => app.api.relationships('delete', 'Accounts', path, {}, callbacks),
  ],
])(
  'deleting a %s succeeds if it is gone, because the phone may have repeated the request',
  async (_what, url, remove) => {
    const [success, error] = [vi.fn(), vi.fn()];
    remove({ success, error });
    await network.answer(url, GONE, 404);
    expect([success.mock.calls.length, error.mock.calls.length, network.log]).toEqual([1, 0, []]);
    remove({ success, error });
    await network.answer(url, { error: 'not_authorized' }, 403);
    expect([success.mock.calls.length, error.mock.calls.length]).toEqual([1, 1]);
  },
);

test.each([
  ['favorite', { favorite: {} }, 200],
  ['favorite', 'Bad gateway', 502],
  ['follow', true, 200],
] as const)(
  'the server gets the second tap on "%s" after its answer to the first',
  async (mark, answer, status) => {
    const complete = vi.fn();
    const tap = (flag: boolean, id = 'a1') => app.api[mark]('Accounts', id, flag, { complete, error() {} });
    tap(true);
    tap(false).abort();
    tap(false);
    tap(true, 'a2');
    expect(network.log).toEqual([expect.stringContaining('/a1/'), expect.stringContaining('/a2/')]);
    await network.answer('/a1/', answer, status);
    expect(network.last().url).toMatch(/a1\/un/);
    await network.answer('/a1/un', {});
    expect(complete).toHaveBeenCalledTimes(3);
    tap(true);
    expect(network.last().url).toMatch(/a1\/(favorite|subscribe)/);
  },
);
