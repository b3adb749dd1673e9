import type { Cache } from '../../framework/cache/cache';
import type { FileStore } from '../../plugins/local-file-store';
import type { DeviceDatabase } from '../../plugins/sql-database';
import type { ChangeStorage, OfflineStorage } from './offline-storage';
import { SqlStoredRecords } from './records/sql-stored-records';
import { SqlChangeLog } from './sql-change-log';
import { SqlExchangeProgress } from './sql-exchange-progress';
import { SqlLocalChanges } from './sql-local-changes';
import { SqlPullMarks } from './sql-pull-marks';
import { SqlRecordFiles } from './sql-record-files';
import { SqlServerCopies } from './sql-server-copies';
import { SqlStorageSetup } from './sql-storage-setup';
import { SqlStorageSpace } from './sql-storage-space';
import { StorageSession } from './storage-session';

export interface StorageGround {
  database: DeviceDatabase;
  /** Tells the rest of the app that a database exists. */
  cache: Pick<Cache, 'get' | 'set' | 'cut'>;
  files: FileStore;
}

/** Stores the records on the device in a database. */
export class SqlStorage implements OfflineStorage {
  readonly setup: SqlStorageSetup;
  readonly records: SqlStoredRecords;
  readonly changes: SqlLocalChanges;
  readonly copies: SqlServerCopies;
  readonly log: SqlChangeLog;
  readonly marks: SqlPullMarks;
  readonly progress: SqlExchangeProgress;
  readonly files: SqlRecordFiles;
  readonly space: SqlStorageSpace;
  readonly sent: ChangeStorage;
  readonly #session: StorageSession;

  constructor({ database, cache, files }: StorageGround) {
    const session = new StorageSession(database, files);
    this.#session = session;
    this.setup = new SqlStorageSetup(session, cache);
    this.records = new SqlStoredRecords(session);
    this.changes = new SqlLocalChanges(session);
    this.copies = new SqlServerCopies(session);
    this.log = new SqlChangeLog(session);
    this.marks = new SqlPullMarks(session);
    this.progress = new SqlExchangeProgress(session);
    this.files = new SqlRecordFiles(session);
    this.space = new SqlStorageSpace(session);
    const options = { wasSent: true };
    this.sent = {
      changes: new SqlLocalChanges(session, options),
      files: new SqlRecordFiles(session, options),
    };
  }

  close(): void {
    this.#session.close();
  }
}
