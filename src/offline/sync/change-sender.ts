import { groupBy, isEmpty, mapValues, omit, pick, union } from 'lodash-es';
import { isDeleted } from '../../app/errors/deleted-links';
import { HttpError } from '../../framework/api/http-error';
import type { RequestMethod, RequestOptions } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { isCalculatedByServer } from '../../framework/metadata/calculated-by-server';
import { isFileType } from '../../framework/metadata/field-types';
import type { Attributes } from '../../framework/records/model';
import { existsByItself, OWNERS } from '../../framework/records/parts';
import { listFieldsNaming } from '../../framework/records/relations/module-links';
import { membersOf } from '../../framework/utils/members';
import type { ServerCalls } from '../requests/server-calls';
import {
  isForSeries,
  isLinkRow,
  type LinkRow,
  type LogRow,
  lacksFormerValues,
  type RecordRow,
  SyncActions,
} from '../sql/log-row';
import { listNewLinks, listSentFields } from '../storage/log/waiting-changes';
import type { NextChange, OfflineStorage, StoredRecord } from '../storage/offline-storage';
import type { NewerRecord, PushOutcome } from '../storage/push-outcome';
import { announceLostLink } from './announcements';
import type { Arrivals } from './arrivals';
import { findClosedFields } from './closed-fields';
import { findSentMail } from './sent-mails';
import type { UploadFiles } from './upload-files';

const { CREATE, UPDATE, DELETE, LINK, UNLINK, FAVORITE, FOLLOW } = SyncActions;

function getMethod({ _tx_action: action }: LogRow): RequestMethod {
  if (action === CREATE || action === LINK) return 'create';
  return action === DELETE || action === UNLINK ? 'delete' : 'update';
}

/** Sends one change of the log to the server, with all requests that this takes. */
export class ChangeSender {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;
  readonly #files: UploadFiles;
  readonly #arrivals: Arrivals;

  constructor(storage: OfflineStorage, server: ServerCalls, files: UploadFiles, arrivals: Arrivals) {
    this.#storage = storage;
    this.#server = server;
    this.#files = files;
    this.#arrivals = arrivals;
  }

  /** Returns what the server has made of the change. Fails with the error of its request. */
  async send({ row, record, mayHaveArrived }: NextChange): Promise<PushOutcome> {
    const { _tx_action: action } = row;
    if (action === FAVORITE || action === FOLLOW) return this.#sendMark(row);
    const mail = await findSentMail(this.#storage, this.#server, row);
    if (mail) return { kind: 'conflict', record: mail };
    if (isLinkRow(row)) return this.#sendLink(row, record);
    const earlier = mayHaveArrived && action === CREATE && (await this.#arrivals.findCreated(row));
    if (earlier) return earlier;
    if (lacksFormerValues(row)) return { kind: 'compared', record: await this.#readWhole(row) };
    const values = getNewValues(row);
    const theirs = record && (await this.#findNewerVersion(row, record, values));
    if (theirs) return { kind: 'conflict', record: theirs };
    return this.#sendValues(row, values, record);
  }

  #readWhole({ _tx_bean_module: module, _tx_bean_id: id }: RecordRow): Promise<NewerRecord> {
    return this.#server.askRecords({ module, id }, {}, forOwnMetadata());
  }

  /** The server replaces a file without comparing versions, so this does it before the upload. */
  async #findNewerVersion(
    row: RecordRow,
    known: StoredRecord,
    values: Attributes,
  ): Promise<NewerRecord | undefined> {
    const { _tx_action: action, _tx_bean_module: module } = row;
    const isFile = (name: string) => isFileType(app.metadata.getField({ module, name })?.type);
    if (action !== UPDATE || !known.date_modified || !Object.keys(values).some(isFile)) return undefined;
    const server = await this.#readWhole(row);
    return Date.parse(server.date_modified) > Date.parse(String(known.date_modified)) ? server : undefined;
  }

  async #sendValues(row: RecordRow, given: Attributes, record?: StoredRecord): Promise<PushOutcome> {
    const { _tx_action: action } = row;
    // The app can sync while files are uploaded.
    const options = forOwnMetadata();
    const { values, record: newer, refused } = await this.#files.send(row, given);
    if (action === UPDATE && isEmpty(values)) return { kind: 'accepted', record: newer, refused };
    const outcome = await this.#sendAllowed(row, values, withKnownDate(options, row, newer ?? record));
    if (!refused || outcome.kind !== 'accepted') return outcome;
    const fields = union(refused.fields, outcome.refused?.fields);
    return { ...outcome, refused: { ...refused, fields } };
  }

  /** If only the linked record was deleted in the meantime, tells the user. */
  async #sendLink(row: LinkRow, record?: StoredRecord): Promise<PushOutcome> {
    try {
      const { isForSeries: isOfAll } = row._tx_updated_fields;
      return await (isOfAll ? this.#sendToSeries(row) : this.#sendThroughLink(row, {}, forOwnMetadata()));
    } catch (error) {
      if (!isGone(error)) throw error;
      const owner = await this.#findLostOwner(row);
      if (owner) return { kind: 'gone', owner };
      if (row._tx_action === LINK && record && (await this.#isLinkedDeleted(row))) announceLostLink(record);
      throw error;
    }
  }

  async #findLostOwner(row: LinkRow): Promise<StoredRecord | undefined> {
    const { _tx_related_module: module, _tx_related_id: id } = row;
    const refusal = await this.#findRefusal(module, id);
    const [owner] = refusal?.isGone ? await this.#storage.records.readRecordsByIds(module, [id]) : [];
    return owner;
  }

  /** Adds a guest to all events of a series, or removes one. */
  async #sendToSeries(row: LinkRow): Promise<PushOutcome> {
    const { _tx_bean_id: guest, _tx_related_id: id, _tx_related_module: module, _tx_link: link } = row;
    const values = { id, [link]: { [row._tx_action === LINK ? 'add' : 'delete']: [{ id: guest }] } };
    const owner = await this.#server.ask((server, callbacks) =>
      server.records('update', module, values, { all_recurrences: true }, callbacks, forOwnMetadata()),
    );
    return { kind: 'accepted', owner: membersOf(owner) };
  }

