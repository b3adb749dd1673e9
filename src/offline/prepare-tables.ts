import { logProd } from '../app/logger';
import { app } from '../framework/app';
import type { OfflineLayers } from './offline-layers';
import type { Deletion } from './storage/offline-storage';

declare module '../framework/event-hub' {
  interface AppEvents {
    /** The tables match the metadata again. If they were rebuilt, they are empty. */
    'offline:storage:migrate': [result: { storageRebuilt: boolean }];
  }
}

/** Updates the tables to match the metadata. With `startOver`, replaces damaged ones by empty ones. */
export async function prepareTables(
  { storage, server }: OfflineLayers,
  { beforeRebuild = () => {}, startOver }: { beforeRebuild?: () => void; startOver?: Deletion } = {},
): Promise<void> {
  const metadata = app.metadata.get();
  const { forceMigrate } = app.config.offline.debug;
  if (forceMigrate) await storage.setup.drop();
  const state = startOver ? 'missing' : await storage.setup.check(metadata);
  if (state === 'ready') return;
  logProd('Migrating offline storage');
  // Only new tables need the server's time, as the start of the first pull.
  const isNew = state === 'missing';
  const serverTime = isNew ? await server.getServerTime() : '';
  if (isNew) beforeRebuild();
  const result = await storage.setup.migrate(metadata, { serverTime, startOver });
  app.events.trigger('offline:storage:migrate', result);
}
