import { logError, logProd } from '../app/logger';
import { Stores } from '../app/stores/settings-store';
import { isOnline } from '../app/utils/connection';
import { HttpError } from '../framework/api/http-error';
import { app } from '../framework/app';
import { addCrashReportBreadcrumb } from '../framework/breadcrumbs';
import { exclusive } from '../framework/utils/exclusive';
import { SerialQueue } from '../framework/utils/serial-queue';
import type { OfflineMode, OfflineStatus } from './offline-mode';
import type { OfflineSession } from './session/offline-session';
import { OfflineError } from './storage/offline-error';

declare module '../framework/app' {
  interface Services {
    offlineProvider?: OfflineProvider;
  }
}

const USER_SWITCH = { store: Stores.SETTINGS, name: 'offlineEnabled' } as const;

/** The phone's error code for a database that it can't use. */
const UNUSABLE = '5';

/** After this time away, in milliseconds, the user is asked again what they have left open. */
const LONG_ABSENCE = 3_600_000;

/** Turns offline mode on and off. Its main code is only loaded when it is needed. */
export class OfflineProvider {
  readonly #mode: OfflineMode;
  readonly #queue = new SerialQueue();
  #session?: OfflineSession;
  /** When the user left the app. Not set while they use it. */
  #leftAt?: number;

  constructor(mode: OfflineMode) {
    this.#mode = mode;
  }

  /** Reads the user's setting for offline mode. */
  updateOfflineUserSetting(): void {
    this.#mode.userEnabled = app.settingsStore.getSetting(USER_SWITCH) ?? true;
  }

  /** Loads the code of offline mode while the phone opens its database. Almost every phone uses it. */
  loadCode(): void {
    // If this fails, the start loads it again and reports the error.
    if (app.isNative) app.areas.load('offline').catch(() => {});
  }

  /**
   * Starts offline mode if it is enabled, or updates it to new metadata. If it was disabled, deletes all stored data as
   * soon as the server has all changes.
   */
  start(): Promise<void> {
    addCrashReportBreadcrumb('offline.start');
    return this.#queue.run(() => this.#start());
  }

