import { isEqual, mapValues, omit, pickBy, some } from 'lodash-es';
import type { FileVersion } from '../../framework/records/documents/file-version';
import type { Attributes } from '../../framework/records/model';
import type { SqlRow } from '../../plugins/platform-calls';

/** The stored codes for the kinds of changes. */
export const SyncActions = {
  CREATE: 1,
  UPDATE: 2,
  DELETE: 3,
  LINK: 4,
  UNLINK: 5,
  FAVORITE: 6,
  FOLLOW: 7,
} as const;

export type SyncAction = (typeof SyncActions)[keyof typeof SyncActions];

/** A change that waits to be sent: one row of the table `_tx_log`. The rows are in the order in which the user has made them. */
export type LogRow = RecordRow | LinkRow;

interface AnyRow {
  _tx_uid: string;
  /** When the change was made, by the device's clock. It is only shown; the order of the rows decides. */
  _tx_ts: string;
  /** The changed record. For a change made through a link, the record at its other end. */
  _tx_bean_id: string;
  _tx_bean_module: string;
  /** The record whose link was used. */
  _tx_related_id: string | null;
  _tx_related_module: string | null;
  _tx_link: string | null;
  /** The status of the server's last answer, if it didn't accept the change. */
  _tx_error: string | null;
  _tx_error_count: number;
  /** The server's error message. */
  _tx_error_message: string | null;
  /** The server's error code, such as "missing_parameter". */
  _tx_error_code: string | null;
  /**
   * The values that were sent without getting an answer, so the server may have them. There are several versions if the change
   * was corrected between its attempts. Null if no attempt is without an answer.
   */
  _tx_sent: Attributes[] | null;
}

/** A change of a record's values, possibly made through a link. */
export interface RecordRow extends AnyRow {
  _tx_action: Exclude<SyncAction, LinkRow['_tx_action']>;
  /** Null for a deletion, except that of a whole series. */
  _tx_updated_fields: FieldChanges | null;
}

/** A link that was added or removed. */
export interface LinkRow extends AnyRow {
  _tx_action: typeof SyncActions.LINK | typeof SyncActions.UNLINK;
  _tx_related_id: string;
  _tx_related_module: string;
  _tx_link: string;
  _tx_updated_fields: LinkChange;
}

/**
 * The changed fields by name, with the values before and after. A file that waits on the device has a second entry
 * under `__fsEntry` plus the field's name. Its value is the name of the stored file.
 */
export type FieldChanges = Record<string, FieldChange>;

export interface FieldChange {
  before: unknown;
  after: unknown;
  /** The device didn't know the former value. Before the change is sent, it is compared with what the server has. */
  isUnknown?: boolean;
  /** The server doesn't tell the former value either: the user may not see it. */
  isUnread?: boolean;
  /**
   * The server calculates this value, and never gets it. The device has worked it out for now, or doesn't know it any
   * more.
   */
  isLeftToServer?: boolean;
  /** The new record has this value by default. */
  isDefault?: boolean;
  /** The server also sets this value in other records, such as the open line items of a deal. */
  passedOn?: PassedValues[];
  /** The record that had the chosen partner before. It loses the partner if that can have only one. */
  takenFrom?: string;
  /** For a file field: the server's former file, and the user's. */
  files?: { before: FileVersion; after: FileVersion };
  /** Files that the user had chosen before this change. The server may have got one although its answer was lost. */
  formerFiles?: FileVersion[];
  /** The same for a list of files, by id. */
  formerIds?: string[];
}

/** What a change of one record does to another one: its columns before and after. */
export interface PassedValues {
  module: string;
  id: string;
  before: SqlRow;
  after: SqlRow;
}

/** For changes whose last attempt, if there was one, has no error. */
export const NO_ERROR = {
  _tx_error: null,
  _tx_error_count: 0,
  _tx_error_message: null,
  _tx_error_code: null,
};

/** For changes that weren't made through a link. */
export const NO_LINK = { _tx_related_id: null, _tx_related_module: null, _tx_link: null };

export interface LinkChange {
  /** For a new link, the partner that the record showed before. */
  before: RecordReference | null;
  /** The device didn't know whether the record showed one. */
  isUnknown?: boolean;
  after: RecordReference | null;
  /**
   * Which partner the other record was before. If this is missing, it was none before a new link, and the main one before a
   * removed link.
   */
  partnerWas?: 'main' | 'other' | 'none';
  /** The link is to be changed in all events of the record's series, of which the device only knew the first one. */
  isForSeries?: boolean;
  /** The record that had the new partner before, as in `FieldChange`. */
  takenFrom?: string;
}

export interface RecordReference {
  module: string;
  id: string;
  /** The device may not have the record itself. */
  name?: string;
}

