import type { Metadata } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import type { FileWithContent } from '../../plugins/local-file-store';
import type { StorageInformation } from '../../plugins/native-calls';
import type { ListParameters } from '../sql/list-statements';
import type { FieldChanges, LogRow } from '../sql/log-row';
import type { MarkAction, PullMark } from '../sql/mark-statements';
import type { PushOutcome } from './push-outcome';

/*
 * The records on the device: what the layers above can ask of them. Every call is one task of a queue, so nothing
 * comes between what it reads and what it writes, and what it writes is one transaction. Lists are always lists.
 * Failures are instances of `OfflineError`; listeners of "offline:failure" have heard of them.
 */
export interface OfflineStorage {
  readonly setup: StorageSetup;
  readonly records: StoredRecords;
  readonly changes: LocalChanges;
  readonly copies: ServerCopies;
  readonly log: ChangeLog;
  readonly marks: PullMarks;
  readonly files: RecordFiles;
  readonly space: StorageSpace;
  /** Ends the use of this storage. Calls that come later, and those that wait, fail with `OfflineDisabledError`. */
  close(): void;
}

/** A record as it is stored: its fields, and the device's own columns, which begin with an underscore. */
export interface StoredRecord extends Attributes {
  id: string;
  _module: string;
  date_modified?: string;
  /** When the record was last changed, here or on the server: lists are ordered by it. */
  _client_date_modified?: string;
  /** 1 while a deletion waits to be sent. Only raw rows have such records. */
  _deleted?: number;
  _last_fetched?: string;
}

/** A link of one record. */
export interface LinkPath {
  module: string;
  id: string;
  link: string;
}

export interface RecordListParameters extends ListParameters {
  /** Collection fields that each record is to have, such as the invitees of a call. */
  collectionFields?: string[];
}

/** The tables, and what they were made for. */
export interface StorageSetup {
  /** Takes the metadata up, and tells whether the tables fit it: "missing" when none were made for this user. */
  check(metadata: Metadata): Promise<'ready' | 'outdated' | 'missing'>;
  /**
   * Makes the tables fit the metadata in one transaction, and makes them anew for another user or server. It fails
   * while changes for the one before wait. `serverTime` is kept for the pull, which starts there.
   */
  migrate(metadata: Metadata, options: { serverTime: string }): Promise<{ storageRebuilt: boolean }>;
  /** How many changes wait to be sent, whoever has made them. There may be no tables yet. */
  countChanges(): Promise<number>;
  /** Whether changes wait that another user has made, or that are for another server. */
  hasForeignChanges(): Promise<boolean>;
  /** The server's time when the tables were made: the first pull begins there. */
  initializedTime(): Promise<string | undefined>;
  /** Deletes everything, or nothing while changes wait, unless they are to go too. Tells whether it is gone. */
  drop(options?: { withChanges?: boolean }): Promise<boolean>;
}

