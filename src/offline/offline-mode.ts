import { Stores } from '../app/stores/settings-store';
import { isOnline } from '../app/utils/connection';
import type { RecordRequests } from '../framework/api/record-requests';
import { app } from '../framework/app';
import type { ServerInfo } from '../framework/metadata/metadata-types';
import { versionCompare } from '../framework/utils/versions';
import type { OfflineLayers } from './offline-layers';
import { isConnectivityError } from './requests/failures';
import { SyncActions } from './sql/log-row';
import { OfflineError } from './storage/offline-error';

declare module '../framework/app' {
  interface Services {
    /** There from the start, also in a plain web page, where offline mode is never on. */
    offline?: OfflineMode;
    /** Records are kept on the device for the user who is signed in. */
    offlineEnabled?: boolean;
  }
}

declare module '../framework/event-hub' {
  interface AppEvents {
    /** The records on the device are doing better or worse. */
    'offline:status:update': [status: OfflineStatus];
  }
}

declare module '../app/stores/settings-store' {
  interface GeneralSettings {
    /** The user's switch for offline mode; on when it was never touched. */
    offlineEnabled?: boolean;
    isExplicitlyOffline?: boolean;
    /** Until then the user isn't asked whether to use the connection again. */
    reconnectPromptDate?: string;
  }
}

/** How the records on the device are doing. */
export const State = { OK: 0, WARNING: 1, ERROR: 2 } as const;

export interface OfflineStatus {
  state: (typeof State)[keyof typeof State];
  /** Changes that the server has refused. Missing, as the next one, when nobody could count them. */
  failedTransactions?: number;
  /** All changes that wait on the device. */
  totalTransactions?: number;
  noConnection: boolean;
  /** The device has its connection back, and the server has yet to answer. */
  isConnecting: boolean;
  isSyncing: boolean;
  /** When changes were last exchanged with the server, in milliseconds. */
  lastSyncTs: number | null;
  isOutOfSpace: boolean;
}

const EXPLICIT = { store: Stores.SETTINGS, name: 'isExplicitlyOffline' } as const;
const PROMPT_DATE = { store: Stores.SETTINGS, name: 'reconnectPromptDate' } as const;

/**
 * What everyone can ask about offline mode, whether it is on or not. The parts that do the work are loaded when it
 * starts: see `OfflineProvider`.
 */
export class OfflineMode {
  readonly SyncActions = SyncActions;
  readonly State = State;
  /** Errors of the records on the device, with the shared ones that others are compared with. */
  readonly Error = OfflineError;
  /** The server's answers with which it refuses a waiting change for good. */
  readonly TransactionStatuses = { UNRECOVERABLE: [403, 405, 422, 500] } as const;
  /** For extensions: tells a lost connection from every other failure. */
  readonly utils = { isConnectivityError };
  /** For extensions: asks the server itself, past the records on the device. */
  readonly api = {
    callOriginalApi<Method extends keyof RecordRequests>(
      method: Method,
      args: Parameters<RecordRequests[Method]>,
    ) {
      const { serverRequests } = app.api;
      return Reflect.apply(serverRequests[method], serverRequests, args);
    },
  };
  /** The user's own switch. */
  userEnabled = true;
  /** Nothing while offline mode is off. */
  status: OfflineStatus | null = null;
  /** Storage, synchronization and the server's own answers, while offline mode is on. */
  layers?: OfflineLayers;
  readonly #hasDatabase: boolean;
  #isExplicitlyOffline = false;

  constructor({ hasDatabase = true } = {}) {
    this.#hasDatabase = hasDatabase;
  }

  /** The device has taken over. */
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

  /** The user has chosen to work without a connection: nothing is sent. */
  get explicitlyOffline(): boolean {
    return this.#isExplicitlyOffline;
  }

  set explicitlyOffline(isOffline: boolean) {
    this.#isExplicitlyOffline = isOffline;
    app.settingsStore.setSetting({ ...EXPLICIT, value: isOffline });
    if (!isOffline) app.settingsStore.removeSetting(PROMPT_DATE);
    app.bulkLoader?.processChangingConnection();
  }

  /** Takes up what the user has chosen in an earlier run. */
  restoreExplicitlyOffline(): void {
    this.explicitlyOffline = app.settingsStore.getSetting(EXPLICIT) === true;
  }

  /** Leaves the user in peace until tomorrow. */
  delayReconnectPrompt(): void {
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

  /** Whether app, server and user all want records to be kept. */
  isOfflineEnabled(): boolean {
    const { offline, offlineEnabled } = app.config;
    const isAllowed = Boolean(offlineEnabled || offline.debug.ignoreEnabled) && offline.enabled;
    return isAllowed && this.userEnabled && this.isSupported(app.metadata.getServerInfo());
  }

  /** Whether the app can keep records of such a server on the device. */
  isSupported({ version = '' }: ServerInfo): boolean {
    return this.#hasDatabase && versionCompare(version, app.config.offline.minServerVersion) >= 0;
  }

  /** Whether the module's records may be kept on the device. */
  isModuleOfflineEnabled(module: string): boolean {
    return !app.config.offline.exclude.includes(module);
  }

  /** There is a database from this run or an earlier one. */
  storageExists(): boolean {
    return app.cache.has('offline:version');
  }
}
