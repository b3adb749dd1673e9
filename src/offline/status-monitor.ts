import { debounce, throttle } from 'lodash-es';
import { replaceNetworkError } from '../app/errors/error-alerts';
import { logError } from '../app/logger';
import { isOnline } from '../app/utils/connection';
import { getLabelText } from '../app/utils/label-text';
import { HttpError } from '../framework/api/http-error';
import { type RequestEvent, requestEvents } from '../framework/api/request-events';
import { app } from '../framework/app';
import type { AppEvents } from '../framework/event-hub';
import { isServerAddress } from '../framework/utils/urls';
import type { OfflineLayers } from './offline-layers';
import { type OfflineStatus, State } from './offline-mode';
import { PASSING_ERRORS } from './sql/log-row';

const DEFAULT_PERIOD = 10_000;

/** Many changes can come and go at once, so they are counted together. The user can also let refused ones be sent again. */
const CHANGE_EVENTS = ['offline:tx:create', 'offline:tx:delete', 'offline:data:sync:success'] as const;
const PATIENCE = 250;

/** If the same request fails each time, loading everything again won't help it. */
const RELOAD_PAUSE = 60_000;

/** The first questions to a server that can't be reached come quickly. After that, the pause grows. */
const QUICK_QUESTIONS = 3;
const LONGEST_PAUSE = 60_000;

const ALERT = 'offline_state';

/**
 * The alerts for waiting changes without and with a connection, until the app has synced, for a server that refuses everything,
 * for conflicts, for refused changes, and for a full device.
 */
const WAITING = {
  level: 'warning',
  label: 'WARN_MOBILE_INTERNET_UNAVAILABLE_AND_UNSYNCED_TRANSACTIONS',
} as const;
const SENDING = { level: 'warning', label: 'WARN_OFFLINE_CHANGES_SOON_SENT' } as const;
const HELD = { level: 'warning', label: 'WARN_OFFLINE_CHANGES_HELD' } as const;
const CLOSED = { level: 'warning', label: 'WARN_OFFLINE_SERVER_CLOSED' } as const;
const CONTESTED = { level: 'warning', label: 'ERR_OFFLINE_SYNC_CONFLICT' } as const;
const REFUSED = {
  level: 'error',
  label: 'ERR_MOBILE_INTERNET_UNAVAILABLE_AND_TRANSACTION_ERRORS',
} as const;
const FULL = { level: 'error', label: 'ERR_OFFLINE_OUT_OF_SPACE' } as const;

