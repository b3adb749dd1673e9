import { isString } from 'lodash-es';
import { membersOf } from '../../../framework/utils/members';
import { type End, getShownColumns, type Link } from '../../sql/links';
import {
  type FieldChanges,
  isFailed,
  isLinkRow,
  type LinkRow,
  type LogRow,
  type RecordReference,
  type RecordRow,
  SyncActions,
} from '../../sql/log-row';
import type { OfflineModel } from '../../sql/offline-model';
import { readList } from '../records/attachments';
import type { StorageSession } from '../storage-session';
import { listPassedOn, readPassedOn } from './passed-on';

const FILE_ENTRY = '__fsEntry';

/** Rows of the log, and the values that these rows protect from being overwritten. */
export class WaitingChanges {
  readonly rows: LogRow[];
  readonly #model: OfflineModel;

  constructor(model: OfflineModel, rows: LogRow[]) {
    this.#model = model;
    this.rows = rows;
  }

  /** The whole log, oldest first. */
  static async all(session: StorageSession): Promise<WaitingChanges> {
    return new WaitingChanges(session.model, await session.log.read());
  }

  /** The rows that name or change any of the given records. */
  static async of(session: StorageSession, ids: string[]): Promise<WaitingChanges> {
    const wanted = new Set(ids);
    const rows = await session.log.read();
    const isWanted = (row: LogRow) => listRecords(row).some(({ id }) => wanted.has(id));
    return new WaitingChanges(session.model, rows.filter(isWanted));
  }

  /** A copy without the given rows. */
  without(rows: LogRow[]): WaitingChanges {
    const ids = rows.map(({ _tx_uid }) => _tx_uid);
    return new WaitingChanges(
      this.#model,
      this.rows.filter(({ _tx_uid }) => !ids.includes(_tx_uid)),
    );
  }

  /** A copy in which a row is replaced by its new version. */
  with(row: LogRow): WaitingChanges {
    const rows = this.rows.map((other) => (other._tx_uid === row._tx_uid ? row : other));
    return new WaitingChanges(this.#model, rows);
  }

  /** The rows that were made after the given one. */
  after(row: LogRow): WaitingChanges {
    const index = this.rows.findIndex(({ _tx_uid }) => _tx_uid === row._tx_uid);
    return new WaitingChanges(this.#model, this.rows.slice(index + 1));
  }

  /** The rows that were made before the given one. */
  before(row: LogRow): WaitingChanges {
    const index = this.rows.findIndex(({ _tx_uid }) => _tx_uid === row._tx_uid);
    return new WaitingChanges(this.#model, this.rows.slice(0, index));
  }

  names(id: string): boolean {
    return this.rows.some((row) => isAbout(row, id));
  }

  /** The row that creates the record, if it has failed. */
  findFailedCreate(id: string): RecordRow | undefined {
    return this.rows
      .filter((row) => !isLinkRow(row))
      .find((row) => row._tx_action === SyncActions.CREATE && row._tx_bean_id === id && isFailed(row));
  }

  /** Whether the server has refused a change of the record, so that it waits for the user. */
  hasFailed(id: string): boolean {
    return this.rows.some((row) => isFailed(row) && affects(row, id));
  }

  /** The columns of a record whose values aren't sent yet, also if only the change of another record has set them. */
  columnsOf(id: string): Set<string> {
    return new Set(
      this.rows.flatMap((row) => [
        ...this.#listColumns(row, id),
        ...Object.keys(readPassedOn(row, id, 'after')),
      ]),
    );
  }

  /** Whether the user has changed the record itself. */
  hasChanged(id: string): boolean {
    return this.rows.some((row) => this.#listColumns(row, id).length > 0);
  }

  /** Whether a change of the link between these two records waits to be sent. */
  holdsPair(link: Link, id: string, relatedId: string): boolean {
    const isOfPair = (row: LogRow) => {
      const other = row._tx_related_id && this.#findLink(row);
      if (!other || other.relationship !== link.relationship) return false;
      const ids = [row._tx_bean_id, row._tx_related_id];
      return ids.includes(id) && ids.includes(relatedId);
    };
    const ends: [End, string, string][] = [
      ['own', id, relatedId],
      ['related', relatedId, id],
    ];
    return this.rows.some(isOfPair) || ends.some((end) => this.#holdsPartner(link, ...end));
  }

  /**
   * A record with a single partner keeps the one that the user has chosen. Others keep the partners that were added or
   * removed.
   */
  #holdsPartner(link: Link, end: End, holder: string, partner: string): boolean {
    const [column] = getShownColumns(link, end);
    if (!column) return false;
    const hasOne = link.type === 'column' || link.isSingle[end];
    return hasOne ? this.columnsOf(holder).has(column) : this.#changesTo(holder, column, partner);
  }

  /** Whether a form has changed the record's partner from or to this one. */
  #changesTo(id: string, column: string, partner: string): boolean {
    return this.rows.some((row) => {
      if (row._tx_bean_id !== id || isLinkRow(row)) return false;
      const change = row._tx_updated_fields?.[column];
      return change?.before === partner || change?.after === partner;
    });
  }

  #listColumns(row: LogRow, id: string): string[] {
    if (!isAbout(row, id)) return [];
    const ofLink = this.#listLinkColumns(row, id);
    if (row._tx_bean_id !== id || isLinkRow(row)) return ofLink;
    if (row._tx_action === SyncActions.DELETE) return ['_deleted'];
    return [...ofLink, ...listFields(row._tx_updated_fields)];
  }

  /** The columns in which a record shows the other record of a row. */
  #listLinkColumns(row: LogRow, id: string): string[] {
    const link = row._tx_related_id && this.#findLink(row);
    if (!link) return [];
    return getShownColumns(link, row._tx_related_id === id ? 'own' : 'related');
  }

  #findLink({ _tx_related_module, _tx_link }: LogRow): Link | undefined {
    return this.#model.link(_tx_related_module ?? '', _tx_link ?? '');
  }
}

