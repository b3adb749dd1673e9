import type { Metadata } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import type { FileWithContent } from '../../plugins/local-file-store';
import type { StorageInformation } from '../../plugins/native-calls';
import type { ListParameters } from '../sql/list-statements';
import type { FieldChanges, LogRow, RecordReference } from '../sql/log-row';
import type { NewMark, PullMark } from '../sql/mark-statements';
import type { ProgressPart } from '../sql/progress-statements';
import type { PushOutcome } from './push-outcome';

/*
 * The records on the device: everything that the layers above can do with them. Each call runs as one task of a queue,
 * so no other call can interfere between its reads and its writes, and it writes in one transaction. Lists are never
 * undefined. Calls fail with an `OfflineError`, which is also sent to the listeners of "offline:failure".
 */
export interface OfflineStorage extends ChangeStorage {
  readonly setup: StorageSetup;
  readonly records: StoredRecords;
  readonly copies: ServerCopies;
  readonly log: ChangeLog;
  readonly marks: PullMarks;
  readonly progress: ExchangeProgress;
  readonly space: StorageSpace;
  /** For changes that were sent without getting an answer. The log notes that the server may have them. */
  readonly sent: ChangeStorage;
  /** Closes this storage. Later calls, and those still in the queue, fail with `OfflineDisabledError`. */
  close(): void;
}

/** What takes the user's changes. */
export interface ChangeStorage {
  readonly changes: LocalChanges;
  readonly files: RecordFiles;
}

/** A record as it is stored: its fields, and the device's own columns, which begin with an underscore. */
export interface StoredRecord extends Attributes {
  id: string;
  _module: string;
  date_modified?: string;
  /** When the record was last changed, here or on the server. Lists are sorted by it. */
  _client_date_modified?: string;
  /** 1 while the deletion waits to be sent. Only `readRecordsByIds` returns such records. */
  _deleted?: number;
  _last_fetched?: string;
  /** 1 after the server has sent the record for a screen: its missing fields and its empty collections are empty. */
  _is_whole?: number;
  /**
   * Collection fields of which the device has got all records. If one has none, it is empty. For a deal that was created here
   * with its line items, their link.
   */
  _known_lists?: string[];
  /** The fields without a value that only the server can calculate, from changes that still wait. */
  _awaited_fields?: string[];
}

/** A link of one record. */
export interface LinkPath {
  module: string;
  id: string;
  link: string;
}

export interface RecordListParameters extends ListParameters {
  /** Collection fields to load with each record, such as the invitees of a call. */
  collectionFields?: string[];
}

/** The tables, and the user and metadata that they were made for. */
export interface StorageSetup {
  /** Some or all records can't be read any more, because their file is damaged. */
  readonly isDamaged: boolean;
  /**
   * Takes over the metadata, and checks whether the tables match it. Returns "missing" if this user has no tables yet.
   */
  check(metadata: Metadata): Promise<'ready' | 'outdated' | 'missing'>;
  /**
   * Updates the tables to the metadata in one transaction. Recreates them for another user or server, but fails while
   * changes of the previous user wait. The first pull starts at `serverTime`. With `startOver`, deletes everything first, and
   * fails if changes may be lost against the user's will.
   */
  migrate(
    metadata: Metadata,
    options: { serverTime: string; startOver?: Deletion },
  ): Promise<{ storageRebuilt: boolean }>;
  /** Does what is left of a migration, for which no screen waits. A later start continues it if it fails. */
  finish(): Promise<void>;
  /** How many changes wait to be sent, of any user. Works without tables too. */
  countChanges(): Promise<number>;
  /** Whether there are waiting changes of another user or for another server. */
  hasForeignChanges(): Promise<boolean>;
  /** The address that the records are from, if the user is the same and the server may just have a new address. */
  findFormerAddress(): Promise<string | undefined>;
  /** The server has a new address. The records on the device, with their changes, now belong to that. */
  followServer(): Promise<void>;
  /** The server's time when the tables were created. The first pull starts there. */
  initializedTime(): Promise<string | undefined>;
  /** Deletes everything. Keeps everything if changes wait, unless `withChanges` is set. Returns whether it was deleted. */
  drop(options?: Deletion): Promise<boolean>;
}

export interface Deletion {
  /** The user has agreed to lose the changes that wait. */
  withChanges?: boolean;
}