  #isLinkedDeleted({ _tx_bean_module: module, _tx_bean_id: id }: LinkRow): Promise<boolean> {
    return isDeleted(this.#server.askRecords({ module, id }, { fields: 'id' }, {}));
  }

  /** If the user may no longer edit some of the fields, sends the others. */
  async #sendAllowed(row: RecordRow, values: Attributes, options: RequestOptions): Promise<PushOutcome> {
    try {
      return await this.#sendWithGuests(row, values, options);
    } catch (error) {
      const names = Object.keys(values);
      const isForbidden = error instanceof HttpError && error.isForbidden;
      if (!isForbidden || names.length < 2) throw error;
      const fields = await findClosedFields(this.#server, row, names);
      const allowed = omit(values, fields);
      if (!fields.length || isEmpty(allowed)) throw error;
      await this.#storage.log.noteAttempt(row, fields);
      const outcome = await this.#sendWithGuests(row, allowed, options);
      const refused = { fields, status: error.status, message: error.message };
      return outcome.kind === 'accepted' ? { ...outcome, refused } : outcome;
    }
  }

  /**
   * Sends the first appointment of a series together with its guests. Otherwise the server doesn't invite them to the
   * other appointments. The guests' own rows follow, and tell the user about guests that were deleted.
   */
  async #sendWithGuests(row: RecordRow, values: Attributes, options: RequestOptions): Promise<PushOutcome> {
    const send = (all: Attributes) => {
      if (!row._tx_related_id) return this.#sendRecord(row, all, options);
      return row._tx_action === CREATE
        ? this.#createThroughLink(row, all, options)
        : this.#sendThroughLink(row, all, options);
    };
    const guests =
      row._tx_action === CREATE && isForSeries(row)
        ? listNewLinks(await this.#storage.log.list(), row._tx_bean_id)
        : [];
    try {
      return await send({ ...values, ...toLinkChanges(guests) });
    } catch (error) {
      if (!guests.length || !isGone(error)) throw error;
      // The server refuses all guests if one of them was deleted.
      const areDeleted = await Promise.all(guests.map((guest) => this.#isLinkedDeleted(guest)));
      const present = guests.filter((_guest, index) => !areDeleted[index]);
      return send({ ...values, ...toLinkChanges(present) });
    }
  }

  async #sendRecord(row: RecordRow, values: Attributes, options: RequestOptions): Promise<PushOutcome> {
    const { _tx_bean_id: id, _tx_bean_module: module } = row;
    const isSeries = row._tx_action !== CREATE && isForSeries(row);
    const parameters = { viewed: true, view: 'record', ...(isSeries && { all_recurrences: true }) };
    const answer = await this.#server.ask((server, callbacks) =>
      server.records(getMethod(row), module, { ...values, id }, parameters, callbacks, options),
    );
    // The server has created the others again.
    if (isSeries) await this.#storage.copies.deleteRecurrenceRecords(module, id, { keepsFirst: true });
    return { kind: 'accepted', record: membersOf(answer) };
  }

