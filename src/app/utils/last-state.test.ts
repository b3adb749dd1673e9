/*
 * Checks the requests that `lastState` sends, with a mocked `syncAsync` that records them. Where a
 * platform has its own address, a fetch is a `read`; otherwise it is an `update` with null values.
 */
import { expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { lastState } from './last-state';

const values = { chart: { view: 'table' } };

// As plain text, `11_8` would sort after `11_20`, so the first row needs the parts compared as
// numbers.
test.each([
  ['11_8', 'base', 'me/last_states', 'update'],
  ['11_20', 'base', 'me/last_states/base', 'read'],
  ['11_20', 'mobile', 'me/last_states', 'update'],
])('with server version %s, stores the state of "%s" under %s', async (version, platform, url, method) => {
  const syncAsync = vi.fn(async () => values);
  Object.assign(app, {
    api: { buildURL: (...parts: string[]) => parts.join('/') },
    data: { syncAsync },
    loginManager: { getRestVersion: () => version },
  });
  expect(await lastState.fetch({ platform })).toBe(values);
  const data = method === 'read' ? {} : { data: { values: null } };
  expect(syncAsync).toHaveBeenLastCalledWith(expect.objectContaining({ loader: { method, url, ...data } }));
  await lastState.save({ platform }, { values });
  const loader = { method: 'update', url, data: { values } };
  expect(syncAsync).toHaveBeenLastCalledWith({ loader, alerts: { method: 'read' } });
});
