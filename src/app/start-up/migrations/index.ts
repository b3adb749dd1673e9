import { app } from '../../../framework/app';
import { listConfigMigration } from './list-config-migration';
import type { Migration } from './migration-manager';

/** Older versions of the app had no table for the changes of known callers. */
const callerIdTableMigration: Migration = {
  START_VERSION: '60',
  NAME: 'callerIdTableMigration',
  start: async () => app.callerIdStorage?.migratePatchTable(),
};

export const migrations = [listConfigMigration, callerIdTableMigration];