  /** If the other record is out of reach, the new one is created without it, as forms do. A part would be nothing then. */
  async #createThroughLink(
    row: RecordRow,
    values: Attributes,
    options: RequestOptions,
  ): Promise<PushOutcome> {
    const { _tx_bean_module: module } = row;
    const [ownerModule, id] = [row._tx_related_module ?? '', row._tx_related_id ?? ''];
    try {
      return await this.#sendThroughLink(row, values, options);
    } catch (error) {
      const isPart = !existsByItself(module) || OWNERS[module] === ownerModule;
      const isOpen = !isPart && error instanceof HttpError && error.isOutOfReach;
      const reason = isOpen && (await this.#findRefusal(ownerModule, id));
      if (!reason) throw error;
      const [owner] = reason.isGone ? await this.#storage.records.readRecordsByIds(ownerModule, [id]) : [];
      const lost = reason.isGone ? listFieldsNaming(module, values, id) : [];
      const outcome = await this.#sendRecord(row, omit(values, lost), options);
      if (owner) announceLostLink(owner);
      return outcome;
    }
  }

  /** Why the user can't read a record, if that is so. */
  async #findRefusal(module: string, id: string): Promise<HttpError | undefined> {
    try {
      await this.#server.askRecords({ module, id }, { fields: 'id' }, {});
      return undefined;
    } catch (error) {
      if (error instanceof HttpError && error.isOutOfReach) return error;
      throw error;
    }
  }

  async #sendThroughLink(row: LogRow, values: Attributes, options: RequestOptions): Promise<PushOutcome> {
    const { _tx_bean_id: relatedId, _tx_related_id: id, _tx_related_module: module, _tx_link: link } = row;
    const isNew = row._tx_action === CREATE;
    const path = {
      id: id ?? '',
      link: link ?? '',
      relatedId: isNew ? undefined : relatedId,
      related: isLinkRow(row) ? {} : { ...values, id: relatedId },
    };
    const { record: owner, related_record } = membersOf(
      await this.#server.ask((server, callbacks) =>
        server.relationships(getMethod(row), module ?? '', path, {}, callbacks, options),
      ),
    );
    // If the link has ended, the answer lacks its owner.
    return {
      kind: 'accepted',
      record: membersOf(related_record),
      ...(owner ? { owner: membersOf(owner) } : {}),
    };
  }

  async #sendMark(row: LogRow): Promise<PushOutcome> {
    const { _tx_bean_id: id, _tx_bean_module: module } = row;
    const { my_favorite, following } = getNewValues(row);
    if (row._tx_action === FAVORITE) {
      const answer = await this.#server.ask<Attributes>((server, callbacks) =>
        server.favorite(module, id, Boolean(my_favorite), callbacks),
      );
      // Without the date: it can be that of a newer version, whose values are missing here.
      return { kind: 'accepted', record: pick(answer, 'id', 'my_favorite', 'following') };
    }
    await this.#server.ask((server, callbacks) => server.follow(module, id, Boolean(following), callbacks));
    return { kind: 'accepted', record: { id, following } };
  }
}

function isGone(error: unknown): boolean {
  return error instanceof HttpError && error.isGone;
}

/** The links in the form in which the request for a record includes them: `{ contacts: { add: [{ id: 'c1' }] } }`. */
function toLinkChanges(rows: LinkRow[]): Attributes {
  return mapValues(groupBy(rows, '_tx_link'), (some) => ({
    add: some.map(({ _tx_bean_id: id }) => ({ id })),
  }));
}

/**
 * Leaves out what the server calculates, as with a connection. The device's own results can be older than the changes
 * that follow this one, and it can't calculate everything.
 */
function getNewValues(row: LogRow): Attributes {
  if (isLinkRow(row)) return {};
  const { _tx_bean_module: module } = row;
  const changes = row._tx_updated_fields ?? {};
  const names = listSentFields(changes).filter((name) => {
    if (changes[name]?.isLeftToServer) return false;
    // The primary e-mail address is always sent, whatever its definition says.
    return name === 'email1' || !isCalculatedByServer(app.metadata.getField({ module, name }));
  });
  return mapValues(pick(changes, names), ({ after }) => after);
}

/**
 * With the hash of the metadata, the server refuses a change that is made for former ones, instead of ignoring values whose
 * field it no longer has. Other requests go without it while a sync is due, and are repeated with a newer one. The device must
 * update its tables before that, to notice what is lost.
 */
function forOwnMetadata(): RequestOptions {
  const hash = app.metadata.getHash();
  return { headers: hash ? { 'X-Metadata-Hash': hash } : {}, skipMetadataHash: true };
}

/**
 * Adds the date of the version that the user changed, so that the server can detect a conflict. If the device no longer
 * has the record, there is no date: the device's own clock says nothing about versions.
 */
function withKnownDate(options: RequestOptions, row: RecordRow, record?: Attributes): RequestOptions {
  const date = record?.date_modified;
  if (row._tx_action === CREATE || !date) return options;
  return { ...options, headers: { ...options.headers, 'X-TIMESTAMP': String(date) } };
}
