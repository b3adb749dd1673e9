import type { ComponentClass } from '../../framework/components/component-classes';
import type { View } from '../../framework/components/view';
import type { LocalNotification } from '../../plugins/device-services';

/**
 * Services that the rooms around the start-up provide, with the members that it calls. The app also starts
 * without them.
 */
export interface OfflineProvider {
  /** Starts offline mode when the user has it on, and stops it otherwise. */
  start(options: { migrate: boolean }): Promise<unknown>;
  stop(): Promise<unknown>;
  updateOfflineUserSetting(): void;
}

/** An error of the records on the device. */
export interface OfflineError {
  code: string;
  localizedMessage(): string;
}

export interface MainMenu extends View {
  start(): void;
  toggleMenu(show?: boolean, isImmediate?: boolean, callback?: () => void): void;
  _loadUserPicture(pictureId: string): void;
}

export interface MainMenuItemsStore {
  onSyncComplete(): void;
}

/** The apps of the phone that can show an address. */
export interface MapsApps {
  updateAvailableMapsApps(): Promise<void>;
}

/** Fetches the records that the user wants on the device. */
export interface BulkLoader {
  isRequired(): boolean;
  setupBulkLoad(done: () => void): void;
}

export interface PushNotifications {
  initialize(): Promise<void>;
  showLocalNotification(notification: LocalNotification): void;
}

declare module '../../framework/expected-services' {
  interface CallerId {
    start(): Promise<void>;
  }
}

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'main-menu': ComponentClass<MainMenu>;
  }
}

declare module '../../ui/expected-services' {
  interface Dashboards {
    isStarted(): boolean;
    start(): void;
    reset(): void;
    fetchDashboards(options?: { notifyIfChanged?: boolean }): Promise<unknown>;
    verifyDefaultView(): void;
  }
}

declare module '../../framework/app' {
  interface Services {
    bulkLoader?: BulkLoader;
    calendarDataProvider?: { reset(): void };
    callerIdSetup?: { isRequired(): boolean; setup(done: () => void): void };
    callerIdStorage?: { migratePatchTable(): Promise<void> };
    mainMenuItemsStore?: MainMenuItemsStore;
    mapsApps?: MapsApps;
    offlineCleanUp?: { cleanUp(): Promise<void> };
    offlineProvider?: OfflineProvider;
    pushNotifications?: PushNotifications;
    userCache: { saveUser(): void; restoreUser(): void };
  }
}
