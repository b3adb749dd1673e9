import { logError, logProd } from '../../app/logger';
import { untilIdle } from '../../app/utils/page';
import { app } from '../../framework/app';
import { addCrashReportBreadcrumb } from '../../framework/breadcrumbs';
import type { DataManager } from '../../framework/records/data-manager';
import { type DeviceDatabase, openDatabase } from '../../plugins/sql-database';
import { BulkLoader } from '../bulk/bulk-loader';
import { OfflineCleanUp } from '../offline-clean-up';
import { buildOfflineLayers, type OfflineLayers } from '../offline-layers';
import type { OfflineMode } from '../offline-mode';
import { OfflineBean, OfflineBeanCollection, OfflineMixedBeanCollection } from '../offline-records';
import { prepareTables } from '../prepare-tables';
import { StatusMonitor } from '../status-monitor';
import { OfflineError } from '../storage/offline-error';
import type { Deletion } from '../storage/offline-storage';
import { ENCRYPTED_KEY } from '../storage/sql-storage-setup';
import { DatabaseKeeper } from './database-keeper';

declare module '../../framework/event-hub' {
  interface AppEvents {
    'offline:toggled': [isOn: boolean];
  }
}

/** Opens the records on the device. The app doesn't use them before `enter`. */
export async function openOfflineSession(): Promise<OfflineSession> {
  const { appId, env, offline } = app.config;
  logProd('Initializing offline storage');
  try {
    const options = { name: `${appId}-${env}`, encrypt: offline.dbEncryptionEnabled };
    return new OfflineSession(await openDatabase(options));
  } catch (error) {
    logError('Storage unavailable', error);
    throw OfflineError.StorageUnavailableError;
  }
}

/** A session of offline mode: while it runs, the device answers requests between the app and the server. */
export class OfflineSession {
  readonly #database: DeviceDatabase;
  readonly #layers: OfflineLayers;
  readonly #monitor: StatusMonitor;
  readonly #bulkLoader: BulkLoader;
  /** Decides whether the stored data may be deleted. */
  readonly keeper: DatabaseKeeper;
  /** Sends the app's requests directly to the server again. */
  #leave?: () => void;
  #hasWifi = false;

