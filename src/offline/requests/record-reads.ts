import { mapValues, omit, pick } from 'lodash-es';
import type { OfflineChange } from '../../app/screens/record-events';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import type { QueryParams, RequestOptions } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { Offset } from '../../framework/records/offsets';
import { getTimestamp } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import type {
  LinkPath,
  OfflineStorage,
  RecordListParameters,
  StoredRecord,
} from '../storage/offline-storage';
import type { DeviceRequest } from './device-request';
import {
  createFailure,
  createNotStored,
  isConnectivityError,
  NOBODY_ASKED,
  reportLater,
  tellOfMissingConnection,
} from './failures';
import { type RequestWishes, type ServerPage, takeWishes, toNames } from './request-wishes';
import { highlight } from './search-highlights';
import type { ServerCalls } from './server-calls';

/** A read of a list, or of a part of one, goes on after the device has answered. Lists show that it does. */
export interface CollectionRead {
  status: 'start' | 'finish';
  apiOptions: RequestOptions;
  isSearchRequest?: boolean;
  /** The server had something new: who shows the list reads it again from the device. */
  isDataUpdated?: boolean;
  /** It was asked in vain: there may be more than the device has. */
  isServerLost?: boolean;
}

declare module '../../framework/event-hub' {
  interface AppEvents {
    'offline:collection:read': [read: CollectionRead];
    /** A read has ended well. */
    'offline:api:read:success': [];
  }
}

export interface Page {
  records: Attributes[];
  next_offset: Offset;
}

/** How one kind of list is read. */
export interface ListRead {
  wishes: RequestWishes;
  options: RequestOptions;
  isSearchRequest?: boolean;
  /** Missing when the device can't answer. */
  readStored?: () => Promise<Page>;
  /** Missing when the server has no such list. */
  server?: ServerList;
}

interface ServerList {
  ask(signal: AbortSignal): Promise<ServerPage>;
  /** Tells whether anything is different now. */
  store(page: ServerPage, askedAt: number): Promise<boolean>;
  /** What the screens are told when something is. */
  describeChange(page: ServerPage): Partial<OfflineChange>;
}

/** Answers reads from the device, then lets the server bring the device up to date. */
export class RecordReads {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;

  constructor(storage: OfflineStorage, server: ServerCalls) {
    this.#storage = storage;
    this.#server = server;
  }

  /** One page of a module's records, or of those behind a link. */
  readList(
    request: DeviceRequest,
    { module, owner }: { module: string; owner?: LinkPath },
    parameters: QueryParams | undefined,
    options: RequestOptions = {},
  ): Promise<void> {
    const { wishes, query } = takeWishes(parameters);
    const { records, copies } = this.#storage;
    const collectionFields = toNames(options.collectionFields);
    const wanted = toListParameters(query, collectionFields);
    const { isSupported, fields } = records.checkFilter(module, wanted);
    const read = () => (owner ? records.listRelated(owner, wanted) : records.list(module, wanted));
    // The device has to be able to filter and order what the server sends.
    const asked = query.fields && isSupported ? { ...query, fields: addNames(query.fields, fields) } : query;
    return this.run(request, {
      wishes,
      options,
      readStored:
        isSupported && !wishes.skipOfflineRead ? async () => toPage(await read(), wanted, wishes) : undefined,
      server: {
        ask: (signal) => this.#ask({ module, owner }, asked, options, signal),
        store: (page, askedAt) =>
          copies.save({
            module,
            records: page.records ?? [],
            askedAt,
            owner,
            isComplete: isWhole(page, wanted),
            collectionFields,
          }),
        describeChange: ({ next_offset }) => ({
          module,
          serverNextOffset: next_offset,
          requestParams: parameters,
        }),
      },
    });
  }

