import { app } from '../../framework/app';
import type { AlertOptions } from '../../framework/components/alert-manager';
import { BeanCollection } from '../../framework/records/bean-collection';
import { isOnline } from '../utils/connection';

declare module '../../framework/app' {
  interface Services {
    syncAlertManager: SyncAlertManager;
  }
}

/** Labels by method, such as "read" or "update". */
type Labels = Partial<Record<string, string>>;

/** What the alerts need to know about the record or collection of a request. */
export interface SyncAlertTarget {
  /** The device can't answer its reads. */
  offlineReadDisabled?: boolean;
  /** Custom labels, in place of the common ones, for "inProgress" and "finished". */
  syncLabels?: Partial<Record<string, Labels>> | null;
}

/** The request options that matter for its alerts. */
export interface SyncAlertOptions {
  requestFinished?: boolean;
  /** Replaces the common text. Null shows no alert. */
  message?: string | null;
  hasCustomSuccessAlert?: boolean;
  /** The user isn't waiting for the request. */
  backgroundSync?: boolean;
  /** The device has already answered, and the app asks the server for newer data. */
  backgroundFetch?: boolean;
  relate?: boolean;
}

type SyncRequest = [method: string, target?: SyncAlertTarget, options?: SyncAlertOptions];

const LABELS: Record<'inProgress' | 'finished', Labels> = {
  inProgress: {
    read: 'LBL_LOADING',
    update: 'LBL_SAVING',
    create: 'LBL_SAVING',
    delete: 'LBL_DELETING',
    unlink: 'LBL_UNLINKING',
    backgroundFetch: 'LBL_OFFLINE_SERVER_FETCH',
  },
  finished: {
    update: 'LBL_SAVED',
    create: 'LBL_SAVED',
    delete: 'LBL_DELETED',
    unlink: 'LBL_UNLINKED',
  },
};

/** The same while a change waits on the device. */
const HERE: typeof LABELS = {
  ...LABELS,
  finished: { ...LABELS.finished, update: 'LBL_MOBILE_SAVED_HERE', create: 'LBL_MOBILE_SAVED_HERE' },
};

const ALERT_OPTIONS: Record<'inProgress' | 'finished', AlertOptions> = {
  inProgress: { level: 'load', closeable: false, autoClose: false },
  finished: { level: 'success', autoClose: true },
};

const READING = 'DATA_READING';
const UPDATING = 'DATA_UPDATING';
const OVERLAY = 'data:sync';

/** Tells the user that data is being loaded, saved or deleted, and covers the app in the meantime. */
export class SyncAlertManager {
  /** Number of running requests that have an alert. */
  readInProgress = 0;
  updateInProgress = 0;
  #isPaused = false;
  /** The changes of the running save that wait on the device. The file of a form only waits until it is uploaded. */
  readonly #waiting = new Set<string>();
  /** Options of the requests whose start was counted. */
  readonly #heard = new WeakSet<SyncAlertOptions>();

