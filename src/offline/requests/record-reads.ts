import { isString } from 'lodash-es';
import { isOnline } from '../../app/utils/connection';
import { untilPainted } from '../../app/utils/page';
import { createRefusal, HttpError } from '../../framework/api/http-error';
import type { QueryParams, RequestOptions, ServerPart } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { isWhole } from '../../framework/records/known-values';
import type { Attributes } from '../../framework/records/model';
import { existsByItself, OWNERS } from '../../framework/records/parts';
import { isSameVersion } from '../../framework/records/record-versions';
import { getTimestamp } from '../../framework/utils';
import type { OfflineStorage, OwnChanges, StoredRecord } from '../storage/offline-storage';
import type { DeviceRequest } from './device-request';
import { createFailure, createNotStored, reportLater, tellOfMissingConnection } from './failures';
import { isNewHere } from './is-new-here';
import { addAllShown, addFormFields, hasName, isKnownWell, listAmounts, omitUnknown } from './needed-fields';
import { type RequestWishes, takeWishes } from './request-wishes';
import type { RecordsPlace, ServerCalls } from './server-calls';

type RecordPlace = RecordsPlace & { id: string };

/** Reads single records: first from the device, then with the server's update. */
export class RecordReads {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;

  constructor(storage: OfflineStorage, server: ServerCalls) {
    this.#storage = storage;
    this.#server = server;
  }

  async readSingle(
    request: DeviceRequest,
    place: RecordPlace,
    parameters: QueryParams | undefined,
    options: RequestOptions = {},
  ): Promise<void> {
    const reading = this.#read(request, place, parameters, options);
    request.serverNews = reading.then(
      (part) => ({ part }),
      () => ({ part: 'failed' }),
    );
    await reading;
  }

