import { expect, test, vi } from 'vitest';
import { standInPhone } from '../../phone/stand-in-phone';
import { app } from '../framework/app';
import { SqlDatabase } from '../plugins/sql-database';
import { startApp } from '../test-app';
import { OfflineMode } from './offline-mode';
import { OfflineProvider } from './offline-provider';
import { OfflineSession, openOfflineSession } from './session/offline-session';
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

test('the phone is told that the records are encrypted, so that it can read them', async () => {
  startApp();
  const open = vi.fn(() => ({ canEncrypt: true }));
  vi.stubGlobal('window', { nativeBridge: standInPhone({ Database: { open } }) });
  await openOfflineSession();
  expect(open).toHaveBeenCalledWith(expect.objectContaining({ name: 'tarvo-prod', encrypt: true }));
  vi.unstubAllGlobals();
});