  /** Listens to requests. A failed request removes the alerts, even if it had none itself. */
  init(): void {
    const onStart = (method: string, target: SyncAlertTarget, options: SyncAlertOptions) => {
      if (this.#isPaused) return;
      this.#heard.add(options);
      this.onSyncStart(method, target, options);
    };
    // A request that started before a pause must still be able to remove its alert.
    const onSuccess = (method: string, target: SyncAlertTarget, options: SyncAlertOptions) => {
      if (this.#heard.has(options)) this.onSyncSuccess(method, target, options);
    };
    const onError = (method: string) => this.onSyncError(method);
    app.events.on('offline:tx:create', ({ txOptions }) => this.#waiting.add(txOptions.txId));
    app.events.on('offline:tx:delete', ({ txOptions }) => this.#waiting.delete(txOptions.txId));
    app.events.on('data:sync:start', onStart).on('data:fetch:start', onStart);
    app.events.on('data:sync:success', onSuccess).on('data:fetch:success', onSuccess);
    app.events.on('data:sync:error', onError).on('data:sync:abort', onError).on('data:fetch:error', onError);
  }

  onSyncStart(...request: SyncRequest): void {
    if (!isToldOf(...request)) return;
    this.showSyncAlert(...request);
    this.#count(request[0], 1);
  }

  /** Only the last of several parallel requests shows the result. */
  onSyncSuccess(...request: SyncRequest): void {
    if (!isToldOf(...request)) return;
    const [method, target, options] = request;
    if (this.#count(method, -1) === 0) {
      this.showSyncAlert(method, target, { ...options, requestFinished: true });
    }
  }

  onSyncError(method: string): void {
    this.#count(method, -1);
    this.#removeAlerts(method);
  }

  #count(method: string, change: number): number {
    const counter = method === 'read' ? 'readInProgress' : 'updateInProgress';
    if (method !== 'read' && change > 0 && !this[counter]) this.#waiting.clear();
    this[counter] = Math.max(0, this[counter] + change);
    return this[counter];
  }

  /** The user is waiting for a save or a deletion. */
  get isSaving(): boolean {
    return app.alert.get(UPDATING)?.level === 'load';
  }

  /** Shows whether a request is running or finished. */
  showSyncAlert(method: string, target?: SyncAlertTarget, options: SyncAlertOptions = {}): void {
    const { requestFinished, backgroundFetch, hasCustomSuccessAlert } = options;
    if (requestFinished) this.#removeAlerts(method);
    else if (!backgroundFetch && !(method === 'read' && target instanceof BeanCollection)) this.showOverlay();
    if (requestFinished && hasCustomSuccessAlert) return;
    // A save can also find its change among those that wait already.
    const isHere = this.#waiting.size > 0 || (app.offlineEnabled && !isOnline());
    showAlert(method, target, options, requestFinished && isHere ? HERE : LABELS);
  }

  /** A load can end while the user waits for a save. */
  #removeAlerts(method: string): void {
    if (method === 'read' && this.updateInProgress) app.alert.dismiss(READING);
    else this.hideSyncAlert();
  }

  /** Removes the alerts about running requests. Keeps "Saved", which the user may still be reading. */
  hideSyncAlert(): void {
    this.hideOverlay();
    if (app.alert.get(UPDATING)?.level !== 'success') app.alert.dismiss(UPDATING);
    app.alert.dismiss(READING);
  }

  /** Changes the text of the visible alert while the request is running. */
  updateCurrent(method: string, target?: SyncAlertTarget, options: SyncAlertOptions = {}): void {
    const key = method === 'read' ? READING : UPDATING;
    if (!app.alert.get(key)) return;
    app.alert.dismiss(key);
    showAlert(method, target, { ...options, requestFinished: false });
  }

  showOverlay(): void {
    app.overlayManager.show(OVERLAY);
  }

  hideOverlay(): void {
    app.overlayManager.hide(OVERLAY);
  }

  /** Shows a single alert for all requests until `resume` is called. */
  pause(...request: SyncRequest): void {
    this.#isPaused = true;
    this.onSyncStart(...request);
  }

  /** Ends the batch. Shows the success alert, or removes the alerts if a part has failed. */
  resume(method: string, target?: SyncAlertTarget, failure?: unknown, options?: SyncAlertOptions): void {
    this.#isPaused = false;
    if (failure) this.onSyncError(method);
    else this.onSyncSuccess(method, target, options);
  }
}

/** The user isn't told about background requests, nor about reads that the device answers immediately. */
function isToldOf(method: string, target?: SyncAlertTarget, options: SyncAlertOptions = {}): boolean {
  const { backgroundSync, backgroundFetch } = options;
  const isOfflineRead =
    app.offlineEnabled && method === 'read' && !backgroundFetch && !target?.offlineReadDisabled;
  return !backgroundSync && !isOfflineRead;
}

function showAlert(
  method: string,
  target: SyncAlertTarget | undefined,
  options: SyncAlertOptions,
  labels = LABELS,
): void {
  const action = getAction(method, options);
  const state = options.requestFinished ? 'finished' : 'inProgress';
  const { message = target?.syncLabels?.[state]?.[action] ?? labels[state][action] } = options;
  if (!message) return;
  const key = action === 'read' ? READING : UPDATING;
  const stateOptions = ALERT_OPTIONS[state];
  app.alert.show(key, {
    ...stateOptions,
    messages: app.lang.get(message),
    // Even if the text is the same: "Saved" closes by itself, but the alert of the next save must stay.
    forceUpdate: app.alert.get(key)?.level !== stateOptions.level,
  });
}

function getAction(method: string, { relate, backgroundFetch }: SyncAlertOptions): string {
  if (backgroundFetch) return 'backgroundFetch';
  return method === 'delete' && relate ? 'unlink' : method;
}