/** Noted for a change that gets no answer while the server answers others. */
export const UNANSWERED = '504';

/** Noted for a change whose file can't be read. No server answers with this. */
export const UNREADABLE = '-1';

/** Noted for a change whose file got no answer when it was uploaded. */
export const RESTING = '-2';

/** Noted for a change of a record that somebody else has changed, too. */
export const CONFLICT = '409';

/** Noted for values that the server can't store any more: an administrator has removed or changed their field or module. */
export const NO_PLACE = '410';

/** Changes with these errors are sent again automatically. With any other error, the user decides. */
export const PASSING_ERRORS = [CONFLICT, '412', UNANSWERED, UNREADABLE, RESTING];

/** The change stays in the list of failed changes until the user deals with it: the server has refused it, or has failed. */
export function isFailed({ _tx_error, _tx_error_count }: LogRow): boolean {
  return _tx_error_count > 0 && !PASSING_ERRORS.includes(String(_tx_error));
}

/** The server has failed, and may accept the same change later. */
export function isServerFault(row: LogRow): boolean {
  return isFailed(row) && Number(row._tx_error) >= 500;
}

/** Whether a change only says what the record is to this user, and nothing about the record itself. */
export function isMark({ _tx_action: action }: Pick<LogRow, '_tx_action'>): boolean {
  return action === SyncActions.FAVORITE || action === SyncActions.FOLLOW;
}

export function isLinkRow(row: LogRow): row is LinkRow {
  return row._tx_action === SyncActions.LINK || row._tx_action === SyncActions.UNLINK;
}

/**
 * A change for all events of a series names the type of its rule, even if that stays the same. A new appointment always has
 * one, which is empty if it doesn't repeat.
 */
const SERIES_MARK = 'repeat_type';

/** Marks a change as one for all events of a series. */
export function markSeries(type: unknown = null): FieldChanges {
  return { [SERIES_MARK]: { before: type, after: type } };
}

/** Whether a field only marks the change. */
export function isSeriesMark({ _tx_updated_fields: changes }: RecordRow, name: string): boolean {
  return name === SERIES_MARK && isEqual(changes?.[name]?.before, changes?.[name]?.after);
}

/** Whether a change is for all events of a series. A changed rule always is. */
export function isForSeries(row: LogRow): boolean {
  if (isLinkRow(row)) return false;
  const changes = row._tx_updated_fields ?? {};
  if (row._tx_action === SyncActions.CREATE) return Boolean(changes[SERIES_MARK]?.after);
  return Object.keys(changes).some((name) => name.startsWith('repeat_'));
}

/** What is left of a change with only some of its fields. It stays one for all events of a series. */
export function keepFields(row: RecordRow, names: string[]): FieldChanges {
  const own = names.filter((name) => !isSeriesMark(row, name));
  const kept = own.length && isForSeries(row) ? [...own, SERIES_MARK] : own;
  return pickBy(row._tx_updated_fields ?? {}, (_change, name) => kept.includes(name));
}

/** What was sent of a change, including its present values except for some fields. */
export function noteVersion(row: LogRow, refused: string[] = []): Attributes[] {
  const version = isLinkRow(row) ? {} : mapValues(omit(row._tx_updated_fields, refused), 'after');
  const former = row._tx_sent ?? [];
  return former.some((other) => isEqual(other, version)) ? former : [...former, version];
}

/** Whether the device has to ask for former values of the change before it can send it. */
export function lacksFormerValues(row: LogRow): boolean {
  return !isLinkRow(row) && some(row._tx_updated_fields, 'isUnknown');
}

/** The server's version of the record has been compared. What it lacks, the user may not see. */
export function noteCompared(changes: FieldChanges): FieldChanges {
  return mapValues(changes, ({ isUnknown, ...change }) => ({
    ...change,
    ...(isUnknown && { isUnread: true }),
  }));
}

/** Lets a refused change be sent again. The user may have other rights by now, so what they couldn't see is compared again. */
export function renew(row: LogRow): LogRow {
  if (isLinkRow(row)) return { ...row, ...NO_ERROR };
  const changes = mapValues(row._tx_updated_fields ?? {}, ({ isUnread, ...change }) => ({
    ...change,
    ...(isUnread && { isUnknown: true }),
  }));
  return { ...row, ...NO_ERROR, _tx_updated_fields: row._tx_updated_fields && changes };
}

/**
 * The ids of the records that a change affects, or that show it. May include texts that aren't ids; they do no harm.
 */
export function listIds(row: LogRow): string[] {
  const changes = isLinkRow(row) ? [] : Object.values(row._tx_updated_fields ?? {});
  const values = changes.flatMap(({ before, after }) => [before, after]);
  return [row._tx_bean_id, row._tx_related_id, ...values].filter((value) => typeof value === 'string');
}
