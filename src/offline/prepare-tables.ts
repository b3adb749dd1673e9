import { logProd } from '../app/logger';
import { app } from '../framework/app';
import type { OfflineLayers } from './offline-layers';

declare module '../framework/event-hub' {
  interface AppEvents {
    /** The tables fit the metadata again. When they were made anew, there are no records in them. */
    'offline:storage:migrate': [result: { storageRebuilt: boolean }];
  }
}

/** Makes the tables fit the metadata. */
export async function prepareTables(
  { storage, server }: OfflineLayers,
  { beforeRebuild = () => {} } = {},
): Promise<void> {
  const metadata = app.metadata.get();
  const { forceMigrate } = app.config.offline.debug;
  if (forceMigrate) await storage.setup.drop();
  const state = await storage.setup.check(metadata);
  if (state === 'ready') return;
  logProd('Migrating offline storage');
  // Only new tables have to know from when on the server's changes are missing.
  const isNew = state === 'missing';
  const serverTime = isNew ? await server.getTime() : '';
  if (isNew) beforeRebuild();
  const result = await storage.setup.migrate(metadata, { serverTime });
  app.events.trigger('offline:storage:migrate', result);
}