/** Reads for the screens. Only `readRecordsByIds` includes records that were deleted on the device. */
export interface StoredRecords {
  /** Whether the device stores the records of a module; with a link, also those at its other end. */
  isKept(module: string, link?: string): boolean;
  /** The links of a collection field. */
  getCollectionLinks(module: string, field: string): string[];
  /** The fields that a search looks in. */
  getSearchFields(module: string): string[];
  /** The fields to request from the server for a complete copy of a record. */
  getStoredFields(module: string): { fields: string[]; collectionFields: string[] };
  read(module: string, id: string): Promise<StoredRecord | undefined>;
  readRelated(path: LinkPath, relatedId: string): Promise<StoredRecord | undefined>;
  list(module: string, parameters: RecordListParameters): Promise<StoredRecord[]>;
  listRelated(path: LinkPath, parameters: ListParameters): Promise<StoredRecord[]>;
  /** The records of a collection field, each with the name of its link as `_link`. Each link has its own offset. */
  listCollection(
    module: string,
    id: string,
    field: string,
    page?: { offset?: Record<string, number>; max_num?: number },
  ): Promise<StoredRecord[]>;
  /** Searches each module and joins the results. With several modules, each result starts at the first record. */
  search(modules: string[], parameters: ListParameters): Promise<StoredRecord[]>;
  /** The last of these records that the device has. */
  findLast(module: string, ids: string[]): Promise<string | undefined>;
  /** The stored rows, including deleted ones, without collection fields. */
  readRecordsByIds(module: string, ids: string[]): Promise<StoredRecord[]>;
  /** Whether the device can apply the filter, and the fields that the filter and the sort order need. */
  checkFilter(module: string, parameters: ListParameters): { isSupported: boolean; fields: string[] };
  /** The fields that decide whether a list has a record, and where. */
  getDecidingFields(module: string, parameters: ListParameters): string[];
  /** The last viewed records, newest first, with the time of the view as `_last_viewed_date`. */
  readRecents(modules: string[], limit: number): Promise<StoredRecord[]>;
  /** When records were last viewed, by id. */
  readLastViewed(ids: string[]): Promise<Map<string, string>>;
  /** Records that the user has viewed records, now or at the given time. Call it after the record is on the screen. */
  updateLastViewed(views: { module: string; id: string; time?: string }[]): Promise<void>;
}

export interface LinkedRecords {
  record?: StoredRecord;
  related_record?: StoredRecord;
}

/**
 * Changes that the user makes on the device. Each is stored together with its log rows: one for the record and one for
 * every link that its values add or remove (`{ contacts: { add, delete, create } }`).
 */
export interface LocalChanges {
  /** Keeps the id in the values, if there is one: a request is repeated with the same id when its answer was lost. */
  create(module: string, values: Attributes): Promise<StoredRecord>;
  update(module: string, values: Attributes & { id: string }, options?: UpdateOptions): Promise<StoredRecord>;
  delete(module: string, id: string, options?: { isForSeries?: boolean }): Promise<{ id: string }>;
  favorite(module: string, id: string, flag: boolean): Promise<StoredRecord>;
  follow(module: string, id: string, flag: boolean): Promise<StoredRecord>;
  createRelated(path: LinkPath, values: Attributes): Promise<LinkedRecords>;
  updateRelated(
    path: LinkPath,
    values: Attributes & { id: string },
    options?: UpdateOptions,
  ): Promise<LinkedRecords>;
  /** Does nothing when the records are linked already. The values belong to the link itself, such as a role. */
  link(path: LinkPath, relatedId: string, values?: Attributes): Promise<LinkedRecords>;
  unlink(path: LinkPath, relatedId: string): Promise<LinkedRecords>;
}

export interface UpdateOptions {
  /** The change is sent for all events of the record's series. */
  isForSeries?: boolean;
  /**
   * The version that the user has changed. If the device has got other values of the same fields since, it refuses the change
   * as the server would, with status 409 and the newer record.
   */
  seen?: Attributes;
  /** The new values don't depend on the former ones, so these don't matter if the device lacks them. */
  isFixed?: boolean;
}

/** Copies of the server's records. They never overwrite values that still wait to be sent. */
export interface ServerCopies {
  /** How many changes the server has accepted. */
  readonly changeCount: number;
  /** Stores the records of an answer. Returns whether anything has changed. */
  saveRecords(answer: ServerAnswer): Promise<boolean>;
  /**
   * Removes records that the server has deleted or no longer shows to the user. `isChange` tells that the user has just
   * deleted them. Returns the ids of the removed records.
   */
  remove(module: string, ids: string[], options?: { isChange?: boolean }): Promise<string[]>;
  /** The server has changed a record, and passed some of the values on, such as the new stage of a deal to its line items. */
  passOn(module: string, values: Attributes & { id: string }): Promise<void>;
  /** The server has linked two records. Their other links may stay. */
  link(path: LinkPath, relatedId: string): Promise<void>;
  /** `isChange` tells that the user has just unlinked them. */
  unlink(path: LinkPath, relatedId: string, options?: { isChange?: boolean }): Promise<void>;
  /**
   * Removes all appointments of a series. `keepsFirst` keeps the first one, for when the server recreates the others.
   */
  deleteRecurrenceRecords(module: string, id: string, options?: { keepsFirst?: boolean }): Promise<void>;
}

