import { expect, test } from 'vitest';
import { app } from '../framework/app';
import { SqlDatabase } from '../plugins/sql-database';
import { startApp } from '../test-app';
import { OfflineMode } from './offline-mode';
import { OfflineProvider } from './offline-provider';
import { OfflineSession } from './session/offline-session';
import { OfflineError } from './storage/offline-error';

class DamagedDatabase extends SqlDatabase {
  override transaction = () => Promise.reject({ code: 0, message: 'file is not a database' });
}

test('the user is told when the database is damaged', async () => {
  startApp();
  const session = new OfflineSession(new DamagedDatabase('test', false));
  Object.assign(app, { areas: { load: async () => ({ openOfflineSession: async () => session }) } });
  const failures: unknown[] = [];
  app.events.on('offline:failure', (failure) => failures.push(failure));
  await expect(new OfflineProvider(new OfflineMode()).start()).rejects.toMatchObject({ code: '5' });
  expect(failures).toContain(OfflineError.StorageUnavailableError);
});
