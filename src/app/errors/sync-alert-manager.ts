import { app } from '../../framework/app';
import type { AlertOptions } from '../../framework/components/alert-manager';
import { BeanCollection } from '../../framework/records/bean-collection';

declare module '../../framework/app' {
  interface Services {
    syncAlertManager: SyncAlertManager;
  }
}

/** Labels by what is done with a record. */
type Labels = Partial<Record<string, string>>;

/** What the alerts need to know of the record or collection that a request is for. */
export interface SyncAlertTarget {
  /** The device can't answer its reads. */
  offlineReadDisabled?: boolean;
  /** Labels of its own in place of the common ones: "inProgress" and "finished". */
  syncLabels?: Partial<Record<string, Labels>> | null;
}

/** Options of a request as far as they matter to its alerts. */
export interface SyncAlertOptions {
  requestFinished?: boolean;
  /** Takes the place of the common text; null for none. */
  message?: string | null;
  hasCustomSuccessAlert?: boolean;
  /** Nobody waits for the request. */
  backgroundSync?: boolean;
  /** The device has answered, and asks the server for news. */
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

const ALERT_OPTIONS: Record<'inProgress' | 'finished', AlertOptions> = {
  inProgress: { level: 'load', closeable: false, autoClose: false },
  finished: { level: 'success', autoClose: true },
};

const READING = 'DATA_READING';
const UPDATING = 'DATA_UPDATING';
const OVERLAY = 'data:sync';

/** Tells the user that something is being loaded, saved or deleted, and covers the app meanwhile. */
export class SyncAlertManager {
  /** How many requests run of which an alert tells. */
  readInProgress = 0;
  updateInProgress = 0;
  #isPaused = false;
  /** The options of the requests whose start was heard. */
  readonly #heard = new WeakSet<SyncAlertOptions>();

  /** Follows the requests. Any of them that fails takes the alerts down, whether it had one or not. */
  init(): void {
    const onStart = (method: string, target: SyncAlertTarget, options: SyncAlertOptions) => {
      if (this.#isPaused) return;
      this.#heard.add(options);
      this.onSyncStart(method, target, options);
    };
    // A request that was on its way before a pause still has an alert to take down.
    const onSuccess = (method: string, target: SyncAlertTarget, options: SyncAlertOptions) => {
      if (this.#heard.has(options)) this.onSyncSuccess(method, target, options);
    };
    const onError = (method: string) => this.onSyncError(method);
    app.events.on('data:sync:start', onStart).on('data:fetch:start', onStart);
    app.events.on('data:sync:success', onSuccess).on('data:fetch:success', onSuccess);
    app.events.on('data:sync:error', onError).on('data:sync:abort', onError).on('data:fetch:error', onError);
  }

  onSyncStart(...request: SyncRequest): void {
    if (!isToldOf(...request)) return;
    this.showSyncAlert(...request);
    this.#count(request[0], 1);
  }

  /** The last of several requests that run at once says how they ended. */
  onSyncSuccess(...request: SyncRequest): void {
    if (!isToldOf(...request)) return;
    const [method, target, options] = request;
    if (this.#count(method, -1) === 0) {
      this.showSyncAlert(method, target, { ...options, requestFinished: true });
    }
  }

  onSyncError(method: string): void {
    this.#count(method, -1);
    this.hideSyncAlert();
  }

  #count(method: string, change: number): number {
    const counter = method === 'read' ? 'readInProgress' : 'updateInProgress';
    this[counter] = Math.max(0, this[counter] + change);
    return this[counter];
  }

  /** Shows how a request stands: running, or finished. */
  showSyncAlert(method: string, target?: SyncAlertTarget, options: SyncAlertOptions = {}): void {
    const { requestFinished, backgroundFetch, hasCustomSuccessAlert } = options;
    if (requestFinished) this.hideSyncAlert();
    else if (!backgroundFetch && !(method === 'read' && target instanceof BeanCollection)) this.showOverlay();
    if (!requestFinished || !hasCustomSuccessAlert) showAlert(method, target, options);
  }

  /** Takes down what says that something runs. That something was saved may still be read. */
  hideSyncAlert(): void {
    this.hideOverlay();
    if (app.alert.get(UPDATING)?.level !== 'success') app.alert.dismiss(UPDATING);
    app.alert.dismiss(READING);
  }

  /** Changes the text of the alert on show while the request goes on. */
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

  /** One alert stands for all requests until `resume`. */
  pause(...request: SyncRequest): void {
    this.#isPaused = true;
    this.onSyncStart(...request);
  }

  /** Ends the batch, and says so unless a part of it has failed: then nothing of it runs any more. */
  resume(method: string, target?: SyncAlertTarget, failure?: unknown, options?: SyncAlertOptions): void {
    this.#isPaused = false;
    if (failure) this.onSyncError(method);
    else this.onSyncSuccess(method, target, options);
  }
}

/** Of what nobody waits for, and what the device answers at once, the user hears nothing. */
function isToldOf(method: string, target?: SyncAlertTarget, options: SyncAlertOptions = {}): boolean {
  const { backgroundSync, backgroundFetch } = options;
  const isOfflineRead =
    app.offlineEnabled && method === 'read' && !backgroundFetch && !target?.offlineReadDisabled;
  return !backgroundSync && !isOfflineRead;
}

function showAlert(method: string, target: SyncAlertTarget | undefined, options: SyncAlertOptions): void {
  const action = getAction(method, options);
  const state = options.requestFinished ? 'finished' : 'inProgress';
  const { message = target?.syncLabels?.[state]?.[action] ?? LABELS[state][action] } = options;
  if (!message) return;
  const key = action === 'read' ? READING : UPDATING;
  const stateOptions = ALERT_OPTIONS[state];
  app.alert.show(key, {
    ...stateOptions,
    messages: app.lang.get(message),
    // An alert on show keeps its text, and "Saved" would stand for the next save.
    forceUpdate: app.alert.get(key)?.level !== stateOptions.level,
  });
}

function getAction(method: string, { relate, backgroundFetch }: SyncAlertOptions): string {
  if (backgroundFetch) return 'backgroundFetch';
  return method === 'delete' && relate ? 'unlink' : method;
}