export interface ServerAnswer {
  /** The module of records that have no `_module`. */
  module: string;
  records: Attributes[];
  /** The link through which the records were requested. */
  owner?: LinkPath;
  /** The answer has every record behind that link, so all others are unlinked. */
  isComplete?: boolean;
  /** Collection fields to store if there are several records. For a single record, all are stored. */
  collectionFields?: string[];
  /** The collection fields hold a later page, so records that are missing from them stay linked. */
  isLaterPage?: boolean;
  /** The records have everything that their screens show. */
  isWhole?: boolean;
  /** This is the server's answer to a change by the user. */
  isChange?: boolean;
  /** The answer may lack some fields, so the next pull reads the records again. */
  isPartial?: boolean;
  /** The `changeCount` when the request was sent. The answer may not include later changes. */
  askedAt?: number;
}

/**
 * The user's changes that an answer of the server may lack: those that wait to be sent, and those that it has accepted since it
 * was asked.
 */
export interface OwnChanges {
  /** For `ServerAnswer`. */
  readonly askedAt: number;
  exist(): Promise<boolean>;
  /** Returns the ids of the records whose own values have changed. */
  find(ids: string[]): Promise<Set<string>>;
  /**
   * Returns the ids of the records that can have moved in a list, or out of it: by changes of the deciding fields, or of the
   * link that the list shows.
   */
  findMoved(ids: string[], decidingFields: string[], owner?: LinkPath): Promise<Set<string>>;
}

export interface NextChange {
  row: LogRow;
  /** The changed record, if the device has it. */
  record?: StoredRecord;
  /** The server may have the change from an earlier attempt, even if the log doesn't say so. */
  mayHaveArrived: boolean;
}

/** Changes that wait to be sent, in the order in which they were made. */
export interface ChangeLog {
  /**
   * `failedTransactions` counts the changes that the server has refused. `areAllContested` tells that all changes wait for
   * the user's decision about a conflict.
   */
  countTransactions(): Promise<{
    failedTransactions: number;
    totalTransactions: number;
    areAllContested: boolean;
  }>;
  /**
   * Whether a new change has to wait for those in the log. Only changes that can't be sent don't delay it, if it names
   * none of their records.
   */
  isInWayOf(subject: unknown): Promise<boolean>;
  /**
   * The change to be sent next, with its stored record. `left` has the ids of changes to skip. Changes that depend on a
   * skipped change or on a failed new record wait too: see `arrange`.
   */
  next(left?: ReadonlySet<string>): Promise<NextChange | undefined>;
  /** Notes that the server may have a change from now on, except for some fields, although no answer comes. */
  noteAttempt(row: LogRow, refused?: string[]): Promise<void>;
  read(txId: string): Promise<LogEntry | undefined>;
  /** All changes, oldest first. */
  list(): Promise<LogRow[]>;
  /** A page for the user, with what the changes are about: failed ones first, then the newest. */
  readTransactions(page: { offset?: number; limit: number }): Promise<LogEntry[]>;
  /**
   * Returns the records whose own values, or the value of one field, wait to be sent, with the names of the changed fields.
   * Whether the user has marked a record is no value of it.
   */
  findUnsent(ids: string[], field?: string): Promise<Map<string, Set<string>>>;
  /** Call it before the server is asked for a list or record. */
  watchOwn(): OwnChanges;
  /** Whether changes of parts wait to be sent: the line items of a quote or deal. */
  hasUnsentParts(record: RecordReference): Promise<boolean>;
  /** Whether the server has refused a change of the record, so that it waits for the user. */
  hasFailed(id: string): Promise<boolean>;
  /** Names of the waiting values of the row's record that somebody else has changed, too. */
  findConflicts(row: LogRow, server: Attributes): Promise<string[]>;
  /** The waiting changes of a record's file fields. */
  findFiles(record: RecordReference): Promise<FieldChanges>;
  /**
   * Removes a row, or notes why it stays. Pass it as it was before `noteAttempt`. If a colleague has deleted the record,
   * removes it with its changes and returns it.
   */
  resolve(row: LogRow, outcome: PushOutcome): Promise<StoredRecord | undefined>;
  /** Whether a change waits for the user's decision about a conflict. */
  isContested(txId: string): boolean;
  /**
   * Lets such changes be sent again: those of one record, or all. For one record, also sends its resting uploads at once.
   * Returns whether there are any.
   */
  reconsider(id?: string): boolean;
  /** Whether uploads that got no answer wait for their next attempt. */
  readonly hasRests: boolean;
  /** Lets all of them be sent at once. */
  endRests(): void;
  /** Sends the failed changes of a record and its parts again. */
  tryAgain(record: { module: string; id?: string }): Promise<void>;
  /** False if undoing the change would leave a required file field empty. */
  isTxRollbackAvailable(row: LogRow): boolean;
  /** Undoes a change. Fields that a later row has changed keep their values. */
  rollbackTransaction(txId: string): Promise<void>;
  /** Removes a change from the log without undoing it. */
  deleteTransaction(txId: string): Promise<void>;
}