  constructor(database: DeviceDatabase) {
    this.#database = database;
    this.#layers = buildOfflineLayers({
      database,
      cache: app.cache,
      files: app.localFileStore,
      server: app.api.serverRequests,
      guardStorage: (storage) => app.errorEmulator?.guardStorage(storage) ?? storage,
      ping: (action, callbacks) => app.api.ping(action, callbacks),
    });
    this.#monitor = new StatusMonitor(this.#layers);
    this.#bulkLoader = new BulkLoader(this.#layers.bulkDownload, this.#layers.storage.space);
    this.keeper = new DatabaseKeeper(this.#layers);
  }

  get isDamaged(): boolean {
    return this.#layers.storage.setup.isDamaged;
  }

  /** Replaces damaged records by empty tables. Returns false if the user doesn't want to lose the changes in them. */
  async startOver(): Promise<boolean> {
    try {
      await this.prepareDb({});
    } catch (error) {
      if (error !== OfflineError.UnsentChangesError) throw error;
      if (!(await this.keeper.confirmLoss())) return false;
      await this.prepareDb({ withChanges: true });
    }
    return true;
  }

  /** Updates the tables to the metadata, and encrypts them if they aren't yet. */
  async prepareDb(startOver?: Deletion): Promise<void> {
    logProd('Preparing offline database');
    addCrashReportBreadcrumb('offline.preparedb');
    await prepareTables(this.#layers, { beforeRebuild: () => this.#bulkLoader.reset(), startOver });
    await this.#encrypt();
    app.events.off('app:view:ready', this.#finishTables);
    app.events.once('app:view:ready', this.#finishTables);
    this.#bulkLoader.update();
    // A sync of the app has stopped it.
    if (this.#leave) this.#layers.syncManager.start();
  }

  async #encrypt(): Promise<void> {
    const isWanted = app.config.offline.dbEncryptionEnabled && !app.cache.has(ENCRYPTED_KEY);
    if (!isWanted || !this.#database.canEncrypt) return;
    app.events.trigger('offline:encryption:start');
    // Give the browser time to draw the message that explains the wait.
    await new Promise((resolve) => setTimeout(resolve));
    try {
      await this.#database.encrypt();
    } catch (error) {
      logError('Failed to encrypt offline storage. ', error);
      app.events.trigger('offline:encryption:complete', OfflineError.EncryptionFailedError);
      throw OfflineError.EncryptionFailedError;
    }
    app.cache.set(ENCRYPTED_KEY, true);
    app.events.trigger('offline:encryption:complete');
  }

  /** Starts to answer requests from the device, and to exchange changes with the server. */
  enter(mode: OfflineMode): void {
    const { api, data } = app;
    const { beanModel, beanCollection, mixedBeanCollection } = data;
    const setClasses = (
      classes: Pick<DataManager, 'beanModel' | 'beanCollection' | 'mixedBeanCollection'>,
    ) => {
      Object.assign(data, classes);
      data.reset();
      data.declareModels();
    };
    setClasses({
      beanModel: OfflineBean,
      beanCollection: OfflineBeanCollection,
      mixedBeanCollection: OfflineMixedBeanCollection,
    });
    api.recordRequests = this.#layers.requests;
    mode.enter(this.#layers);
    this.#hasWifi = app.network.type === 'wifi';
    this.#layers.syncManager.start();
    this.#monitor.start();
    app.augment('bulkLoader', this.#bulkLoader);
    app.augment('offlineCleanUp', new OfflineCleanUp(this.#layers.storage.space));
    this.#bulkLoader.start();
    // Counting all records at once would delay those of the first screen.
    app.events.once('offline:api:read:success', this.#cleanUp);
    app.events.on('network:changed', this.#catchUp);
    this.#leave = () => {
      app.events.off('offline:api:read:success', this.#cleanUp);
      app.events.off('app:view:ready', this.#finishTables);
      app.events.off('network:changed', this.#catchUp);
      addCrashReportBreadcrumb('offline.uninitialize');
      this.#bulkLoader.stop();
      this.#monitor.stop();
      mode.leave();
      api.recordRequests = api.serverRequests;
      setClasses({ beanModel, beanCollection, mixedBeanCollection });
    };
  }

  /** Sync as soon as the connection is back. Wi-Fi may also carry the files that got no answer before. */
  readonly #catchUp = (): void => {
    const hadWifi = this.#hasWifi;
    this.#hasWifi = app.network.type === 'wifi';
    if (this.#hasWifi && !hadWifi) this.#layers.storage.log.endRests();
    this.#layers.push.endRest();
    this.#layers.syncManager.sync();
  };

  /** Not before the first screen is shown, but without waiting for the server: the user may search the device next. */
  readonly #finishTables = async (): Promise<void> => {
    await untilIdle();
    await this.#layers.storage.setup.finish();
  };

  /** Asks the questions again that the user has closed without an answer. */
  askAgain(): void {
    this.#layers.push.questions.askAgain();
  }

  /** The user comes back: shows refused changes again, and looks for the server. */
  remind(): void {
    this.#monitor.lookAgain();
    this.#monitor.showStateAlert({ isRepeated: true });
    this.#cleanUp();
  }

  /** Makes room for further records, but never during a download. It covers the screen, and tells the user the first time. */
  readonly #cleanUp = async (): Promise<void> => {
    await app.interruptions.untilFree();
    if (this.#bulkLoader.getState().state === 'idle') app.offlineCleanUp?.cleanUp();
  };

  /**
   * Ends offline mode. The stored data stays, unless `dropStorage` is set. Unsent changes prevent that, unless
   * `withChanges` is set. Returns whether the data still exists.
   */
  async close({ dropStorage = false, withChanges = false } = {}): Promise<boolean> {
    this.#layers.syncManager.stop();
    this.#leave?.();
    this.#leave = undefined;
    let isKept = !dropStorage;
    try {
      if (dropStorage) isKept = !(await this.#layers.storage.setup.drop({ withChanges }));
    } finally {
      if (!isKept) {
        this.#bulkLoader.reset();
        app.cache.cut(ENCRYPTED_KEY);
      }
      this.#layers.close();
    }
    return isKept;
  }
}
