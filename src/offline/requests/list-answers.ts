import type { OfflineChange, ServerPart } from '../../app/screens/record-events';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import type { RequestOptions } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { Offset } from '../../framework/records/offsets';
import type { OfflineStorage } from '../storage/offline-storage';
import type { DeviceRequest } from './device-request';
import {
  createFailure,
  isConnectivityError,
  NOBODY_ASKED,
  reportLater,
  tellOfMissingConnection,
} from './failures';
import type { RequestWishes, ServerPage } from './request-wishes';

declare module '../../framework/event-hub' {
  interface AppEvents {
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

/** Answers any kind of list: first from the device, then the server brings that up to date. */
export class ListAnswers {
  readonly #storage: Pick<OfflineStorage, 'copies' | 'log'>;

  constructor(storage: Pick<OfflineStorage, 'copies' | 'log'>) {
    this.#storage = storage;
  }

  async answer(request: DeviceRequest, read: ListRead): Promise<void> {
    const { options, isSearchRequest } = read;
    const about = { apiOptions: options, isSearchRequest };
    app.events.trigger('offline:collection:read', { ...about, status: 'start' });
    const { server, news } = await this.#read(request, read);
    app.events.trigger('offline:collection:read', {
      ...about,
      status: 'finish',
      server,
      isDataUpdated: news !== undefined,
    });
    if (!news) return;
    const change = { isCollection: true, action: 'update', cid: options.cid };
    app.events.trigger('offline:data:updated', { ...change, ...read.server?.describeChange(news) });
  }

  /** Gives the server's page when the user sees an older one. */
  async #read(request: DeviceRequest, read: ListRead): Promise<{ server: ServerPart; news?: ServerPage }> {
    const { wishes, options, readStored, server } = read;
    const isServerWanted = !wishes.skipServerSync && server !== undefined;
    const isServerAsked = isServerWanted && isOnline();
    const withoutIt = isServerWanted ? 'missing' : 'not asked';
    let stored: Page | undefined;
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
      const news = isServerAsked ? await this.#refresh(request, wishes, server) : undefined;
      if (!read.isSearchRequest) app.events.trigger('offline:api:read:success');
      return { server: isServerAsked ? 'answered' : withoutIt, news };
    } catch (error) {
      if (stored && isUnanswered(error)) request.succeed(stored);
      if (request.hasEnded) reportLater(error);
      request.fail(error);
      return { server: isServerAsked ? 'failed' : withoutIt };
    }
  }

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

  /** The user sees their own changes until the server has them. */
  async #leaveOutUnsent({ records = [], ...page }: ServerPage): Promise<ServerPage> {
    const unsent = await this.#storage.log.findUnsent(records.map(({ id }) => String(id)));
    return { ...page, records: records.filter(({ id }) => !unsent.has(String(id))) };
  }
}

/** The server can't tell: it wasn't reached, or it has yet to hear of the record that the list belongs to. */
function isUnanswered(error: unknown): boolean {
  return isConnectivityError(error) || (error instanceof HttpError && error.isGone);
}
