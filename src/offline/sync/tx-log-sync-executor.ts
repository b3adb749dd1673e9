import { difference, groupBy, intersection, isEmpty, mapValues, omit, pick, union } from 'lodash-es';
import { isDeleted } from '../../app/errors/deleted-links';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import type { RequestMethod, RequestOptions } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { isCalculatedByServer } from '../../framework/metadata/calculated-by-server';
import { isFileType } from '../../framework/metadata/field-types';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import { createFailure, isForUser } from '../requests/failures';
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
import { announceUpdate } from '../storage/log/storage-events';
import { listSentFields } from '../storage/log/waiting-changes';
import type { OfflineStorage, StoredRecord } from '../storage/offline-storage';
import type { NewerRecord, PushOutcome } from '../storage/push-outcome';
import { announceLoss, announceLostLink, announceOutcome } from './announcements';
import { Arrivals } from './arrivals';
import { findClosedFields } from './closed-fields';
import { ConflictQuestions } from './conflict-questions';
import { judgeHeldFile } from './held-files';
import { keepAsDraft, settleMail } from './held-mails';
import { judgeError } from './judge-answer';
import { findSentMail, leaveSentMail } from './sent-mails';
import { type ExecutorOptions, SyncExecutor } from './sync-executor';
import { UploadFiles } from './upload-files';

/** The user may not make this change, or one of its values is invalid. */
const OWN_FAULTS = [403, 422];

const { CREATE, UPDATE, DELETE, LINK, UNLINK, FAVORITE, FOLLOW } = SyncActions;

function getMethod({ _tx_action: action }: LogRow): RequestMethod {
  if (action === CREATE || action === LINK) return 'create';
  return action === DELETE || action === UNLINK ? 'delete' : 'update';
}

/**
 * Sends the changes in the log one by one, in their order. A change that can't be sent only blocks those that depend on
 * it.
 */
export class TxLogSyncExecutor extends SyncExecutor {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;
  readonly #files: UploadFiles;
  readonly #arrivals: Arrivals;
  /**
   * Changes that got no answer, with the number of the server's answers until then. The cause may be the connection or the
   * change itself, so send the others first.
   */
  readonly #unanswered = new Map<string, number>();
  readonly questions: ConflictQuestions;
  #isStopped = false;

  constructor(options: ExecutorOptions, storage: OfflineStorage, server: ServerCalls) {
    super(options);
    this.#storage = storage;
    this.#server = server;
    this.#files = new UploadFiles(storage, server);
    this.#arrivals = new Arrivals(storage, server, this.#files);
    this.questions = new ConflictQuestions(storage, server, {
      judge: (row, outcome) => this.#judgeConflict(row, outcome),
      settle: (row, outcome) => this.#settle(row, outcome),
    });
  }

  stop(): void {
    this.#isStopped = true;
  }

  /** Sends the change without waiting for the interval, which is for repeated attempts. */
  override onChange(): void {
    this.endRest();
  }