/** Reads for the screens. Records that were deleted on the device are left out, except from `rows`. */
export interface StoredRecords {
  /** Whether the records of a module are kept on the device; with a link, those at its other end as well. */
  isKept(module: string, link?: string): boolean;
  /** The links of a collection field. */
  getCollectionLinks(module: string, field: string): string[];
  /** The fields in which a search looks. */
  getSearchFields(module: string): string[];
  /** What the server has to send for a complete copy of a record. */
  getStoredFields(module: string): { fields: string[]; collectionFields: string[] };
  read(module: string, id: string): Promise<StoredRecord | undefined>;
  readRelated(path: LinkPath, relatedId: string): Promise<StoredRecord | undefined>;
  list(module: string, parameters: RecordListParameters): Promise<StoredRecord[]>;
  listRelated(path: LinkPath, parameters: ListParameters): Promise<StoredRecord[]>;
  /** The records of a collection field, each with the name of its link as `_link`. Offsets are by link. */
  listCollection(
    module: string,
    id: string,
    field: string,
    page?: { offset?: Record<string, number>; max_num?: number },
  ): Promise<StoredRecord[]>;
  /** One list for each module, joined. Over several modules every list begins at its start. */
  search(modules: string[], parameters: ListParameters): Promise<StoredRecord[]>;
  /** Rows as they are stored, deleted ones included, without collection fields. */
  rows(module: string, ids: string[]): Promise<StoredRecord[]>;
  /** Whether the filter can be answered here, and the fields that it and the order need. */
  checkFilter(module: string, parameters: ListParameters): { isSupported: boolean; fields: string[] };
  /** The records last viewed, newest first, with that time as `_last_viewed_date`. */
  recents(modules: string[], limit: number): Promise<StoredRecord[]>;
  /** When records were last viewed, by id. */
  viewDates(ids: string[]): Promise<Map<string, string>>;
  /** Notes that records were viewed, now or at the given time. Write it after the record is on show. */
  noteViews(views: { module: string; id: string; time?: string }[]): Promise<void>;
}

export interface LinkedRecords {
  record?: StoredRecord;
  related_record?: StoredRecord;
}

/**
 * Changes that the user makes here. Each is stored together with its rows in the log, one for the record and one for
 * every link that its values add or remove (`{ contacts: { add, delete, create } }`).
 */
export interface LocalChanges {
  /** Keeps an id that the values have: a request whose answer was lost is repeated with the same one. */
  create(module: string, values: Attributes): Promise<StoredRecord>;
  update(module: string, values: Attributes & { id: string }): Promise<StoredRecord>;
  delete(module: string, id: string): Promise<{ id: string }>;
  favorite(module: string, id: string, flag: boolean): Promise<StoredRecord>;
  follow(module: string, id: string, flag: boolean): Promise<StoredRecord>;
  createRelated(path: LinkPath, values: Attributes): Promise<LinkedRecords>;
  updateRelated(path: LinkPath, values: Attributes & { id: string }): Promise<LinkedRecords>;
  /** Does nothing when the records are linked already. The values are what the pair itself has, such as a role. */
  link(path: LinkPath, relatedId: string, values?: Attributes): Promise<LinkedRecords>;
  unlink(path: LinkPath, relatedId: string): Promise<LinkedRecords>;
}

/** Records as the server has them. What a row of the log names stays as it is. */
export interface ServerCopies {
  /** How many changes the server has taken. */
  readonly changeCount: number;
  /** Stores records of an answer. Tells whether anything is different now. */
  save(answer: ServerAnswer): Promise<boolean>;
  /** Removes records that the server no longer has or shows. Answers the ids of those that went. */
  remove(module: string, ids: string[]): Promise<string[]>;
  /** The server has linked two records. Others that they were linked to may stay so. */
  link(path: LinkPath, relatedId: string): Promise<void>;
  unlink(path: LinkPath, relatedId: string): Promise<void>;
  /** Removes the appointments of the series that one belongs to. The first one can stay, as when the others are made anew. */
  removeSeries(module: string, id: string, options?: { keepsFirst?: boolean }): Promise<void>;
}

export interface ServerAnswer {
  /** The module of records that don't name their own as `_module`. */
  module: string;
  records: Attributes[];
  /** The link that the records came through. */
  owner?: LinkPath;
  /** The answer has every record behind that link: others are unlinked. */
  isComplete?: boolean;
  /** Collection fields to store when there are several records. Those of a single one are always stored. */
  collectionFields?: string[];
  /** The collection fields hold a later page: what they lack stays linked. */
  isLaterPage?: boolean;
  /** The server has answered a change of the user with them. */
  isChange?: boolean;
  /** The `changeCount` when the server was asked: the answer may not know of later changes. */
  askedAt?: number;
}