  /** Records of one collection field of one record. Each of its links has an offset of its own. */
  readCollectionField(
    request: DeviceRequest,
    module: string,
    { id, field }: { id: string; field: string },
    parameters: QueryParams | undefined,
    options: RequestOptions = {},
  ): Promise<void> {
    const { wishes, query } = takeWishes(parameters);
    const offset = toOffsets(query.offset);
    const max_num = toNumber(query.max_num) ?? app.config.maxQueryResult;
    const links = this.#storage.records.getCollectionLinks(module, field);
    const readStored = async (): Promise<Page> => {
      const records = await this.#storage.records.listCollection(module, id, field, { offset, max_num });
      const counts = Object.fromEntries(
        links.map((link) => [link, records.filter(({ _link }) => _link === link).length]),
      );
      const isLast = (count: number, link: string) =>
        records.length < max_num ||
        toOffsets(wishes.serverNextOffset)[link] === -1 ||
        (!count && offset[link] === -1);
      return {
        records,
        next_offset: mapValues(counts, (count, link) =>
          isLast(count, link) ? -1 : (offset[link] ?? 0) + count,
        ),
      };
    };
    return this.run(request, {
      wishes,
      options,
      readStored: wishes.skipOfflineRead ? undefined : readStored,
      server: {
        ask: (signal) =>
          this.#server.ask(
            (server, callbacks) => server.collection(module, { id, field }, query, callbacks, options),
            signal,
          ),
        store: (page, askedAt) =>
          this.#storage.copies.save({
            module,
            records: [{ id, [field]: page }],
            askedAt,
            isLaterPage: Object.values(offset).some((start) => start !== 0),
          }),
        describeChange: ({ next_offset }) => ({
          module,
          serverNextOffset: next_offset,
          requestParams: parameters,
        }),
      },
    });
  }

  /** What the user searches for, in one module or several. */
  search(request: DeviceRequest, parameters: QueryParams, options: RequestOptions = {}): Promise<void> {
    const { wishes, query } = takeWishes(parameters);
    const { records, copies } = this.#storage;
    const names = toNames(query.available_modules ?? query.module_list);
    const modules = names.filter((module) => records.isKept(module));
    const wanted = toListParameters(query);
    const { max_num = app.config.maxQueryResult, offset = 0 } = wanted;
    const readStored = async (): Promise<Page> => {
      const found = await records.search(modules, wanted);
      const marked = found.map((record) =>
        highlight(record, records.getSearchFields(record._module), wanted.q),
      );
      if (modules.length < 2) return toPage(marked, wanted, wishes);
      // Every module has given its newest records: the page is cut from all of them.
      marked.sort((a, b) => String(b._client_date_modified).localeCompare(String(a._client_date_modified)));
      return toPage(marked.slice(offset, offset + max_num), wanted, wishes);
    };
    return this.run(request, {
      wishes,
      options,
      isSearchRequest: true,
      readStored: modules.length && !wishes.skipOfflineRead ? readStored : undefined,
      server: {
        ask: (signal) =>
          this.#server.ask((server, callbacks) => server.search(query, callbacks, options), signal),
        store: ({ records: found = [] }, askedAt) =>
          copies.save({ module: '', records: found.map((record) => omit(record, '_search')), askedAt }),
        describeChange: () => ({ requestParams: parameters }),
      },
    });
  }

  /** One record, also as one of those behind a link. */
  async readRecord(
    request: DeviceRequest,
    { module, id, owner }: { module: string; id: string; owner?: LinkPath },
    parameters: QueryParams | undefined,
    options: RequestOptions = {},
  ): Promise<void> {
    const { wishes, query } = takeWishes(parameters);
    const { records, log, copies } = this.#storage;
    const isServerAsked = isOnline() && !wishes.skipServerSync;
    const found = wishes.skipOfflineRead
      ? undefined
      : await this.#readStoredRecord({ module, id, owner }, isServerAsked);
    // A form would take what is missing for empty, and refuse to save it: the server is waited for.
    const isPart =
      isServerAsked && query.view === 'edit' && found !== undefined && lacksValues(module, found);
    const stored = isPart && !(await log.findUnsent([id])).has(id) ? undefined : found;
    if (stored) {
      request.succeed(stored);
      if (query.viewed) await records.noteViews([{ module, id }]);
      if (!wishes.skipServerSync) tellOfMissingConnection(options);
    }
    // The server's version is of no use while the user's own isn't sent.
    const isUnsent = stored && isServerAsked && (await log.findUnsent([id])).has(id);
    if (!isServerAsked || isUnsent) {
      if (stored) app.events.trigger('offline:api:read:success');
      else request.fail(wishes.skipOfflineRead ? createFailure(0, options) : createNotStored(options));
      return;
    }
    try {
      const signal = stored ? undefined : request.signal;
      const askedAt = copies.changeCount;
      const answer = await this.#ask<Attributes>({ module, id, owner }, query, options, signal);
      request.succeed(answer);
      const isChanged =
        !wishes.skipOfflineSave && (await copies.save({ module, records: [answer], owner, askedAt }));
      app.events.trigger('offline:api:read:success');
      if (!isChanged || !stored) return;
      const date_modified = getTimestamp(String(answer.date_modified));
      app.events.trigger('offline:data:updated', { action: 'update', module, id, date_modified });
    } catch (error) {
      if (found && isConnectivityError(error)) request.succeed(found);
      if (request.hasEnded) reportLater(error);
      request.fail(error);
      if (error instanceof HttpError) await this.#forgetRecord({ module, id, owner }, error);
    }
  }

  /** Asks the server for a record, or for all, in their module or behind a link. */
  #ask<Answer>(
    { module, id, owner }: { module: string; id?: string; owner?: LinkPath },
    query: QueryParams,
    options: RequestOptions,
    signal?: AbortSignal,
  ): Promise<Answer> {
    return this.#server.ask((server, callbacks) => {
      if (!owner) return server.records('read', module, { id }, query, callbacks, options);
      const path = { ...pick(owner, 'id', 'link'), relatedId: id };
      return server.relationships('read', owner.module, path, query, callbacks, options);
    }, signal);
  }

  /** Whoever opened the database to no avail has heard of it: the server still answers. */
  async #readStoredRecord(
    { module, id, owner }: { module: string; id: string; owner?: LinkPath },
    isServerAsked: boolean,
  ): Promise<StoredRecord | undefined> {
    const { records } = this.#storage;
    const reading = owner ? records.readRelated(owner, id) : records.read(module, id);
    return isServerAsked ? reading.catch(() => undefined) : reading;
  }

  /** The record is gone, or no longer for this user. Behind a link, only the link is. */
  async #forgetRecord(
    { module, id, owner }: { module: string; id: string; owner?: LinkPath },
    { isGone, isForbidden, status }: HttpError,
  ): Promise<void> {
    if (!isGone && !isForbidden) return;
    if (owner) await this.#storage.copies.unlink(owner, id);
    else await this.#storage.copies.remove(module, [id]);
    app.events.trigger('offline:data:updated', { action: 'delete', module, id, status });
  }

  /** Reads any kind of list: first here, then on the server. */
  async run(request: DeviceRequest, read: ListRead): Promise<void> {
    const { wishes, options, isSearchRequest, readStored, server } = read;
    const tell = (news: Pick<CollectionRead, 'status' | 'isDataUpdated' | 'isServerLost'>) =>
      app.events.trigger('offline:collection:read', { ...news, apiOptions: options, isSearchRequest });
    const isServerAsked = isOnline() && !wishes.skipServerSync && server !== undefined;
    let stored: Page | undefined;
    let updated: ServerPage | undefined;
    let isServerLost = false;
    tell({ status: 'start' });
    try {
      if (readStored) {
        // With a database that fails the app goes on with the server.
        stored = await (isServerAsked ? readStored().catch(() => undefined) : readStored());
        // Nothing here doesn't mean that there is nothing: whoever asks may act on the first answer alone.
        if (stored && (stored.records.length || !isServerAsked)) request.succeed(stored);
        if (!wishes.skipServerSync) tellOfMissingConnection(options);
      } else if (!isServerAsked) {
        throw createFailure(isOnline() ? NOBODY_ASKED : 0, options);
      }
      if (isServerAsked) updated = await this.#refresh(request, wishes, server);
      if (!isSearchRequest) app.events.trigger('offline:api:read:success');
    } catch (error) {
      isServerLost = isServerAsked && isConnectivityError(error);
      if (stored && isUnanswered(error)) request.succeed(stored);
      if (request.hasEnded) reportLater(error);
      request.fail(error);
    }
    tell({ status: 'finish', isDataUpdated: Boolean(updated), isServerLost });
    if (!updated) return;
    const { cid } = options;
    const change = { isCollection: true, action: 'update', cid, ...server?.describeChange(updated) };
    app.events.trigger('offline:data:updated', change);
  }

  /** The user sees their own changes until the server has them. */
  async #leaveOutUnsent({ records = [], ...page }: ServerPage): Promise<ServerPage> {
    const unsent = await this.#storage.log.findUnsent(records.map(({ id }) => String(id)));
    return { ...page, records: records.filter(({ id }) => !unsent.has(String(id))) };
  }

  /** Gives the server's page when the user sees an older one. */
  async #refresh(
    request: DeviceRequest,
    wishes: RequestWishes,
    { ask, store }: ServerList,
  ): Promise<ServerPage | undefined> {
    const isAnswered = request.hasEnded;
    const askedAt = this.#storage.copies.changeCount;
    const page = await ask(request.signal);
    request.succeed(page);
    const isChanged = page.records && !wishes.skipOfflineSave && (await store(page, askedAt));
    if (!isAnswered) return undefined;
    if (page.records && wishes.serverSyncSuccess) wishes.serverSyncSuccess(await this.#leaveOutUnsent(page));
    return isChanged ? page : undefined;
  }
}