  protected async run(): Promise<boolean> {
    this.#isStopped = false;
    /** Changes that failed in this run, and are skipped until the next one. */
    const left = new Set<string>();
    /** Changes that met a newer version of their record in this run, and were sent again on top of it. */
    const renewed = new Set<string>();
    let hasServerAnswered = false;
    await this.#server.expectAccess();
    while (!this.#isStopped) {
      const next = await this.#findNext(left);
      // The others were refused, are contested, or depend on such a change.
      this.isLeftToUser = !next && !left.size && !this.#storage.log.hasRests;
      if (!next || this.#isStopped) break;
      const { row, record } = next;
      // This only asks for the former values.
      if (!lacksFormerValues(row)) await this.#storage.log.noteAttempt(row);
      const sent = await this.#send(row, record);
      const judged = this.#judgeSilence(row, sent);
      const outcome = await this.#judgeConflict(row, judged, record);
      await this.#settle(row, outcome);
      if (endsRun(outcome)) throw sent.error;
      const isUnsent = ['unanswered', 'resting', 'unreadable'].includes(outcome.kind);
      hasServerAnswered ||= !isUnsent;
      // The record changes on the server faster than this change can be sent.
      const isRepeated = outcome.kind === 'conflict' && renewed.has(row._tx_uid);
      if (isRepeated || isUnsent) left.add(row._tx_uid);
      if (outcome.kind === 'conflict') renewed.add(row._tx_uid);
    }
    return hasServerAnswered;
  }

  /**
   * Undoes a waiting change. If the server may have it, asks first. Returns false if the server has it: then the change stays,
   * and no longer waits.
   */
  undo(txId: string): Promise<boolean> {
    return this.pauseFor(async () => {
      const { log, copies } = this.#storage;
      const row = await log.read(txId);
      if (!row) return false;
      // Users who have chosen to work offline don't want any requests.
      if (row._tx_sent && !isOnline()) throw createFailure(0);
      const askedAt = copies.changeCount;
      const { outcome, record } = row._tx_sent ? await this.#arrivals.look(row) : {};
      if (outcome) {
        await this.#settle(row, outcome);
        return false;
      }
      await log.rollbackTransaction(txId);
      if (record) {
        const { _tx_bean_module: module, _tx_bean_id: id } = row;
        await copies.saveRecords({ module, records: [record], isWhole: true, askedAt });
        announceUpdate(module, id);
      }
      return true;
    });
  }

  async #settle(row: LogRow, outcome: PushOutcome): Promise<void> {
    await settleMail(this.#storage.log, row, outcome);
    const lost = await this.#storage.log.resolve(row, outcome);
    if (lost) announceLoss(lost);
    announceOutcome(row, outcome);
    if (outcome.kind === 'contested') this.questions.ask(row, outcome.record);
  }

  async #findNext(left: Set<string>): ReturnType<OfflineStorage['log']['next']> {
    const { log } = this.#storage;
    const next = await log.next(new Set([...left, ...this.#unanswered.keys()]));
    if (next || !this.#unanswered.size) return next;
    return log.next(left);
  }

  /**
   * If a change gets no answer twice, and the server has answered other requests in between, the change itself is the cause. A
   * large file often is, and each attempt costs the user data, so it rests at once.
   */
  #judgeSilence(
    { _tx_uid: txId }: LogRow,
    { outcome, error }: { outcome: PushOutcome; error?: unknown },
  ): PushOutcome {
    const { answers } = this.#server;
    const answersBefore = this.#unanswered.get(txId) ?? answers;
    this.#unanswered.delete(txId);
    if (outcome.kind !== 'later') return outcome;
    if (this.#files.isSilence(error) && !isForUser(error) && isOnline())
      return { ...outcome, kind: 'resting' };
    this.#unanswered.set(txId, answers);
    const isServerThere = answers > answersBefore && !isForUser(error);
    return isServerThere ? { ...outcome, kind: 'unanswered' } : outcome;
  }

  /** If somebody else has changed the same values, the user decides, unless they have deleted the record since. */
  async #judgeConflict(row: LogRow, outcome: PushOutcome, stored?: StoredRecord): Promise<PushOutcome> {
    const isMet = outcome.kind === 'conflict' || outcome.kind === 'compared';
    if (isMet) await leaveSentMail(this.#storage, row, outcome.record);
    if (!isMet || row._tx_action !== UPDATE) return outcome;
    const { record } = outcome;
    const changed = await this.#storage.log.findConflicts(row, record);
    // The user's own work changes them, too: the line items of a quote its total, and an upload the picture.
    const { own, uploaded } = await this.#files.compare(row);
    const contested = difference(changed, own).filter(
      (name) => !isCalculatedByServer(app.metadata.getField({ module: row._tx_bean_module, name })),
    );
    if (!contested.length) return { ...outcome, uploaded };
    if (stored?._deleted) return { kind: 'given up', record };
    const isUnseen = intersection(await this.#storage.log.findUnseen(row), contested).length > 0;
    return { kind: 'contested', record, ...(isUnseen && { unseen: contested }) };
  }

  async #send(row: LogRow, record?: StoredRecord): Promise<{ outcome: PushOutcome; error?: unknown }> {
    try {
      return { outcome: await this.#deliver(row, record) };
    } catch (error) {
      const outcome = judgeError(error, row._tx_bean_id);
      return { outcome: record ? outcome : judgeHeldFile(row, outcome, error), error };
    }
  }

  async #deliver(row: LogRow, record?: StoredRecord): Promise<PushOutcome> {
    const { _tx_action: action } = row;
    if (action === FAVORITE || action === FOLLOW) return this.#sendMark(row);
    const mail = await findSentMail(this.#storage, this.#server, row);
    if (mail) return { kind: 'conflict', record: mail };
    if (isLinkRow(row)) return this.#sendLink(row, record);
    const earlier = row._tx_sent && action === CREATE && (await this.#arrivals.findCreated(row));
    if (earlier) return earlier;
    if (lacksFormerValues(row)) return { kind: 'compared', record: await this.#readWhole(row) };
    const values = getNewValues(row);
    const theirs = record && (await this.#findNewerVersion(row, record, values));
    if (theirs) return { kind: 'conflict', record: theirs };
    return this.#sendValues(row, values, record);
  }

  #readWhole({ _tx_bean_module: module, _tx_bean_id: id }: RecordRow): Promise<NewerRecord> {
    return this.#server.askRecords({ module, id }, {}, {});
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
    const { values, record: newer, refused } = await this.#files.send(row, given);
    if (action === UPDATE && isEmpty(values)) return { kind: 'accepted', record: newer, refused };
    const options = withKnownDate(row, newer ?? record);
    const outcome = await this.#sendAllowed(row, values, options);
    if (!refused || outcome.kind !== 'accepted') return outcome;
    const fields = union(refused.fields, outcome.refused?.fields);
    return { ...outcome, refused: { ...refused, fields } };
  }

  /** If the linked record was deleted in the meantime, tells the user. */
  async #sendLink(row: LinkRow, record?: StoredRecord): Promise<PushOutcome> {
    try {
      const { isForSeries: isOfAll } = row._tx_updated_fields;
      return await (isOfAll ? this.#sendToSeries(row) : this.#sendThroughLink(row, {}, {}));
    } catch (error) {
      const isLost = row._tx_action === LINK && isGone(error) && (await this.#isLinkedDeleted(row));
      if (isLost && record) announceLostLink(record);
      throw error;
    }
  }

  /** Adds a guest to all events of a series, or removes one. */
  async #sendToSeries(row: LinkRow): Promise<PushOutcome> {
    const { _tx_bean_id: guest, _tx_related_id: id, _tx_related_module: module, _tx_link: link } = row;
    const values = { id, [link]: { [row._tx_action === LINK ? 'add' : 'delete']: [{ id: guest }] } };
    const owner = await this.#server.ask((server, callbacks) =>
      server.records('update', module, values, { all_recurrences: true }, callbacks),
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
    const send = (all: Attributes) =>
      row._tx_related_id ? this.#sendThroughLink(row, all, options) : this.#sendRecord(row, all, options);
    const guests =
      row._tx_action === CREATE && isForSeries(row)
        ? await this.#storage.log.findNewLinks(row._tx_bean_id)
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

  async #sendThroughLink(row: LogRow, values: Attributes, options: RequestOptions): Promise<PushOutcome> {
    const { _tx_bean_id: relatedId, _tx_related_id: id, _tx_related_module: module, _tx_link: link } = row;
    const isNew = row._tx_action === CREATE;
    const path = {
      id: id ?? '',
      link: link ?? '',
      relatedId: isNew ? undefined : relatedId,
      related: isLinkRow(row) ? {} : { ...values, id: relatedId },
    };
    const answer = membersOf(
      await this.#server.ask((server, callbacks) =>
        server.relationships(getMethod(row), module ?? '', path, {}, callbacks, options),
      ),
    );
    return { kind: 'accepted', record: membersOf(answer.related_record), owner: membersOf(answer.record) };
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
  return keepAsDraft(
    row,
    mapValues(pick(changes, names), ({ after }) => after),
  );
}

/**
 * Adds the date of the version that the user changed, so that the server can detect a conflict. If the device no longer
 * has the record, there is no date: the device's own clock says nothing about versions.
 */
function withKnownDate(row: RecordRow, record?: Attributes): RequestOptions {
  const date = record?.date_modified;
  return row._tx_action === CREATE || !date ? {} : { headers: { 'X-TIMESTAMP': String(date) } };
}

/** After a change that is refused for its own sake, the others can still be sent. Other refusals may affect all of them. */
function endsRun(outcome: PushOutcome): boolean {
  return outcome.kind === 'later' || (outcome.kind === 'failed' && !OWN_FAULTS.includes(outcome.status));
}
