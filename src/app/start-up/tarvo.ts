import type { FileUrlOptions } from '../../framework/api/urls';
import type { View } from '../../framework/components/view';
import type { AsyncBucket, SyncBucket } from '../stores/bucket';
import type { utils } from '../utils';

export const ColorTheme = { SYSTEM: 0, LIGHT: 1, DARK: 2 } as const;

export type ColorThemeNumber = (typeof ColorTheme)[keyof typeof ColorTheme];

/** Buckets of the device's store beside the app's cache. */
export interface AppStores {
  dashlets?: AsyncBucket;
  filters?: SyncBucket;
}

/** The main menu as the shell drives it. */
export interface MainMenu extends View {
  start(): void;
  toggleMenu(show?: boolean, isImmediate?: boolean, callback?: () => void): void;
  _loadUserPicture(pictureId: string): void;
}

/** A file that the user has opened with the app. */
export interface ImportedFileInfo {
  fileUrl?: string;
  fileMimeType?: string;
  filename?: string;
}

/** What a link can set up: a server to sign in to and a screen to open there. */
export interface DeepLinkSettings {
  serverUrl: string;
  loginName: string;
  pageUrl: string;
  ssoOption: string;
  useHttps: string;
}

/** One request among those that are sent together. */
export interface BulkRequestOptions {
  module: string;
  action?: string;
  attributes?: object;
  params?: Record<string, unknown>;
  limit?: number;
  method?: string;
  headers?: Record<string, string>;
  data?: unknown;
}

/** The app's own top object: its start, its life, and what other parts ask it. */
export interface Tarvo {
  utils: typeof utils;
  ColorTheme: typeof ColorTheme;
  stores: AppStores;
  mainMenu?: MainMenu;
  /** Time of the last pause in milliseconds; 0 before the first. */
  timePaused: number;
  /** A file that arrived before the user could work with it. */
  nativeFileImportInfo?: ImportedFileInfo;
  _isSyncing: boolean;
  _hasAskedForSync: boolean;

  deviceReady(): Promise<void>;
  startApp(): void;
  /** Brings the metadata up to date, then shows the first screen. */
  syncApp(): void;
  onAppSyncComplete(options?: { needMigrateOffline?: boolean }): Promise<void>;
  deactivateMainMenu(): void;

  canCreateModule(module: string): boolean;
  canCreateRelated(module: string, parentModule: string, link: string): boolean;
  canLinkRelated(parentModule: string, link: string): boolean;
  canUnlinkRelated(parentModule: string, link: string): boolean;
  configure(settings: DeepLinkSettings): void;
  updateAuthStore(): void;
  getFileOptions(): FileUrlOptions;
  buildBulkRequest(options: BulkRequestOptions): object;
  setFontSize(name?: string): void;
  setHTMLDirection(): void;
  getUserColorTheme(): ColorThemeNumber;
  getUserEmailClient(): string | undefined;
}

declare module '../../framework/expected-services' {
  interface TarvoServices extends Omit<Tarvo, 'utils'> {}
}

declare module '../../framework/app' {
  interface Services {
    /** The app runs on a phone, with its plugins. */
    isNative: boolean;
    /** The first screen was shown in this run. */
    started: boolean;
  }
}
