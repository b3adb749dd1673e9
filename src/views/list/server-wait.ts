import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { SyncOptions } from '../../framework/records/sync-options';

/** A server that answers at once needs no mention. */
const PATIENCE = 500;

/** Tells the user that the server is being asked, where the device has answered for it. */
export class ServerWait {
  #timer?: ReturnType<typeof setTimeout>;
  /** The list that the user is told of. */
  #shown?: BeanCollection;

  start(collection: BeanCollection, { endpoint, byPtr }: SyncOptions): void {
    this.end();
    const isAnsweredHere = app.offlineEnabled && !collection.offlineReadDisabled && !endpoint;
    // A list that is pulled down shows it by itself.
    if (!isAnsweredHere || byPtr || !isOnline()) return;
    this.#timer = setTimeout(() => {
      this.#shown = collection;
      app.syncAlertManager.onSyncStart('read', collection, { backgroundFetch: true });
    }, PATIENCE);
  }

  end(): void {
    clearTimeout(this.#timer);
    if (this.#shown) app.syncAlertManager.onSyncSuccess('read', this.#shown, { backgroundFetch: true });
    this.#shown = undefined;
  }
}