/** Checks the status of the records on the device every few seconds, and tells the user when changes wait. */
export class StatusMonitor {
  readonly #layers: Pick<OfflineLayers, 'storage' | 'server' | 'syncManager'>;
  #timer?: ReturnType<typeof setInterval>;
  /** The last request didn't reach the server, even if the device says that it is connected. */
  #isServerLost = false;
  /** The device is connected again, but no request has reached the server yet. */
  #isConnecting = false;
  /** A request didn't reach the server, so a screen may lack its content. */
  #isContentMissing = false;
  /** The addresses whose last request didn't reach the server. */
  readonly #unreached = new Set<string>();
  #isAsking = false;
  /** How often the server was asked since the last news about the connection. */
  #questions = 0;
  /** How many checks the next question waits for. */
  #checksToSkip = 0;
  /** What the last alert was about. */
  #notice?: ReturnType<typeof chooseNotice>;
  readonly #updateSoon = debounce(() => this.update(), PATIENCE);
  readonly #loadMissing = throttle(() => app.events.trigger('network:changed'), RELOAD_PAUSE, {
    trailing: false,
  });

  constructor(layers: Pick<OfflineLayers, 'storage' | 'server' | 'syncManager'>) {
    this.#layers = layers;
  }

  start(): void {
    requestEvents.addEventListener('ajaxComplete', this.#followConnection);
    app.events.on('network:changed', this.#followNetwork);
    app.events.on('offline:tx:error', this.#announceRefusal);
    const { debug, monitorTimeout = DEFAULT_PERIOD } = app.config.offline;
    if (!debug.monitorStatus) return;
    for (const name of CHANGE_EVENTS) app.events.on(name, this.#updateSoon);
    // Counting at once would delay the first screen's records.
    this.#updateSoon();
    this.#timer = setInterval(() => {
      if (this.#checksToSkip > 0) this.#checksToSkip -= 1;
      else this.#lookForServer();
      this.update();
    }, monitorTimeout);
  }

  stop(): void {
    requestEvents.removeEventListener('ajaxComplete', this.#followConnection);
    app.events.off('network:changed', this.#followNetwork);
    app.events.off('offline:tx:error', this.#announceRefusal);
    for (const name of CHANGE_EVENTS) app.events.off(name, this.#updateSoon);
    this.#updateSoon.cancel();
    this.#loadMissing.cancel();
    clearInterval(this.#timer);
    app.alert.dismiss(ALERT);
    // The next user has changes of their own.
    for (const { label } of [WAITING, SENDING, HELD, CLOSED, CONTESTED, REFUSED, FULL])
      app.alert.showAgain(label);
  }

  /** Determines the current status, and announces it. */
  async update(): Promise<void> {
    const { storage, server, syncManager } = this.#layers;
    const counts = await storage.log
      .countTransactions()
      .catch((error) => logError('Failed to count transactions: ', error));
    // Offline mode may have ended in the meantime.
    if (!app.offline?.status) return;
    const status = {
      ...counts,
      noConnection: this.#isServerLost || !isOnline(),
      isConnecting: this.#isConnecting,
      isServerClosed: server.isRefused,
      isHeld: syncManager.isHeld,
      isSyncing: syncManager.isSyncing(),
      lastSyncTs: syncManager.lastSyncTs,
      isOutOfSpace: storage.space.isOutOfSpace,
    };
    app.offline.status = { ...status, state: judge(status) };
    this.showStateAlert();
    app.events.trigger('offline:status:update', app.offline.status);
  }

  /**
   * Shows each alert once per run of the app. Errors are repeated when the user returns, and when another change is
   * refused.
   */
  showStateAlert({ isRepeated = false } = {}): void {
    const { status } = app.offline ?? {};
    const notice = status ? chooseNotice(status) : undefined;
    // The last alert no longer applies, even if this one was shown before and isn't repeated.
    if (!notice || notice !== this.#notice) app.alert.dismiss(ALERT);
    this.#notice = notice;
    if (!status || !notice) return;
    // This alert takes the place of "Saved", which is about to come.
    if (app.syncAlertManager.isSaving) {
      this.#updateSoon();
      return;
    }
    const { level, label } = notice;
    const alert = app.alert.show(ALERT, {
      level,
      messages: getLabelText(label),
      link: status.totalTransactions
        ? { text: app.lang.get('LBL_OFFLINE_SHOW_CHANGES'), href: '#Offline/TxLog' }
        : undefined,
      // Another change may have been refused since the last alert.
      forceUpdate: true,
      uid: isRepeated && level === 'error' ? undefined : label,
    });
    if (!alert || notice.level === 'error' || notice === CONTESTED) return;
    app.alert.dismissAll('success');
    if (status.noConnection) replaceNetworkError();
  }

  readonly #announceRefusal = ({ errorCode }: AppEvents['offline:tx:error'][0]): void => {
    if (PASSING_ERRORS.includes(String(errorCode))) return;
    app.alert.showAgain(REFUSED.label);
    this.#updateSoon();
  };

  /** Only the CRM's own answers count. On some Wi-Fis, a sign-in page answers all requests. */
  readonly #followConnection = (event: Event): void => {
    const { request, response, textStatus } = (event as RequestEvent).detail ?? {}; // the app's own event has this type
    if (!request || textStatus === 'abort' || !isServerAddress(request.url)) return;
    const isLost = textStatus !== 'success' && !new HttpError({ xhr: response }, textStatus).isFromCrm;
    const isNews = this.#isConnecting || isLost !== this.#isServerLost;
    this.#isServerLost = isLost;
    this.#isConnecting = false;
    this.#noteMissing(request.url, isLost);
    if (isNews) this.#updateSoon();
  };

  #noteMissing(url: string, isLost: boolean): void {
    const [address = ''] = url.split('?');
    const wasLost = this.#unreached.delete(address);
    // While the app syncs, no screen is open.
    if (!isLost || app.tarvo._isSyncing) return;
    this.#unreached.add(address);
    this.#isContentMissing = true;
    // Another request is lost now, so this is another outage.
    if (wasLost) return;
    this.#loadMissing.cancel();
    this.#hurry();
  }

  /**
   * The device doesn't report a new connection when the user has signed in to the Wi-Fi, or when the server is back. So
   * ask the server until it answers, and then let the app load what is missing.
   */
  async #lookForServer(): Promise<void> {
    if (this.#isAsking || !isOnline() || !(this.#isServerLost || this.#isContentMissing)) return;
    this.#isAsking = true;
    this.#questions += 1;
    this.#checksToSkip = choosePause(this.#questions);
    await this.#layers.server.getServerTime().catch(() => {});
    this.#isAsking = false;
    // The server doesn't answer a small request either, so load everything as soon as it does.
    if (this.#isServerLost) this.#loadMissing.cancel();
    else if (this.#isContentMissing) this.#loadMissing();
  }

  /** The server may be reachable again, for example after the user has signed in to the Wi-Fi. */
  lookAgain(): void {
    this.#hurry();
    // An earlier question may never be answered.
    this.#isAsking = false;
    this.#lookForServer();
  }

  #hurry(): void {
    this.#questions = 0;
    this.#checksToSkip = 0;
  }

  /** Send a request to the server. Otherwise the last failure would count for the new connection too. */
  readonly #followNetwork = (): void => {
    this.#isConnecting = isOnline() && this.#isServerLost;
    this.#isContentMissing = false;
    if (this.#isConnecting) this.lookAgain();
    this.update();
  };
}

/**
 * The number of checks to skip before the next question. Thousands of phones could keep a server down, so they ask less and
 * less often, and not all at the same time.
 */
function choosePause(questions: number): number {
  const { monitorTimeout = DEFAULT_PERIOD } = app.config.offline;
  const checks = Math.min(2 ** (questions - QUICK_QUESTIONS), LONGEST_PAUSE / monitorTimeout);
  return Math.floor(checks * (1 - Math.random() / 4));
}

function chooseNotice({
  isOutOfSpace,
  failedTransactions,
  totalTransactions,
  areAllContested,
  isServerClosed,
  noConnection,
  isHeld,
}: OfflineStatus) {
  if (isOutOfSpace) return FULL;
  if (failedTransactions) return REFUSED;
  if (!totalTransactions) return undefined;
  if (areAllContested) return CONTESTED;
  if (isServerClosed) return CLOSED;
  if (noConnection) return WAITING;
  return isHeld ? HELD : SENDING;
}

function judge({
  failedTransactions,
  totalTransactions,
  noConnection,
  isOutOfSpace,
}: Omit<OfflineStatus, 'state'>): OfflineStatus['state'] {
  if (failedTransactions || isOutOfSpace) return State.ERROR;
  return noConnection || totalTransactions ? State.WARNING : State.OK;
}
