import { logError } from '../app/logger';
import { Stores } from '../app/stores/settings-store';
import { app } from '../framework/app';
import { addCrashReportBreadcrumb } from '../framework/breadcrumbs';
import { getTimestamp } from '../framework/utils';
import { exclusive } from '../framework/utils/exclusive';
import { OfflineError } from './storage/offline-error';
import type { StorageSpace, StorageStats } from './storage/offline-storage';
import { getModuleLimit } from './storage/sql-storage-space';

declare module '../framework/app' {
  interface Services {
    /** Missing until offline mode has started for the first time. */
    offlineCleanUp?: OfflineCleanUp;
  }
}

declare module '../framework/event-hub' {
  interface AppEvents {
    'offline:cleanup:completed': [modules: CrowdedModule[]];
  }
}

/** A module with more records than its limit. */
export interface CrowdedModule {
  moduleName: string;
  recordsCount: number;
}

const OVERLAY = 'offline:cleanup';
const ALERT = 'db_cleanup';
const DAY = 86_400_000;

/** Set once the user was told that older records are removed. */
const CONFIRMED = { store: Stores.LAST_STATE, name: 'offline:cleanup:confirmed' };

/** Limits the number of records on the device, and shows the user when it removes some. */
export class OfflineCleanUp {
  readonly #space: StorageSpace;
  /** The last clean-up has failed because even that takes some space. */
  #isStuck = false;

  constructor(space: StorageSpace) {
    this.#space = space;
  }

  /** Cleans up if necessary, unless a clean-up is running. Failures are shown or logged here. */
  readonly cleanUp = exclusive(async (stats?: Pick<StorageStats, 'count'>) => {
    // Each write that fails asks for a clean-up, even when a record is opened.
    if (this.#isStuck && this.#space.isOutOfSpace) return;
    addCrashReportBreadcrumb('offline.cleanup');
    try {
      const modules = getCrowdedModules(stats ?? (await this.#space.getStats()));
      if (!modules.length) return;
      if (!app.settingsStore.getSetting(CONFIRMED)) await this.#tellUser();
      await this.#cleanUpStorage(modules);
    } catch (error) {
      logError('Failed to count the records on the device. ', error);
    }
  });

  async #tellUser(): Promise<void> {
    await app.dialogs.showAlert(app.lang.get('ERR_OFFLINE_CLEAN_UP_CONFIRMATION'));
    app.settingsStore.setSetting({ ...CONFIRMED, value: true });
    app.alert.dismissAlerts();
  }

  async #cleanUpStorage(modules: CrowdedModule[]): Promise<void> {
    const { defaultPurgeInterval } = app.config.offline.cleanUp;
    const expirationDate = getTimestamp(Date.now() - defaultPurgeInterval * DAY);
    app.overlayManager.show(OVERLAY);
    show('info', 'LBL_OFFLINE_DB_CLEANING_IN_PROGRESS', false);
    const error = await this.#space.compact({ expirationDate, modules }).then(
      () => undefined,
      (failure) => failure,
    );
    this.#isStuck = error === OfflineError.OutOfSpaceError;
    app.overlayManager.hide(OVERLAY, { animate: true });
    app.alert.dismiss(ALERT);
    app.events.trigger('offline:cleanup:completed', modules);
    if (!error) show('success', 'LBL_OFFLINE_DB_CLEANING_COMPLETED');
    else if (error !== OfflineError.OfflineDisabledError) show('error', 'ERR_OFFLINE_DB_CLEANING_ERROR');
  }
}

function getCrowdedModules({ count }: Pick<StorageStats, 'count'>): CrowdedModule[] {
  const modules = Object.entries(count).filter(([module, records]) => records > getModuleLimit(module));
  return modules.map(([moduleName, recordsCount]) => ({ moduleName, recordsCount }));
}

function show(level: 'info' | 'success' | 'error', label: string, closes = true): void {
  app.alert.show(ALERT, { level, messages: app.lang.get(label), autoClose: closes, closeable: closes });
}
