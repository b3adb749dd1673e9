import type { CollectionRead, OfflineChange } from '../../app/screens/record-events';
import type { RequestOptions } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { InnerListView } from './inner-list-view';

/** What this needs of its list. */
type UpdatedList = Pick<
  InnerListView,
  '_applyCurrentStateParams' | 'collection' | 'setNoRecLabelVisible' | 'status'
>;

/** A server that answers at once needs no mention. */
const PATIENCE = 500;

/**
 * While offline mode is on the device answers a list first. What the server has to add comes later, by way of the
 * device.
 */
export class DeviceUpdates {
  readonly #list: UpdatedList;
  #timer?: ReturnType<typeof setTimeout>;
  /** The server is asked, and the user is told so. */
  #isShown = false;
  /** The server is asked for records of this list. */
  isRunning = false;

  constructor(list: UpdatedList) {
    this.#list = list;
  }

  readonly globalEvents = {
    'offline:data:updated': (change: OfflineChange) => this.#readAgain(change),
    'offline:collection:read': (read: CollectionRead) => this.#follow(read),
  };

  #isOwn({ cid }: Pick<RequestOptions, 'cid'>): boolean {
    return cid !== undefined && cid === this.#list.collection.cid;
  }

  /** Reads the page that the server has changed. A search has got the server's hits already. */
  #readAgain(change: OfflineChange): void {
    const { collection, status } = this.#list;
    if (collection.query || !change.isCollection || !this.#isOwn(change)) return;
    // The page belongs to what the user has asked for before. The answer that is on its way now mustn't be given up.
    if (status.isOutdated && collection.getFetchRequest()) return;
    const { offset = 0, max_num: limit = app.config.maxQueryResult } = change.requestParams ?? {};
    const { serverNextOffset } = change;
    const isWhole = !offset && collection.length <= Number(limit);
    collection.fetch({
      ...this.#list._applyCurrentStateParams({ params: { skipServerSync: true, serverNextOffset } }),
      ...(isWhole
        ? { reset: true, isReadAgain: true }
        : { reset: false, add: true, merge: true, remove: false, update: true }),
      offset: Number(offset),
      limit: Number(limit),
      message: null,
    });
  }

  #follow({ status, isDataUpdated, server, isSearchRequest, apiOptions }: CollectionRead): void {
    const { collection } = this.#list;
    if (!this.#isOwn(apiOptions)) return;
    if (status === 'start') {
      if (!collection.offlineReadDisabled) this.#start();
      return;
    }
    // With new records it ends when they are read.
    if (isDataUpdated && !isSearchRequest) return;
    this.end();
    if (server === 'failed' && !collection.length) this.#list.status.showNotice('list-error');
    else this.#list.setNoRecLabelVisible(!collection.length);
  }

  #start(): void {
    if (this.isRunning) return;
    this.isRunning = true;
    this.#timer = setTimeout(() => {
      this.#isShown = true;
      app.syncAlertManager.onSyncStart('read', this.#list.collection, { backgroundFetch: true });
    }, PATIENCE);
  }

  end(): void {
    clearTimeout(this.#timer);
    this.isRunning = false;
    if (!this.#isShown) return;
    this.#isShown = false;
    app.syncAlertManager.onSyncSuccess('read', this.#list.collection, { backgroundFetch: true });
  }
}