/** A change with the stored records that it names. */
export type LogEntry = LogRow & {
  bean?: StoredRecord;
  related?: StoredRecord;
  /** The earlier change that this one depends on, and that can't be sent. */
  needed?: LogEntry;
};

/** Records that the pull has to read again or to remove. */
export interface PullMarks {
  /** Skips records that aren't stored, unless they are to be added. Also stores the progress of the pull. */
  add(module: string, marks: NewMark[], progress: unknown): Promise<void>;
  read(module: string, limit: number): Promise<PullMark[]>;
  /** Keeps marks that were set again after they were read, since the record that was read may be outdated. */
  remove(marks: PullMark[], progress: unknown): Promise<void>;
}

/**
 * How far the device has exchanged records with the server. Stored with the records: a phone that was restored from a
 * backup can have older records than settings.
 */
export interface ExchangeProgress {
  /** Undefined at the beginning. */
  read(part: ProgressPart): Promise<unknown>;
  /** A failure isn't told to the user, because the exchange then only repeats something. */
  store(part: ProgressPart, value: unknown): Promise<void>;
}

/** Files that wait on the device to be sent. */
export interface RecordFiles {
  /** The files of a record by field, with their content if requested. */
  read(file: FileQuery): Promise<Record<string, unknown>>;
  /**
   * Stores a file for a record's field, and logs the change. The id "temp" stands for a record that isn't created yet.
   */
  save(path: FilePlace, file: NewFile): Promise<Record<string, unknown>>;
  /**
   * Logs the file of a new record before the record is created. If the app is closed before `release`, its next run
   * uploads the file. Until then, the change neither counts as waiting nor is sent. A quiet failure isn't told to the user.
   */
  hold(path: FilePlace, file: NewFile, options?: { isQuiet: boolean }): Promise<void>;
  /**
   * The file was uploaded or refused, or a form has it again after the session ended. Does nothing if it isn't held, or
   * if it has been saved here since.
   */
  release(path: FilePlace): Promise<void>;
  /** Clears a record's file field, and logs the change. */
  delete(path: FilePlace): Promise<Record<string, unknown>>;
  /**
   * The stored file with its details; undefined when it is gone. Fails with `FileUnreadableError` if it exists but can't be
   * read.
   */
  find(fileName: string): Promise<WaitingFile | undefined>;
}

export interface FilePlace {
  module: string;
  id: string;
  field: string;
}

export interface FileQuery {
  module: string;
  id: string;
  field?: string;
  isContentRequired?: boolean;
}

/** The details of a file that a form has. */
export interface FileInformation {
  name?: string;
  type?: string;
  /** In bytes. Stored with every file. */
  size?: number;
  [detail: string]: unknown;
}

export interface NewFile extends FileInformation {
  binary: BlobPart;
}

export interface WaitingFile {
  extraData: FileInformation;
  fsEntry: FileWithContent;
}

/** Measures the stored records, and makes room. */
export interface StorageSpace {
  /** True after a write has failed for lack of space, until one succeeds. */
  readonly isOutOfSpace: boolean;
  getStats(modules?: string[]): Promise<StorageStats>;
  /** Reduces modules to their limit. Removes the records first that the user hasn't viewed for the longest time. */
  compact(options: {
    modules: { moduleName: string; recordsCount: number }[];
    expirationDate: string;
  }): Promise<void>;
  /** Lets the database update its statistics, which makes queries faster. A failure does no harm. */
  analyze(): Promise<void>;
}

export interface StorageStats extends StorageInformation {
  /** Number of stored records by module. */
  count: Record<string, number>;
}
