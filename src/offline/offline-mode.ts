import { Stores } from '../app/stores/settings-store';
import { isOnline } from '../app/utils/connection';
import { app } from '../framework/app';
import type { ServerInfo } from '../framework/metadata/metadata-types';
import { versionCompare } from '../framework/utils/versions';
import type { OfflineLayers } from './offline-layers';
import { callOriginalApi } from './original-api';
import { isConnectivityError } from './requests/failures';
import { SyncActions } from './sql/log-row';
import { OfflineError } from './storage/offline-error';

declare module '../framework/app' {
  interface Services {
    /** Always set, also in a plain web page, where offline mode is never on. */
    offline?: OfflineMode;
    /** Records are stored on the device for the user who is signed in. */
    offlineEnabled?: boolean;
  }
}

declare module '../framework/event-hub' {
  interface AppEvents {
    /** The status of the records on the device has changed. */
    'offline:status:update': [status: OfflineStatus];
  }
}

declare module '../app/stores/settings-store' {
  interface GeneralSettings {
    /** The user's setting for offline mode. On by default. */
    offlineEnabled?: boolean;
    isExplicitlyOffline?: boolean;
    /** Until then, don't ask the user again whether to go back online. */
    reconnectPromptDate?: string;
  }
}

/** The status of the records on the device. */
export const State = { OK: 0, WARNING: 1, ERROR: 2 } as const;

export interface OfflineStatus {
  state: (typeof State)[keyof typeof State];
  /** Changes that the server has refused. This and the next count are missing when counting failed. */
  failedTransactions?: number;
  /** All changes that wait on the device. */
  totalTransactions?: number;
  /** All of them wait for the user's decision about a conflict. */
  areAllContested?: boolean;
  noConnection: boolean;
  /** The device is connected again, but the server hasn't answered yet. */
  isConnecting: boolean;
  /** The server refuses everything, for example because its licence has ended. */
  isServerClosed?: boolean;
  /** The app has to sync before it sends changes. */
  isHeld?: boolean;
  isSyncing: boolean;
  /** When changes were last exchanged with the server, in milliseconds. */
  lastSyncTs: number | null;
  isOutOfSpace: boolean;
}

const EXPLICIT = { store: Stores.SETTINGS, name: 'isExplicitlyOffline' } as const;
const PROMPT_DATE = { store: Stores.SETTINGS, name: 'reconnectPromptDate' } as const;

/**
 * The part of offline mode that the whole app can use, whether it is on or off. The parts that do the work are loaded
 * when it starts: see `OfflineProvider`.
 */
export class OfflineMode {
  readonly SyncActions = SyncActions;
  /** For extensions: the values of `status.state`. */
  readonly State = State;
  /** For extensions: the error class of the storage, with its shared instances for comparison. */
  readonly Error = OfflineError;
  /** For extensions: the statuses with which the server refuses a waiting change for good. */
  readonly TransactionStatuses = { UNRECOVERABLE: [403, 405, 422, 500] } as const;
  /** For extensions: tells a lost connection from other failures. */
  readonly utils = { isConnectivityError };
  readonly api = { callOriginalApi };
  /** The user's own setting. */
  userEnabled = true;
  /** Null while offline mode is off. */
  status: OfflineStatus | null = null;
  /** Storage, synchronization and requests to the server, while offline mode is on. */
  layers?: OfflineLayers;
  readonly #hasDatabase: boolean;
  #isExplicitlyOffline = false;

  constructor({ hasDatabase = true } = {}) {
    this.#hasDatabase = hasDatabase;
  }

  /** Offline mode has started. */
  enter(layers: OfflineLayers): void {
    this.layers = layers;
    this.status = {
      state: State.OK,
      noConnection: false,
      isConnecting: false,
      isSyncing: false,
      lastSyncTs: null,
      isOutOfSpace: false,
    };
    app.offlineEnabled = true;
  }

  leave(): void {
    this.layers = undefined;
    this.status = null;
    app.offlineEnabled = false;
  }

  get storage(): OfflineLayers['storage'] | undefined {
    return this.layers?.storage;
  }

  get syncManager(): OfflineLayers['syncManager'] | undefined {
    return this.layers?.syncManager;
  }

  /** The user has chosen to work offline, so nothing is sent. */
  get explicitlyOffline(): boolean {
    return this.#isExplicitlyOffline;
  }

  set explicitlyOffline(isOffline: boolean) {
    const isChanged = isOffline !== this.#isExplicitlyOffline;
    this.#isExplicitlyOffline = isOffline;
    app.settingsStore.setSetting({ ...EXPLICIT, value: isOffline });
    if (!isOffline) app.settingsStore.removeSetting(PROMPT_DATE);
    // While offline mode is on, the user has chosen this just now. For the app it is like losing the connection.
    if (isChanged && this.status) app.events.trigger('network:changed');
  }

  /** Restores the user's choice from an earlier run. */
  restoreExplicitlyOffline(): void {
    this.explicitlyOffline = app.settingsStore.getSetting(EXPLICIT) === true;
  }

  /** Don't ask the user again before tomorrow. */
  setReconnectPromptDateSetting(): void {
    const tomorrow = new Date();
    tomorrow.setHours(24, 0, 0, 0);
    app.settingsStore.setSetting({ ...PROMPT_DATE, value: tomorrow.toISOString() });
  }

  isReconnectPromptDue(): boolean {
    const date = app.settingsStore.getSetting(PROMPT_DATE);
    return this.explicitlyOffline && date !== undefined && Date.parse(date) <= Date.now();
  }

  isOnline(): boolean {
    return isOnline();
  }

  /** Whether the app, the server and the user all allow offline mode. */
  isOfflineEnabled(): boolean {
    return this.userEnabled && this.isAllowed(app.metadata.getServerInfo());
  }

  /** Whether the app and the server allow offline mode, so that the user can turn it on. */
  isAllowed(server: ServerInfo): boolean {
    const { offline, offlineEnabled } = app.config;
    const isEnabled = Boolean(offlineEnabled || offline.debug.ignoreEnabled) && offline.enabled;
    return isEnabled && this.isSupported(server);
  }

  /** Whether offline mode works with this version of the server. */
  isSupported({ version = '' }: ServerInfo): boolean {
    return this.#hasDatabase && versionCompare(version, app.config.offline.minServerVersion) >= 0;
  }

  /** Whether the module's records may be stored on the device. */
  isModuleOfflineEnabled(module: string): boolean {
    return !app.config.offline.exclude.includes(module);
  }

  /** Whether a database exists, from this run or an earlier one. */
  storageExists(): boolean {
    return app.cache.has('offline:version');
  }
}
