import type { OfflineChange } from '../../app/screens/record-events';
import { isOnline } from '../../app/utils/connection';
import { untilPainted } from '../../app/utils/page';
import { HttpError } from '../../framework/api/http-error';
import type { ListPage, RequestOptions, ServerNews } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { OfflineStorage, OwnChanges } from '../storage/offline-storage';
import type { DeviceRequest } from './device-request';
import {
  createFailure,
  isConnectivityError,
  isForUser,
  OFFLINE_READ_ABORTED_ERROR,
  reportLater,
  tellOfMissingConnection,
} from './failures';
import type { RequestWishes, ServerPage } from './request-wishes';

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** A read has succeeded. */
    'offline:api:read:success': [];
  }
}

/** How to read one kind of list. */
export interface ListRead {
  wishes: RequestWishes;
  options: RequestOptions;
  isSearchRequest?: boolean;
  /** Missing when the device can't answer. */
  readStored?: () => Promise<ListPage>;
  /** This is a later page. The device may have records from much further down the list, so the server is asked first. */
  isFurtherPage?: boolean;
  /** Missing when the server has no such list. */
  server?: ServerList;
  /** Whether the server doesn't have the record yet that the list belongs to. */
  isOwnerNew?(): Promise<boolean>;
}

interface ServerList {
  ask(signal: AbortSignal): Promise<ServerPage>;
  /** Returns whether anything has changed. */
  store(page: ServerPage, askedAt: number): Promise<boolean>;
  /** Reads the page from the device, with changes that the server didn't know yet. */
  readAgain?(page: ServerPage, own: OwnChanges): Promise<ListPage>;
  /** Shows the user's own changes in results of the server that the device may not have found itself. */
  addOwn?(page: ServerPage, own: OwnChanges): Promise<ServerPage>;
  /** Describes the change for the screens. */
  describeChange(page: ServerPage): Partial<OfflineChange>;
}

/** The server's part of the answer, and the change to announce to the screens, if there is one. */
type News = ServerNews & { change?: Partial<OfflineChange> };

/** Answers all kinds of lists: first from the device, then with the server's update. */
export class ListAnswers {
  readonly #storage: Pick<OfflineStorage, 'log'>;

  constructor(storage: Pick<OfflineStorage, 'log'>) {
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
        // If the database fails, continue with the server.
        stored = await (isServerAsked ? readStored().catch(() => undefined) : readStored());
        // An empty list on the device may be incomplete, and callers may act on the first answer, so wait for the
        // server.
        const isOfUse = stored?.records.length && !read.isFurtherPage && !wishes.isServerFirst;
        if (stored && (isOfUse || !isServerAsked)) request.succeed(stored);
        if (!wishes.skipServerSync) tellOfMissingConnection(options);
      } else if (!isServerAsked) {
        throw createFailure(isOnline() ? OFFLINE_READ_ABORTED_ERROR : 0, options);
      }
      const news = isServerAsked ? await this.#refresh(request, wishes, server) : undefined;
      if (!read.isSearchRequest) app.events.trigger('offline:api:read:success');
      return news ?? { part: withoutIt };
    } catch (error) {
      if (stored && isUnanswered(error)) request.succeed(stored);
      if (stored && isGone(error) && (await read.isOwnerNew?.())) return { part: 'not asked' };
      if (request.hasEnded) reportLater(error);
      request.fail(error);
      return { part: isServerAsked ? 'failed' : withoutIt, error, isReported: isForUser(error) };
    }
  }

  async #refresh(
    request: DeviceRequest,
    wishes: RequestWishes,
    { ask, store, readAgain, addOwn, describeChange }: ServerList,
  ): Promise<News> {
    const isAnswered = request.hasEnded;
    if (isAnswered) await untilPainted();
    const own = this.#storage.log.watchOwn();
    const page = await ask(request.signal);
    const isKept = page.records !== undefined && !wishes.skipOfflineSave;
    // Only wait for the database if it has changes that the server didn't know.
    const isMerged = isKept && readAgain !== undefined;
    const hasOwn = !isAnswered && (isMerged || addOwn) && (await own.exist().catch(() => false));
    if (!isAnswered && !(hasOwn && isMerged))
      request.succeed((hasOwn && (await addOwn?.(page, own))) || page);
    const isChanged = isKept && (await store(page, own.askedAt));
    if (!isAnswered && request.hasEnded) return { part: 'answered' };
    const stored = isKept ? await readAgain?.(page, own) : undefined;
    request.succeed(stored);
    if (!isAnswered) return { part: 'answered' };
    if (page.records && wishes.serverSyncSuccess)
      wishes.serverSyncSuccess((await addOwn?.(page, own)) ?? page);
    return { part: 'answered', page: stored, change: isChanged ? describeChange(page) : undefined };
  }
}

/** The server can't answer: it wasn't reached, or it doesn't know the record yet that the list belongs to. */
function isUnanswered(error: unknown): boolean {
  return isConnectivityError(error) || isGone(error);
}

function isGone(error: unknown): boolean {
  return error instanceof HttpError && error.isGone;
}
