import type { OfflineChange } from '../../app/screens/record-events';
import { isOnline } from '../../app/utils/connection';
import { untilPainted } from '../../app/utils/page';
import { HttpError } from '../../framework/api/http-error';
import type { ListPage, RequestOptions, ServerNews } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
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

/** How one kind of list is read. */
export interface ListRead {
  wishes: RequestWishes;
  options: RequestOptions;
  isSearchRequest?: boolean;
  /** Missing when the device can't answer. */
  readStored?: () => Promise<ListPage>;
  /**
   * The page continues a list. What the device has after the records before may be from much further down: it counts
   * only when the server can't be asked.
   */
  isFurtherPage?: boolean;
  /** Missing when the server has no such list. */
  server?: ServerList;
}

interface ServerList {
  ask(signal: AbortSignal): Promise<ServerPage>;
  /** Tells whether anything is different now. */
  store(page: ServerPage, askedAt: number): Promise<boolean>;
  /** Reads the stored page, which by now can have changes that the server didn't know. */
  readAgain?(page: ServerPage): Promise<ListPage>;
  /** What the screens are told when something is. */
  describeChange(page: ServerPage): Partial<OfflineChange>;
}

/** What the server has done, and what the screens are told when something is different now. */
type News = ServerNews & { change?: Partial<OfflineChange> };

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
    const reading = this.#read(request, read);
    request.serverNews = reading;
    const { part, change } = await reading;
    app.events.trigger('offline:collection:read', {
      ...about,
      status: 'finish',
      server: part,
      isDataUpdated: change !== undefined,
    });
    if (!change) return;
    const { cid } = options;
    app.events.trigger('offline:data:updated', { isCollection: true, action: 'update', cid, ...change });
  }

  async #read(request: DeviceRequest, read: ListRead): Promise<News> {
    const { wishes, options, readStored, server } = read;
    const isServerWanted = !wishes.skipServerSync && server !== undefined;
    const isServerAsked = isServerWanted && isOnline();
    const withoutIt = isServerWanted ? 'missing' : 'not asked';
    let stored: ListPage | undefined;
    try {
      if (readStored) {
        // With a database that fails the app goes on with the server.
        stored = await (isServerAsked ? readStored().catch(() => undefined) : readStored());
        // Nothing here doesn't mean that there is nothing: whoever asks may act on the first answer alone.
        const isOfUse = stored?.records.length && !read.isFurtherPage;
        if (stored && (isOfUse || !isServerAsked)) request.succeed(stored);
        if (!wishes.skipServerSync) tellOfMissingConnection(options);
      } else if (!isServerAsked) {
        throw createFailure(isOnline() ? NOBODY_ASKED : 0, options);
      }
      const news = isServerAsked ? await this.#refresh(request, wishes, server) : undefined;
      if (!read.isSearchRequest) app.events.trigger('offline:api:read:success');
      return news ?? { part: withoutIt };
    } catch (error) {
      if (stored && isUnanswered(error)) request.succeed(stored);
      if (request.hasEnded) reportLater(error);
      request.fail(error);
      return { part: isServerAsked ? 'failed' : withoutIt };
    }
  }

  async #refresh(
    request: DeviceRequest,
    wishes: RequestWishes,
    { ask, store, readAgain, describeChange }: ServerList,
  ): Promise<News> {
    const isAnswered = request.hasEnded;
    if (isAnswered) await untilPainted();
    const askedAt = this.#storage.copies.changeCount;
    const page = await ask(request.signal);
    const isKept = page.records !== undefined && !wishes.skipOfflineSave;
    // Nobody waits for the database unless it has changes that the server doesn't know.
    if (!isKept || !readAgain || !(await this.#hasOwnChanges())) request.succeed(page);
    const isChanged = isKept && (await store(page, askedAt));
    if (!isAnswered && request.hasEnded) return { part: 'answered' };
    const stored = isKept ? await readAgain?.(page) : undefined;
    request.succeed(stored);
    if (!isAnswered) return { part: 'answered' };
    if (page.records && wishes.serverSyncSuccess) wishes.serverSyncSuccess(await this.#leaveOutUnsent(page));
    return { part: 'answered', page: stored, change: isChanged ? describeChange(page) : undefined };
  }

  async #hasOwnChanges(): Promise<boolean> {
    const { totalTransactions } = await this.#storage.log.count().catch(() => ({ totalTransactions: 0 }));
    return totalTransactions > 0;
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
