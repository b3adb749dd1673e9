/*
 * Gathers the migrations in a list; MigrationManager sorts the due ones itself.
 */
import { listConfigMigration } from './list-config-migration';

export const migrations = [listConfigMigration];
