/*
 * Drives `EnumOptionsManager` through answered and failed requests, and counts them to tell a
 * cached list from a new load. Each test gets a new manager, so no list carries over.
 */
import { beforeEach, expect, test } from 'vitest';
import { EnumOptionsManager } from './enum-options';
import { lastRequest, requests, setUpApp } from './test-app';

const request = { module: 'Calls', field: 'status' };
let manager: EnumOptionsManager;

beforeEach(() => {
  setUpApp();
  manager = new EnumOptionsManager();
});

test.each([{ inMemory: true }, { inMemory: false }])(
  'loads options once, and again for an unknown value: %j',
  async (where) => {
    const item = manager.getEnumOptions({ ...request, ...where });
    expect(manager.getEnumOptions(request)).toBe(item);
    lastRequest().answer({ planned: 'Planned' });
    expect(await item.promise).toBe(item);
    expect(manager.getEnumOptions({ ...request, value: 'planned' }).items?.()).toEqual({
      planned: 'Planned',
    });
    expect(requests).toHaveLength(1);
    // `held` isn't among the loaded keys, so the cached list is dropped and a second request
    // starts.
    expect(manager.getEnumOptions({ ...request, value: 'held' }).isLoading).toBe(true);
    expect(requests).toHaveLength(2);
  },
);

test('a failed list stays failed until it is refreshed', async () => {
  const item = manager.getEnumOptions(request);
  lastRequest().fail(500);
  // The promise has to be read before the failure is processed, since `promise` becomes null once
  // loading ends.
  await expect(item.promise).rejects.toMatchObject({ status: 500 });
  expect(manager.getEnumOptions(request)).toMatchObject({ isFailed: true, isLoading: false });
  manager.getEnumOptions({ ...request, shouldRefresh: true });
  expect(requests).toHaveLength(2);
});