/** Changes that wait to be sent, in the order in which they were made. */
export interface ChangeLog {
  /** `failedTransactions` are those that the server has refused. */
  count(): Promise<{ failedTransactions: number; totalTransactions: number }>;
  /**
   * The oldest change that can be sent, with its record as stored. Those to leave for later are named by their ids. What
   * needs one of them, or a refused new record, waits: see `SendOrder`.
   */
  next(left?: ReadonlySet<string>): Promise<{ row: LogRow; record?: StoredRecord } | undefined>;
  read(txId: string): Promise<LogEntry | undefined>;
  /** Refused changes first, then the newest. */
  list(page: { offset?: number; limit: number }): Promise<LogEntry[]>;
  /** Those of the records whose own values wait to be sent. */
  findUnsent(ids: string[]): Promise<Set<string>>;
  /**
   * Who is to be linked to a new record by changes that wait behind it, as the request for the record can bring them along:
   * `{ contacts: { add: [{ id: 'c1' }] } }`.
   */
  describeLinks(id: string): Promise<Attributes>;
  /** Ends a row, or notes why it stays. Gives the record that had to go with its changes: somebody else has deleted it. */
  resolve(row: LogRow, outcome: PushOutcome): Promise<StoredRecord | undefined>;
  /** Whether taking the change back would leave a required file empty. */
  canUndo(row: LogRow): boolean;
  /** Takes a change back. Fields that a later row has changed keep their values. */
  undo(txId: string): Promise<void>;
  /** Forgets a change without taking it back. */
  discard(txId: string): Promise<void>;
  /** Writes other values into a waiting change: what is left of it after a file was uploaded, for example. */
  rewrite(txId: string, fields: FieldChanges): Promise<void>;
}

/** A change with the records that it names, when they are stored. */
export type LogEntry = LogRow & {
  bean?: StoredRecord;
  related?: StoredRecord;
  /** The change that has to be sent first, and can't be. */
  needed?: LogEntry;
};

/** Records that the pull is to read again, or to remove. */
export interface PullMarks {
  /** Marks those of the records that are stored. */
  add(module: string, marks: { id: string; action: MarkAction }[]): Promise<void>;
  read(module: string, limit: number): Promise<PullMark[]>;
  /** Leaves marks that were set again after they were read: what was read since may be older than the reason. */
  remove(marks: PullMark[]): Promise<void>;
}

/** Files that wait on the device to be sent. */
export interface RecordFiles {
  /** The files of a record by field, with their content when asked for. */
  read(file: FileQuery): Promise<Record<string, unknown>>;
  /** Keeps a file for a record's field, and logs the change. The id "temp" stands for a record to come. */
  save(path: FilePlace, file: NewFile): Promise<Record<string, unknown>>;
  /** Empties a record's field, and logs the change. */
  delete(path: FilePlace): Promise<Record<string, unknown>>;
  /** Forgets a file that the server has now. */
  forget(fileName: string): Promise<void>;
  /** The stored file with what is known of it; nothing when it is gone. */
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

/** What a form knows of a file. */
export interface FileInformation {
  name?: string;
  type?: string;
  [detail: string]: unknown;
}

export interface NewFile extends FileInformation {
  binary: Blob;
}

export interface WaitingFile {
  extraData: FileInformation;
  fsEntry: FileWithContent;
}

/** How much is stored, and making room. */
export interface StorageSpace {
  /** A write has failed for want of space, and none has succeeded since. */
  readonly isOutOfSpace: boolean;
  getStats(modules?: string[]): Promise<StorageStats>;
  /** Brings modules back below their limit. The records that nobody has viewed for long go first. */
  compact(options: {
    modules: { moduleName: string; recordsCount: number }[];
    expirationDate: string;
  }): Promise<void>;
  /** Has the database look at its records again, to find them faster. Nothing is lost when it can't. */
  analyze(): Promise<void>;
}

export interface StorageStats extends StorageInformation {
  /** Stored records by module. */
  count: Record<string, number>;
}