/** The server can't tell: it wasn't reached, or it has yet to hear of the record that the list belongs to. */
function isUnanswered(error: unknown): boolean {
  return isConnectivityError(error) || (error instanceof HttpError && error.isGone);
}

/** Whether the device has only what a list showed of the record: required values of its form are missing. */
function lacksValues(module: string, record: StoredRecord): boolean {
  const fields = app.metadata.getModule(module)?.fields;
  const names = Object.keys(app.metadata.getViewFields({ module, view: 'edit' }));
  return names.some((name) => fields?.[name]?.required && record[name] === null);
}

/** The part of a request's parameters that the device understands. */
function toListParameters(query: QueryParams, collectionFields?: string[]): RecordListParameters {
  const { filter, my_items, favorites, q, order_by } = query;
  return {
    filter,
    my_items,
    favorites,
    q: q ? String(q) : undefined,
    order_by: order_by ? String(order_by) : undefined,
    offset: toNumber(query.offset),
    max_num: toNumber(query.max_num),
    collectionFields,
  };
}

function toPage(
  records: StoredRecord[],
  wanted: RecordListParameters,
  { serverNextOffset }: RequestWishes,
): Page {
  const { offset = 0, max_num = app.config.maxQueryResult } = wanted;
  const isLast = records.length < max_num || serverNextOffset === -1;
  return { records, next_offset: isLast ? -1 : offset + records.length };
}

/** Whether the page has every record that there is. */
function isWhole(
  { next_offset }: ServerPage,
  { filter, my_items, favorites, q, offset }: RecordListParameters,
): boolean {
  return next_offset === -1 && !offset && !filter && !my_items && !favorites && !q;
}

const toNumber = (value: unknown) => (value === undefined || value === null ? undefined : Number(value));

/** Each link of a collection field starts at 0 until it has an offset. */
function toOffsets(offset: unknown): Record<string, number> {
  return mapValues(membersOf(offset), Number);
}

const addNames = (names: unknown, others: string[]) => [...new Set([...toNames(names), ...others])].join(',');
