/*
 * Checks how extensions take part in offline mode: with executors of their own, found in the
 * settings or registered during the sync, and with direct calls to the server. Offline mode is
 * created but not entered before each test, so it has no layers, and the tests build their own
 * `SyncManager`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../framework/app';
import { startApp } from '../test-app';
import { OfflineMode } from './offline-mode';
import { OfflineError } from './storage/offline-error';
import { AddedSyncExecutor, createAddedExecutors } from './sync/added-executors';
import { SyncManager } from './sync/sync-manager';

beforeEach(() => {
  startApp();
  Object.assign(app, { network: { type: 'wifi' } });
  app.offline = new OfflineMode();
});

test('an executor of an extension runs with the sync, and again after an error', async () => {
  const run = vi.fn((done: (error?: Error) => void) => done(new Error('Nobody is there')));
  class GreetSyncExecutor extends AddedSyncExecutor {
    override _sync = run;
  }
  Object.assign(app.offline ?? {}, { GreetSyncExecutor });
  const greet = { enabled: true, interval: 0, priority: 2 };
  // `forgotten` has settings but no class, which must not disturb the others.
  Object.assign(app.config.offline.syncManager.executors, { greet, forgotten: greet });
  vi.spyOn(app.api, 'isAuthenticated').mockReturnValue(true);

  // Has to come after the class and its settings are in place, because `createAddedExecutors` gets
  // no arguments and finds them through `app`.
  const manager = new SyncManager(createAddedExecutors());
  manager.start();
  await manager.sync();
  await manager.sync();
  manager.stop();
  expect(run).toHaveBeenCalledTimes(2);
});

test('an extension adds its part of the sync while that is running, and hears how it ended', async () => {
  vi.spyOn(app.api, 'isAuthenticated').mockReturnValue(true);
  const runs: string[] = [];
  class NotingExecutor extends AddedSyncExecutor {
    override afterSync(): void {
      runs.push('end');
    }
    override _sync(done: (error?: unknown) => void): void {
      runs.push(this.name);
      // The first sync makes four entries and `first` adds two more in the second, so `last` then
      // makes the seventh and fails. It fails again when called directly.
      done(this.name === 'last' && runs.length > 6 ? 'Nobody is there' : undefined);
    }
  }
  const manager = new SyncManager([]);
  manager.start();
  // Without an interval, it runs each time.
  const last = new NotingExecutor({ name: 'last', enabled: true });
  manager.registerExecutor(last);
  // Registered second but expected first, because of its priority.
  manager.registerExecutor(new NotingExecutor({ name: 'first', enabled: true, priority: 2 }));
  const onEnd = vi.fn();
  await manager.sync(onEnd);
  await manager.sync(onEnd);
  manager.stop();
  await last.sync(onEnd);
  // Each run is followed by its `end`, even a failed one.
  expect(runs).toEqual(['first', 'last', 'first', 'last', 'last'].flatMap((name) => [name, 'end']));
  expect(onEnd.mock.calls).toEqual([[undefined], ['Nobody is there'], ['Nobody is there']]);
});

test('an extension reaches the server itself, but only in offline mode', () => {
  // The fake never answers by itself. The test calls the callbacks passed to it, to choose the
  // moment.
  const call = vi.spyOn(app.api, 'call').mockReturnValue({} as never);
  const callbacks = { success: vi.fn(), error: vi.fn(), complete: vi.fn() };
  const send = () => app.offline?.api.callOriginalApi('read', ['read', 'robots', null, callbacks]);

  send();
  expect(call).not.toHaveBeenCalled();
  expect(callbacks.error.mock.calls).toEqual([[OfflineError.OfflineDisabledError]]);

  app.offlineEnabled = true;
  send();
  const sent = call.mock.calls[0]?.[3];
  sent?.success?.('first', {} as never);
  expect(callbacks.success).toHaveBeenCalledWith('first', {});

  // Offline mode ends before the answer comes.
  app.offlineEnabled = false;
  sent?.success?.('late', {} as never);
  sent?.complete?.({} as never);
  expect(callbacks.success).toHaveBeenCalledOnce();
  // One error comes from the first attempt and one from the late answer, although both `success`
  // and `complete` were called for that.
  expect(callbacks.error).toHaveBeenCalledTimes(2);
});
