import { logError } from '../../app/logger';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { getTimestamp } from '../../framework/utils';
import { SerialQueue } from '../../framework/utils/serial-queue';
import type { FileStore } from '../../plugins/local-file-store';
import type { SqlRow, SqlStatement } from '../../plugins/platform-calls';
import { type DeviceDatabase, isDamage, type SqlError } from '../../plugins/sql-database';
import { readText } from '../sql/column-values';
import { getFileList } from '../sql/file-statements';
import type { Pair } from '../sql/link-statements';
import { getShownColumns, type Link } from '../sql/links';
import type { ListSubject } from '../sql/list-statements';
import type { ModuleTable } from '../sql/module-table';
import { OfflineModel } from '../sql/offline-model';
import { KeptLog } from './log/kept-log';
import { RestingUploads } from './log/resting-uploads';
import { OfflineError } from './offline-error';
import type { NewerRecord } from './push-outcome';
import { mayRead } from './records/readable';

const FULL = 4;

/** No form stays open longer, in milliseconds: a week. */
const LONGEST_FORM = 604_800_000;

/** Shared by all parts of the storage: the database, the model of its tables, and the task queue. */
export class StorageSession {
  /** Empty until the metadata is known. */
  model = new OfflineModel({}, { exclude: [] });
  /** True after a write has failed for lack of space, until one succeeds. */
  isOutOfSpace = false;
  /** A statement has met damage in the file. Others may still work. */
  isDamaged = false;
  readonly database: DeviceDatabase;
  readonly files: FileStore;
  /** How many changes the server has accepted. */
  changeCount = 0;
  /** Log rows of files that a form is saving itself, by record and field. Only the next run of the app sends them. */
  readonly held = new Map<string, string>();
  /** Log rows that wait for the user's decision about a conflict, by their id, with the server's version of the record. */
  readonly contested = new Map<string, NewerRecord>();
  readonly restingUploads = new RestingUploads();
  /** Log rows that can't go on until the full device has space for what comes next, such as the server's answer. */
  readonly cramped = new Set<string>();
  /** Log rows of this run of the app that were never sent. Of all others, a full device may have failed to note that they were. */
  readonly unsent = new Set<string>();
  readonly log = new KeptLog((statements) => this.read(statements));
  /** The progress of the exchange at the start, as JSON by part. Whoever continues from it takes it out. */
  readonly progress = new Map<string, string>();
  /** The number of the last change to each field, by record and field. */
  readonly #lastChanges = new Map<string, Map<string, number>>();
  readonly #queue = new SerialQueue();
  #isClosed = false;

  constructor(database: DeviceDatabase, files: FileStore) {
    this.database = database;
    this.files = files;
  }

  /** Makes all waiting and later calls fail. */
  close(): void {
    this.#isClosed = true;
  }

  /**
   * Lets contested changes be sent again: those of one record, or all. For one record, the user has asked for it, so its files
   * are sent too. Returns whether there are any.
   */
  reconsider(id?: string): boolean {
    const rows = [...this.contested].filter(([, record]) => !id || record.id === id);
    for (const [txId] of rows) this.contested.delete(txId);
    const hasUploads = id !== undefined && this.restingUploads.end(id);
    return rows.length > 0 || hasUploads;
  }

  /** Notes which fields of a record the server has just updated. */
  noteChange({ id, ...values }: Attributes): void {
    this.changeCount += 1;
    const fields = this.#lastChanges.get(String(id)) ?? new Map();
    for (const name of Object.keys(values)) fields.set(name, this.changeCount);
    this.#lastChanges.set(String(id), fields);
  }

