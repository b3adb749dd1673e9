import { difference, omitBy, pickBy } from 'lodash-es';
import { logError } from '../../app/logger';
import { openSetupScreen } from '../../app/start-up/setup-screen';
import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import { Emitter } from '../../framework/emitter';
import type { OfflineStatus } from '../offline-mode';
import { getReferenceModules } from '../offline-modules';
import type { StorageSpace } from '../storage/offline-storage';
import { createBucket, createCompleteBucket } from './buckets';
import type { BulkDownload } from './bulk-download';
import type { Bucket, DownloadState } from './download-state';

declare module '../../framework/app' {
  interface Services {
    /** Undefined until offline mode has started for the first time. */
    bulkLoader?: BulkLoader;
  }
}

/** The state of the download. "paused_by_connection" also applies while the app is in the background. */
export type BulkLoaderState =
  | { state: 'working'; module: string | null; count: number }
  | { state: 'idle' | 'paused_by_user' | 'paused_by_connection' };

const SETUP_SHOWN = 'offline:bulkload:driver:setupShown';
const ALLOW_CELLULAR = 'offline:bulkload:driver:allowCellular';

/** Decides what is downloaded to the device, and when. */
export class BulkLoader {
  readonly #download: BulkDownload;
  readonly #space: StorageSpace;
  readonly #listener = new Emitter();
  #isStarted = false;
  #hasEnded = false;
  #isInBackground = false;
  #isPauseTold = false;

  constructor(download: BulkDownload, space: StorageSpace) {
    this.#download = download;
    this.#space = space;
  }

