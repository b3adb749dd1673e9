import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { SyncOptions } from '../../framework/records/sync-options';

/** Don't show anything if the server answers quickly. */
const PATIENCE = 500;

/** Tells the user that the app is waiting for the server after the device has answered. */
export class ServerWait {
  #timer?: ReturnType<typeof setTimeout>;
  /** The list for which the message is shown. */
  #shown?: BeanCollection;

  start(collection: BeanCollection, { endpoint, byPtr, backgroundSync }: SyncOptions): void {
    this.end();
    const isAnsweredHere = app.offlineEnabled && !collection.offlineReadDisabled && !endpoint;
    // Pull-to-refresh has its own progress indicator. Nobody waits when the app loads a list again by itself.
    if (!isAnsweredHere || byPtr || backgroundSync || !isOnline()) return;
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
