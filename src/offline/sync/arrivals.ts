import { isEqual, omit } from 'lodash-es';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { existsByItself } from '../../framework/records/parts';
import { isSameFieldValue } from '../../framework/records/record-versions';
import { recordsOf } from '../../framework/utils/members';
import { buildCopiesQuery } from '../requests/copies-query';
import { isConnectivityError } from '../requests/failures';
import type { ServerCalls } from '../requests/server-calls';
import { isLinkRow, type LogRow, type RecordRow, SyncActions } from '../sql/log-row';
import { listSentFields } from '../storage/log/waiting-changes';
import type { OfflineStorage } from '../storage/offline-storage';
import type { NewerRecord, PushOutcome } from '../storage/push-outcome';
import type { UploadFiles } from './upload-files';

const { CREATE, DELETE, LINK } = SyncActions;

/** Finds out whether the server has a change that was sent without getting an answer. */
export class Arrivals {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;
  readonly #files: UploadFiles;

  constructor(storage: OfflineStorage, server: ServerCalls, files: UploadFiles) {
    this.#storage = storage;
    this.#server = server;
    this.#files = files;
  }

  /**
   * Looks for a new record before it is sent again: if somebody has deleted it since, it would come back. Returns undefined if
   * the server doesn't have it, or doesn't tell.
   */
  async findCreated({
    _tx_bean_module: module,
    _tx_bean_id: id,
  }: RecordRow): Promise<PushOutcome | undefined> {
    const { records } = this.#storage;
    if (!records.isKept(module) || !existsByItself(module)) return undefined;
    const query = buildCopiesQuery(records, module, [id]);
    try {
      const answer = await this.#server.askRecords({ module }, query, { needsWholeCollections: true });
      const [record] = recordsOf(answer);
      if (!record) return undefined;
      // The server has sent the version that it names.
      return record.deleted
        ? { kind: 'deleted' }
        : { kind: 'conflict', record: omit(record, 'deleted') as NewerRecord };
    } catch (error) {
      if (!(error instanceof HttpError) || isConnectivityError(error)) throw error;
      return undefined;
    }
  }

  /**
   * Returns what became of the change if the server has it, and otherwise the server's version of the record. Fails if the
   * server can't be asked.
   */
  async look(row: LogRow): Promise<{ outcome?: PushOutcome; record?: Attributes }> {
    const accepted = { outcome: { kind: 'accepted' } } as const;
    const record = await this.#read(row);
    if (isLinkRow(row)) return Boolean(record) === (row._tx_action === LINK) ? accepted : {};
    if (row._tx_action === DELETE) return record ? { record } : accepted;
    if (!record) return {};
    if (row._tx_action === CREATE) return { outcome: { kind: 'conflict', record } };
    return (await this.#hasValues(row, record)) ? { outcome: { kind: 'accepted', record } } : { record };
  }

  /** The changed record. For a link, only if it is linked. */
  async #read(row: LogRow): Promise<NewerRecord | undefined> {
    const { _tx_bean_id: id, _tx_bean_module: module, _tx_related_id: ownerId, _tx_link: link } = row;
    const isThrough = ownerId && link && (isLinkRow(row) || !existsByItself(module));
    const owner = isThrough ? { module: row._tx_related_module ?? '', id: ownerId, link } : undefined;
    try {
      return await this.#server.askRecords<NewerRecord>({ module, id, owner }, {}, {});
    } catch (error) {
      if (error instanceof HttpError && error.isGone) return undefined;
      throw error;
    }
  }

  async #hasValues(row: RecordRow, record: Attributes): Promise<boolean> {
    const changes = row._tx_updated_fields ?? {};
    const names = listSentFields(changes).filter(
      (name) => !changes[name]?.isLeftToServer && !isEqual(changes[name]?.before, changes[name]?.after),
    );
    const hasValue = (name: string) => {
      const type = app.metadata.getField({ module: row._tx_bean_module, name })?.type;
      // A file's name doesn't tell whose file it is.
      if (changes[name]?.files) return false;
      return row._tx_sent?.some((version) => isSameFieldValue(type, version[name], record[name]));
    };
    return names.some(hasValue) || this.#files.haveArrived(row, names);
  }
}