  /** Called when offline mode starts. Nothing else waits until the progress of the last run is read. */
  async start(): Promise<void> {
    if (!app.config.offline.bulkLoad.enabled) return;
    await this.#download.load();
    if (this.#hasEnded) return;
    this.#isStarted = true;
    this.#listener.listenTo(app.events, 'offline:bulkload:progress', (step: string, about: unknown) => {
      // The next module may need Wi-Fi.
      if (step === 'page_finish') this.processChangingConnection();
      if (step === 'complete' && about === 'complete') this.#reportEnd();
    });
    this.#listener.listenTo(app.events, 'network:changed', () => this.processChangingConnection());
    this.#listener.listenTo(app.events, 'offline:cleanup:completed', () => this.#startOver());
    // The server may be reachable again even if the device has never lost its connection.
    this.#listener.listenTo(app.events, 'offline:status:update', ({ noConnection }: OfflineStatus) => {
      if (!noConnection) this.#startIfPossible();
    });
    this.update();
  }

  /** Called when offline mode ends. */
  stop(): void {
    this.#hasEnded = true;
    if (!this.#isStarted) return;
    this.#isStarted = false;
    this.#listener.stopListening();
    this.#download.stop();
  }

  /** Called after the stored records were deleted. The user is offered the download again. */
  reset(): void {
    app.loginManager.removeSetting(SETUP_SHOWN);
    this.#download.clear();
  }

  // What to download

  /** Adjusts the download to new metadata, which may add and remove modules, and to new rights. */
  update(): void {
    if (!this.#isStarted) return;
    this.#download.followMetadata();
    const opened = this.#download.followRights();
    this.#addReferences();
    this.#removeModules();
    this.#addModules();
    this.#addOpened(opened);
    this.processChangingConnection();
  }

  #removeModules(): void {
    const { queue, status } = this.#download.state;
    const isGone = (module: string) =>
      !app.metadata.getModule(module) || !app.offline?.isModuleOfflineEnabled(module);
    this.#download.update({
      queue: queue.map((bucket) => ({
        ...bucket,
        modules: bucket.modules.filter(({ name }) => !isGone(name)),
      })),
      status: omitBy(status, (_progress, module) => isGone(module)),
    });
  }

  /** Adds the modules that others refer to: at first all, later those with new fields. */
  #addReferences(): void {
    const queued = listModules(this.#download.state.queue.filter(({ name }) => name === 'initial'));
    const bucket = createBucket(
      'initial',
      (module) => !queued.includes(module) && this.#download.isOutdated(module),
    );
    if (bucket.modules.length) this.#download.enqueue(bucket);
  }

  /** Adds modules that the user had downloaded only in part. Those that others refer to are in the queue already. */
  #addOpened(opened: string[]): void {
    const others = difference(opened, listModules(this.#download.state.queue), getReferenceModules());
    const bucket = createBucket('missing', (module) => others.includes(module));
    if (bucket.modules.length) this.#download.enqueue(bucket);
  }

  /** Adds new modules to an unfinished download. */
  #addModules(): void {
    const { queue, status } = this.#download.state;
    if (!queue.some(({ name }) => name === 'complete')) return;
    const known = [...Object.keys(status), ...listModules(queue)];
    const news = createBucket('complete', (module) => !known.includes(module)).modules;
    this.#download.update({
      queue: queue.map((bucket) =>
        bucket.name === 'complete' ? { ...bucket, modules: [...bucket.modules, ...news] } : bucket,
      ),
    });
  }

  /**
   * Downloads the records that concern the user, as far as the device has room for them. Returns false if that can't be
   * determined.
   */
  async queueCompleteDownload(): Promise<boolean> {
    try {
      const { count } = await this.#space.getStats();
      await this.#download.enqueue(createCompleteBucket(count, this.#download.state.status));
    } catch (error) {
      logError('Failed to count records in database while starting bulk loader complete session. ', error);
      return false;
    }
    this.#startIfPossible();
    return true;
  }

  /** A clean-up has removed records, so unfinished modules start from the beginning. */
  async #startOver(): Promise<void> {
    await this.#download.stop();
    this.#download.update({ status: {} });
    this.#startIfPossible();
  }

  // When to download

  getState(): BulkLoaderState {
    const { isWorking, module, state } = this.#download;
    if (isWorking) return { state: 'working', module, count: state.status[module ?? '']?.currentCount ?? 0 };
    if (!this.#isStarted || !state.queue.length) return { state: 'idle' };
    return { state: state.pausedByUser ? 'paused_by_user' : 'paused_by_connection' };
  }

  /** When the last download ended, and the result of each module. */
  getCache(): Pick<DownloadState, 'lastCompletedTs' | 'status'> {
    return this.#download.state;
  }

  /** Resolves when the current page is stored. */
  userPause(): Promise<void> {
    this.#download.update({ pausedByUser: true });
    return this.#download.stop();
  }

  userResume(): void {
    this.#download.update({ pausedByUser: false });
    this.#startIfPossible();
  }

  /** Called when the connection or the user's setting for mobile data has changed. */
  processChangingConnection(): void {
    if (this.#canRun()) this.#download.start();
    else if (this.#download.isWorking) this.#download.stop();
  }

  #startIfPossible(): void {
    if (this.#canRun()) this.#download.start();
  }

  #canRun(): boolean {
    const { pausedByUser, queue } = this.#download.state;
    const isStopped = !this.#isStarted || this.#isInBackground || this.#download.isOnHold || pausedByUser;
    if (isStopped || !app.api.isAuthenticated() || !app.offline?.isOfflineEnabled()) return false;
    if (app.config.scheme === 'e2e') return true;
    // The modules that others refer to are small and needed at once, so they may use mobile data.
    const { name: next = 'initial' } = queue.find(({ modules }) => modules.length) ?? {};
    return isOnline() && (next === 'initial' || isConnectionFree());
  }

  /** There is a connection, but the user doesn't allow the download to use it. */
  isWaitingForWifi(): boolean {
    return this.getState().state === 'paused_by_connection' && isOnline() && !isConnectionFree();
  }

  onAppPause(): void {
    this.#isInBackground = true;
    if (!this.#download.isWorking) return;
    const [bucket] = this.#download.state.queue;
    this.#download.stop();
    if (this.#isPauseTold || bucket?.name !== 'complete') return;
    this.#isPauseTold = true;
    const body = app.lang.get('LBL_BULK_LOAD_PAUSED_MESSAGE');
    app.deviceServices.sendLocalNotification({ id: 'bulk_loader_msg', body });
  }

  onAppResume(): void {
    this.#isInBackground = false;
    this.#startIfPossible();
  }

  // Dialogs

  /** Whether the user still has to choose whether to download records. */
  isRequired(): boolean {
    const { enabled } = app.config.offline.bulkLoad;
    const isOn = app.offlineEnabled && app.offline?.isOfflineEnabled();
    return Boolean(isOn) && enabled && !app.loginManager.getSetting(SETUP_SHOWN);
  }

  /** Offers the download on a separate screen, once per sign-in. */
  async setupBulkLoad(done = () => {}): Promise<void> {
    const view = this.isRequired() && (await app.areas.loadViewForUser('bulk-load-setup'));
    if (!view) {
      done();
      return;
    }
    openSetupScreen(view, (isWanted) => {
      app.controller.disposeDynamic();
      this.#takeChoice(isWanted);
      this.processChangingConnection();
      done();
    });
  }

  /** The app can end at any time. Until the download is stored, the user has to be asked again. */
  async #takeChoice(isWanted: boolean): Promise<void> {
    if (isWanted && !(await this.queueCompleteDownload())) return;
    app.loginManager.setSetting(SETUP_SHOWN, true);
  }

  async #reportEnd(): Promise<void> {
    await app.interruptions.untilFree();
    if (this.#hasEnded) return;
    const title = app.lang.get('LBL_BULK_LOAD_OFFLINE_RECORDS');
    const failed = pickBy(this.#download.state.status, ({ status }) => status !== 200);
    if (!Object.keys(failed).length) {
      app.dialogs.showAlert(app.lang.get('LBL_BULK_LOAD_COMPLETED_MESSAGE'), { title });
      return;
    }
    logError('Bulk Loader finished with errors. Status: ', JSON.stringify(failed));
    const isRepeated = await app.dialogs.showConfirm(app.lang.get('LBL_BULK_LOAD_ERROR_CONFIRM'), { title });
    if (isRepeated) this.queueCompleteDownload();
  }
}

function listModules(buckets: Bucket[]): string[] {
  return buckets.flatMap(({ modules }) => modules.map(({ name }) => name));
}

/** On a phone, the download needs Wi-Fi or the user's permission to use mobile data. */
function isConnectionFree(): boolean {
  return !app.isNative || app.network.type === 'wifi' || Boolean(app.loginManager.getSetting(ALLOW_CELLULAR));
}