  /**
   * Ends offline mode. The stored data stays for the next start, unless `dropStorage` is set; then the user has agreed
   * to lose the changes that can't be sent.
   */
  stop({ dropStorage = false } = {}): Promise<void> {
    addCrashReportBreadcrumb('offline.stop');
    return this.#queue.run(async () => {
      if (dropStorage) await this.#drop();
      else if (this.#session) await this.#end(this.#session);
    });
  }

  /** Sends the waiting changes before the user signs out. Returns false if some remain and the user decides to stay. */
  async confirmSignOut(): Promise<boolean> {
    return (await this.#session?.keeper.confirmSignOut()) ?? true;
  }

  async #start(): Promise<void> {
    // Without a user there is nothing to show, and the last user's changes wait until they sign in again.
    if (!app.api.isAuthenticated()) return;
    this.updateOfflineUserSetting();
    const isWanted = this.#mode.isOfflineEnabled();
    if (!isWanted && !this.#session && !this.#mode.storageExists()) return;
    const isNew = !this.#session;
    const session = this.#session ?? (await this.#open());
    if (isNew && !(await this.#use(session, () => session.keeper.takeOver()))) {
      await session.close();
      await app.loginManager.logout({ clear: true, isForced: true });
      return;
    }
    if (!isWanted && !(await session.keeper.hasUnsentChanges())) {
      await this.#end(session, { dropStorage: true });
      return;
    }
    if (isNew) this.#mode.restoreExplicitlyOffline();
    await this.#use(session, () => session.prepareDb());
    if (isNew) this.#enter(session);
  }

  /** Called when the phone has met damage in the records that it uses. Without a connection, the others are better than none. */
  repair(): Promise<void> {
    return this.#queue.run(async () => {
      const session = this.#session;
      if (!session?.isDamaged || !isOnline()) return;
      // The changes may still be readable.
      await session.keeper.send();
      await session.startOver();
    });
  }

  async #use<Result>(session: OfflineSession, work: () => Promise<Result>): Promise<Result> {
    try {
      return await this.#useOrRepair(session, work);
    } catch (error) {
      await this.#giveUp(session, error);
      throw error;
    }
  }

  async #useOrRepair<Result>(session: OfflineSession, work: () => Promise<Result>): Promise<Result> {
    try {
      return await work();
    } catch (error) {
      const isRepairable = error === OfflineError.DamagedError && this.#mode.isOfflineEnabled();
      if (isRepairable && (await session.startOver())) return work();
      throw error;
    }
  }

  #enter(session: OfflineSession): void {
    this.#session = session;
    session.enter(this.#mode);
    app.events.on('offline:status:update', this.#followChanges);
    app.events.trigger('offline:toggled', true);
    logProd('Offline started');
    addCrashReportBreadcrumb('offline.onstarted');
    this.#offerReconnect();
  }

  /** When offline mode is disabled, it stays on until the last changes are sent. */
  readonly #followChanges = ({ totalTransactions }: OfflineStatus): void => {
    if (totalTransactions === 0 && !this.#mode.isOfflineEnabled()) this.start().catch(logError);
  };

  async #open(): Promise<OfflineSession> {
    const { openOfflineSession } = await app.areas.load('offline');
    try {
      return await openOfflineSession();
    } catch (error) {
      if (error instanceof OfflineError) app.events.trigger('offline:failure', error);
      throw error;
    }
  }

  /**
   * The records can't be used. If changes are unsent, or if only the server or some space was missing, keeps the data so
   * that the next start can try again. Otherwise deletes it and turns offline mode off. It's also off when the user keeps
   * damaged records, until they turn it on again.
   */
  async #giveUp(session: OfflineSession, error: unknown): Promise<void> {
    const isDamaged = error === OfflineError.DamagedError;
    const isDeclined = isDamaged && this.#mode.isOfflineEnabled();
    const isPassing = error instanceof HttpError || error === OfflineError.OutOfSpaceError;
    const isKept = isDamaged || isPassing || (await session.keeper.hasUnsentChanges());
    await this.#end(session, { dropStorage: !isKept }).catch(logError);
    if (isDeclined || !isKept) app.settingsStore.setSetting({ ...USER_SWITCH, value: false });
    if (error instanceof OfflineError && error.code === UNUSABLE) {
      app.events.trigger('offline:failure', OfflineError.StorageUnavailableError);
    }
  }

  async #drop(): Promise<void> {
    const session = this.#session ?? (await this.#open());
    await session.keeper.send();
    await this.#end(session, { dropStorage: true, withChanges: true });
  }

  async #end(
    session: OfflineSession,
    options?: { dropStorage: boolean; withChanges?: boolean },
  ): Promise<void> {
    this.#session = undefined;
    app.events.off('offline:status:update', this.#followChanges);
    try {
      const isKept = await session.close(options);
      // The user has made a change at the last moment, so the storage stays.
      if (isKept && options?.dropStorage) this.start().catch(logError);
    } finally {
      this.#mode.explicitlyOffline = false;
      app.events.trigger('offline:toggled', false);
      logProd('Offline stopped');
    }
  }

  // App events

  onAppPause(): void {
    this.#leftAt = Date.now();
  }

  /** Called each time the user returns to the app, even if they have only taken a photo. */
  onAppResume(): void {
    // The phone's clock may have been set back meanwhile.
    const absence = Math.abs(Date.now() - (this.#leftAt ?? Date.now()));
    this.#leftAt = undefined;
    if (!app.api.isAuthenticated() || !this.#session) return;
    this.#session.remind();
    if (absence > LONG_ABSENCE) this.#session.askAgain();
    app.interruptions.untilFree().then(this.#offerReconnect);
  }

  /** Asks users who chose to work offline once a day whether they want to go back online. */
  readonly #offerReconnect = exclusive(async () => {
    if (!this.#mode.isReconnectPromptDue()) return;
    let staysOffline = false;
    await app.dialogs.showConfirm(app.lang.get('LBL_ALWAYS_OFFLINE_MODE_ENABLED_PROMPT'), {
      buttonLabels: [app.lang.get('LBL_STAY_OFFLINE'), app.lang.get('LBL_RECONNECT')],
      callback: (button) => {
        staysOffline = button === 1;
      },
    });
    if (staysOffline) this.#mode.setReconnectPromptDateSetting();
    else this.#mode.explicitlyOffline = false;
  });
}