export function isAbout(row: LogRow, id: string): boolean {
  return row._tx_bean_id === id || row._tx_related_id === id;
}

/** The records that a row names or changes. */
export function listRecords(row: LogRow): RecordReference[] {
  const { _tx_related_module: module, _tx_related_id: id } = row;
  const related = module && id ? [{ module, id }] : [];
  return [{ module: row._tx_bean_module, id: row._tx_bean_id }, ...related, ...listPassedOn(row)];
}

export function affects(row: LogRow, id: string): boolean {
  return listRecords(row).some((record) => record.id === id);
}

/** The names of the changed fields, without the entries for their files. */
export function listFields(changes: FieldChanges | null): string[] {
  return Object.keys(changes ?? {}).filter((name) => !name.startsWith(FILE_ENTRY));
}

/** The names of the fields to send. The currency of an amount only says what it is worth, unless it has changed as well. */
export function listSentFields(changes: FieldChanges | null): string[] {
  const { before, after } = changes?.currency_id ?? {};
  return listFields(changes).filter((name) => name !== 'currency_id' || before !== after);
}

/** The links that later changes add to a new record. */
export function listNewLinks(rows: LogRow[], id: string): LinkRow[] {
  const links = rows.filter(isLinkRow).filter((row) => row._tx_related_id === id);
  const latest = new Map(links.map((row) => [`${row._tx_link} ${row._tx_bean_id}`, row]));
  return [...latest.values()].filter((row) => row._tx_action === SyncActions.LINK);
}

/** The names of the stored files that a change uploads to fields. */
export function listFiles({ _tx_updated_fields }: LogRow): string[] {
  const entries = Object.entries(_tx_updated_fields ?? {}).filter(([name]) => name.startsWith(FILE_ENTRY));
  return entries.map(([, change]) => String(membersOf(change).after));
}

/** The same, with the files that the change adds to a list. */
export function listStoredFiles(row: LogRow): string[] {
  const added = Object.values(row._tx_updated_fields ?? {}).flatMap((change) =>
    readList(membersOf(change).after),
  );
  const names = added.map(({ fsEntry }) => membersOf(fsEntry).name).filter(isString);
  return [...listFiles(row), ...names];
}

/** The key under which a change stores the name of a field's file. */
export function fileEntryOf(field: string): string {
  return `${FILE_ENTRY}${field}`;
}