  async #read(
    request: DeviceRequest,
    place: RecordPlace,
    parameters: QueryParams | undefined,
    options: RequestOptions,
  ): Promise<ServerPart> {
    const { wishes, query } = takeWishes(parameters);
    const isServerAsked = isOnline() && !wishes.skipServerSync;
    // A full device can't keep the server's answers, so what it has may be outdated.
    const isWholeNeeded = isServerAsked && (wishes.isServerFirst || this.#storage.space.isOutOfSpace);
    const stored = wishes.skipOfflineRead
      ? undefined
      : await this.#findShown(place, isServerAsked, isWholeNeeded);
    if (stored) {
      request.succeed(toAnswer(stored, wishes));
      await untilPainted();
      const { module, id } = place;
      if (query.viewed) await this.#storage.records.updateLastViewed([{ module, id }]);
      if (!wishes.skipServerSync) tellOfMissingConnection(options);
    }
    if (isServerAsked && !(stored && (await this.#isNewerHere(place, stored)))) {
      return this.#refresh(request, place, { wishes, query, options, known: stored });
    }
    if (stored) app.events.trigger('offline:api:read:success');
    else request.fail(wishes.skipOfflineRead ? createFailure(0, options) : createNotStored(options));
    // The server has nothing to add to a record that it has sent already, or that it doesn't have yet.
    return stored && isWhole(stored) ? 'answered' : 'missing';
  }

  /**
   * The record from the device, if it may be shown on its screen and in its form. A record that is only known in part
   * waits for the server. Without a connection it is shown as it is, unless part of its name is missing.
   */
  async #findShown(
    place: RecordPlace,
    isServerAsked: boolean,
    isWholeNeeded = false,
  ): Promise<StoredRecord | undefined> {
    const { module, id } = place;
    const reading = this.#readStored(place, isServerAsked);
    // A database that can't be opened was reported already, and the server can still answer.
    const record = await (isServerAsked ? reading.catch(() => undefined) : reading);
    if (!record) return undefined;
    // The user may have lost the right since the device stored the record. The server knows best, if it is asked.
    if (!app.acl.hasAccessToModel('view', { id, module, get: (name) => record[name] })) {
      if (isServerAsked) return undefined;
      throw createRefusal(403);
    }
    if (!isWholeNeeded && (record._is_whole || isKnownWell(module, record))) return record;
    if (isServerAsked) return (await this.#isNewerHere(place, record)) ? record : undefined;
    return hasName(module, record) || (await this.#isUnsent(place)) ? record : undefined;
  }

  /**
   * The record as it is behind its link, for example with a contact's role. Without the server, which may know the link, the
   * record itself also counts.
   */
  async #readStored(
    { module, id, owner }: RecordPlace,
    isServerAsked: boolean,
  ): Promise<StoredRecord | undefined> {
    const { records } = this.#storage;
    const found = owner ? await records.readRelated(owner, id) : await records.read(module, id);
    return found || !owner || isServerAsked || !existsByItself(module) ? found : records.read(module, id);
  }

  /**
   * If the device has the whole record, the server has nothing to add to the user's changes, which it gets soon. After it has
   * refused one, that can wait for weeks, while colleagues go on with the record.
   */
  async #isNewerHere(place: RecordPlace, record: StoredRecord): Promise<boolean> {
    if (!isWhole(record) || !(await this.#isUnsent(place))) return false;
    return !record.date_modified || !(await this.#storage.log.hasFailed(place.id));
  }

  async #isUnsent({ id }: RecordPlace): Promise<boolean> {
    return (await this.#storage.log.findUnsent([id])).has(id);
  }

  /**
   * Whether the user has changed the record or its parts, or the deal that a line item belongs to. Without the database, the
   * server's answer is the only one.
   */
  async #isChangedHere(place: RecordPlace, own: OwnChanges, answer: Attributes): Promise<boolean> {
    const named = OWNERS[place.module] ? Object.values(answer).filter(isString) : [];
    try {
      return (
        (await own.find([place.id, ...named])).size > 0 || (await this.#storage.log.hasUnsentParts(place))
      );
    } catch {
      return false;
    }
  }

  /** Requests the record from the server. Answers the request, or updates the screens if it was answered before. */
  async #refresh(
    request: DeviceRequest,
    place: RecordPlace,
    {
      wishes,
      query,
      options,
      known,
    }: { wishes: RequestWishes; query: QueryParams; options: RequestOptions; known?: StoredRecord },
  ): Promise<ServerPart> {
    const { module, id } = place;
    const { copies, log } = this.#storage;
    let { owner } = place;
    const isAnswered = request.hasEnded;
    const signal = isAnswered ? undefined : request.signal;
    const own = log.watchOwn();
    try {
      // A form asks for a few fields of other records, too.
      const hasAll = Boolean(query.view || !query.fields);
      const asked = hasAll ? addAllShown(module, query) : addFormFields(module, query, listAmounts(module));
      // Nobody waits for an update.
      const asking = isAnswered ? { ...options, needsWholeCollections: true } : options;
      const onLinkEnd = () => {
        owner = undefined;
      };
      const listening = { ...asking, onLinkEnd };
      const answer = await this.#server.askRecords<Attributes>(place, asked, listening, signal);
      if (!isAnswered) request.serverNews = undefined;
      const isKept = !wishes.skipOfflineSave;
      // The server didn't know the user's latest changes, so their own version is read after storing.
      const isOwn =
        !isAnswered && isKept && !wishes.skipOfflineRead && (await this.#isChangedHere(place, own, answer));
      if (!isOwn) request.succeed(answer);
      const isChanged =
        isKept &&
        (await copies.saveRecords({
          module,
          records: [answer],
          owner,
          isWhole: hasAll,
          askedAt: own.askedAt,
        }));
      // Not before, or the device would take its present partner for older than this.
      if (place.owner && !owner) await copies.unlink(place.owner, id);
      const stored = isOwn ? await this.#findShown(place, false) : undefined;
      request.succeed(stored ? toAnswer(stored, wishes) : answer);
      // A record that the device has was noted when it was shown.
      if (query.viewed && isKept && !known) await this.#storage.records.updateLastViewed([{ module, id }]);
      app.events.trigger('offline:api:read:success');
      // Another answer may have brought the same version meanwhile. Its screens still show the former one.
      const isNews = isChanged || (known && !isSameVersion(known, answer));
      if (!isNews || !isAnswered) return 'answered';
      const date_modified = getTimestamp(String(answer.date_modified));
      app.events.trigger('offline:data:updated', { action: 'update', module, id, date_modified });
      return 'answered';
    } catch (error) {
      return this.#goOnWithout(request, place, { error, wishes, known });
    }
  }

  /** The server can't be reached, or it refuses the record. Then the device answers, unless the record is gone. */
  async #goOnWithout(
    request: DeviceRequest,
    place: RecordPlace,
    { error, wishes, known }: { error: unknown; wishes: RequestWishes; known?: StoredRecord },
  ): Promise<ServerPart> {
    const isLost = error instanceof HttpError && (error.isGone || error.isForbidden);
    const isNew = isLost && (await isNewHere(this.#storage, place));
    const isWanted = !request.hasEnded && (isNew || !(wishes.skipOfflineRead || isLost));
    const stored = isWanted ? await this.#findShown(place, false) : undefined;
    if (stored) request.succeed(toAnswer(stored, wishes));
    if (request.hasEnded) reportLater(error);
    request.fail(error);
    if (isLost && !isNew) await this.#forget(place, error.status);
    return (known ?? stored)?._is_whole ? 'answered' : 'failed';
  }

  /** The record was deleted, or the user may no longer see it. If it can only be read through its link, that is removed. */
  async #forget({ module, id, ...place }: RecordPlace, status: number): Promise<void> {
    const owner = existsByItself(module) ? undefined : place.owner;
    if (owner) await this.#storage.copies.unlink(owner, id);
    else await this.#storage.copies.remove(module, [id]);
    const data = owner ? { id: owner.id, link: owner.link, relatedId: id } : { id };
    app.events.trigger('offline:data:updated', { action: 'delete', module, id, status, data });
  }
}

const toAnswer = (stored: StoredRecord, { isServerFirst }: RequestWishes) =>
  isServerFirst ? omitUnknown(stored) : stored;