  /** The fields that have changed since the request was sent, so that its answer has outdated values of them. */
  listFieldsChangedSince(id: string, count = this.changeCount): Set<string> {
    const fields = [...(this.#lastChanges.get(id) ?? [])];
    return new Set(fields.filter(([, change]) => change > count).map(([name]) => name));
  }

  /** Notes that the server has just linked or unlinked two records, which can show each other in their fields. */
  noteLinkChange(link: Link, pair: Pair): void {
    this.noteChange({ id: nameLink(link, pair), isLinked: undefined });
    for (const { id, columns } of listShownFields(link, pair)) {
      this.noteChange({ ...Object.fromEntries(columns.map((column) => [column, undefined])), id });
    }
  }

  /**
   * Whether the two records were linked or unlinked since the request was sent, or one of them got another partner. Its
   * answer doesn't know that.
   */
  isLinkChangedSince(link: Link, pair: Pair, count?: number): boolean {
    if (this.listFieldsChangedSince(nameLink(link, pair), count).size) return true;
    return listShownFields(link, pair).some(({ id, columns }) => {
      const changed = this.listFieldsChangedSince(id, count);
      return columns.some((column) => changed.has(column));
    });
  }

  /**
   * Runs one task after the other. What a task has read must still be true when it writes, so a task never waits for
   * the network or for another task. It uses `read` and `write`. It can refuse a change like the server, with an `HttpError`:
   * that is no failure of the device. The user isn't told of a failure in a quiet task, because its caller can go on.
   */
  run<Result>(task: () => Promise<Result>, { isQuiet = false } = {}): Promise<Result> {
    return this.#queue.run(async () => {
      try {
        if (this.#isClosed) throw OfflineError.OfflineDisabledError;
        return await task();
      } catch (error) {
        if (error instanceof HttpError) throw error;
        const offlineError = error instanceof OfflineError ? error : toOfflineError(error);
        logError(offlineError);
        if (!isQuiet) app.events.trigger('offline:failure', offlineError);
        throw offlineError;
      }
    });
  }

  /** Returns the rows of each statement. */
  async read(statements: SqlStatement[]): Promise<SqlRow[][]> {
    return statements.length ? this.#transact(statements) : [];
  }

  /** Runs several groups of reads together, and returns the rows by group. */
  async readGroups(...groups: SqlStatement[][]): Promise<SqlRow[][][]> {
    const answers = await this.read(groups.flat());
    return groups.map((group) => answers.splice(0, group.length));
  }

  /** Runs all statements or none, and returns the rows of each. */
  async write(statements: SqlStatement[]): Promise<SqlRow[][]> {
    if (!statements.length) return [];
    if (app.config.offline.debug.outOfSpace) throw this.#reportFull();
    this.log.noteWrites(statements);
    const rows = await this.#transact(statements);
    this.isOutOfSpace = false;
    return rows;
  }

  /** Continues with an empty database, because the file of this one is damaged. */
  async replaceFile(): Promise<void> {
    await this.database.replaceFile();
    this.log.forget();
    this.isDamaged = false;
  }

  /**
   * Deletes files that no waiting change needs anymore, also those of forms that were given up. A leftover file does no
   * harm.
   */
  async clearFiles(): Promise<void> {
    try {
      const [rows = []] = await this.read([getFileList(getTimestamp(Date.now() - LONGEST_FORM))]);
      await this.files.clear({ filesToKeep: rows.map((row) => readText(row, 'file_name')) });
    } catch (error) {
      logError('Failed to delete files that are no longer needed. ', error);
    }
  }

  table(module: string): ModuleTable {
    const table = this.model.table(module);
    if (!table) throw new OfflineError('unknown_module', `Records of ${module} are not kept on the device`);
    return table;
  }

  /** A module's table in the form that list queries need. A search only looks in fields that the user may see. */
  subject(module: string): ListSubject {
    const { maxQueryResult } = app.config;
    return {
      table: this.table(module),
      searchFields: this.model.searchFields(module).filter(({ name }) => mayRead(module, name)),
      userId: String(app.user.id),
      maxQueryResult,
    };
  }

  async #transact(statements: SqlStatement[]): Promise<SqlRow[][]> {
    try {
      return await this.database.transaction(statements);
    } catch (error) {
      if (isSqlError(error) && error.code === FULL) throw this.#reportFull();
      if (!isDamage(error)) throw toOfflineError(error, statements);
      logError('The records are damaged. ', error);
      this.isDamaged = true;
      throw OfflineError.DamagedError;
    }
  }

  #reportFull(): OfflineError {
    this.isOutOfSpace = true;
    return OfflineError.OutOfSpaceError;
  }
}

/** The same name for both directions of a link. */
function nameLink({ relationship }: Link, { id, relatedId }: Pair): string {
  return [relationship, ...[id, relatedId].sort()].join(' ');
}

/** The fields in which the two records show each other. */
function listShownFields(link: Link, { id, relatedId }: Pair): { id: string; columns: string[] }[] {
  return [
    { id, columns: getShownColumns(link, 'own') },
    { id: relatedId, columns: getShownColumns(link, 'related') },
  ];
}

function toOfflineError(error: unknown, statements?: SqlStatement[]): OfflineError {
  if (!isSqlError(error)) return new OfflineError('unknown', String(error), undefined, error, statements);
  return new OfflineError(error.code, error.message, undefined, error, statements);
}

function isSqlError(error: unknown): error is SqlError {
  return typeof error === 'object' && error !== null && 'code' in error && 'message' in error;
}
