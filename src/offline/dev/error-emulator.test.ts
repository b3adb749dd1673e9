import { beforeEach, expect, test, vi } from 'vitest';
import type { RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { createTestStorage } from '../storage/test-storage';
import type { EmulatedError, Operation } from './emulated-errors';
import { ErrorEmulator } from './error-emulator';

const setUp = () => {
  app.config.errorEmulation = { enabled: true, user: 'Sally' };
  Object.assign(app, { controller: { clean: vi.fn() } });
  app.user.set({ user_name: 'sally' });
  app.augment('errorEmulator', new ErrorEmulator(), true);
  app.events.trigger('app:start', app);
};

/** Sends a request. Returns the status of its error; undefined if it succeeded. */
async function send(method: RequestMethod, id?: string): Promise<number | undefined> {
  const error = vi.fn();
  app.api.records(method, 'Accounts', { id }, {}, { error });
  await new Promise((resolve) => setTimeout(resolve));
  return error.mock.lastCall?.[0].status;
}

test.each<{ error?: EmulatedError; operation?: Operation; failing: (number | undefined)[] }>([
  { error: 'e500', failing: [500, 500, 500] },
  { error: 'e0', operation: 'read list', failing: [undefined, 0, undefined] },
  { error: 'e403', operation: 'read one', failing: [403, undefined, undefined] },
  // Only an update can have a conflict.
  { error: 'e409', operation: 'read one', failing: [undefined, undefined, 409] },
  { operation: 'update', failing: [undefined, undefined, undefined] },
])('$error for "$operation" makes a record, a list and a change fail with $failing', async (row) => {
  startApp();
  setUp();
  const emulator = app.errorEmulator;
  emulator?.toggleMethod('records');
  emulator?.chooseOperation('records', row.operation);
  emulator?.chooseError(row.error);
  expect([await send('read', 'a1'), await send('read'), await send('update', 'a1')]).toEqual(row.failing);
  app.user.set({ user_name: 'max' });
  expect(await send('update', 'a1')).toBeUndefined();
});

test('the emulator still works after offline mode has started, and can make its storage fail', async () => {
  const { storage } = await createTestStorage();
  setUp();
  const records = vi.fn(() => ({ uid: 0, aborted: false, abort() {} }));
  app.api.recordRequests = { ...app.api.serverRequests, records };
  app.events.trigger('offline:toggled', true);
  await send('read');
  expect(records).toHaveBeenCalledOnce();

  const guarded = app.errorEmulator?.guardStorage(storage);
  await guarded?.changes.create('Accounts', { name: 'Bakery' });
  app.errorEmulator?.toggleStorageOperation('readManyRecords');
  await expect(guarded?.records.list('Accounts', {})).rejects.toMatchObject({ code: '5' });
  app.errorEmulator?.toggleStorageOperation('readManyRecords');
  expect(await guarded?.records.list('Accounts', {})).toHaveLength(1);
});

beforeEach(() => vi.restoreAllMocks());
