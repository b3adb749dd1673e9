import {
  canCreateModule,
  canCreateRelated,
  canLinkRelated,
  canUnlinkRelated,
} from '../../framework/access/record-abilities';
import { buildBulkRequest } from '../../framework/api/bulk-request';
import { getFileOptions } from '../../framework/api/file-options';
import { type App, app } from '../../framework/app';
import type { ServerInfo } from '../../framework/metadata/metadata-types';
import type { ImportedFile } from '../../plugins/native-calls';
import { openDatabase } from '../../plugins/sql-database';
import { DashboardsManager } from '../dashboards/dashboards-manager';
import { getUserEmailClient } from '../device/email-client';
import { setFontSize } from '../device/font-size';
import { MapsManager } from '../device/maps-manager';
import { errorCodeMap, onNativeError } from '../device/native-errors';
import type { DeviceScreen } from '../device/orientation-manager';
import { setSecureModeState } from '../device/secure-mode';
import { setHTMLDirection } from '../device/text-direction';
import {
  ColorTheme,
  getSystemColorTheme,
  getUserColorTheme,
  initTheme,
  onSystemColorThemeChanged,
  syncTheme,
} from '../device/theme';
import { utils } from '../utils';
import { updateAuthStore } from './auth-store';
import { configure } from './configure';
import { deviceReady } from './device-ready';
import { globalEvents } from './hub-handlers';
import { navigateFileImport, onFileImportEvent } from './imported-files';
import { onBackButtonClicked, onMemoryWarning, onPause, onResume } from './lifecycle';
import { loadLocalLabels } from './local-labels';
import { shouldRotateToOrientation } from './native-globals';
import { onAppSyncComplete } from './post-sync';
import { preloadDashboards, preloadPdfTemplates } from './preloads';
import { deactivateMainMenu, initMainMenu, startApp } from './start-app';
import { appInit, postInit, preInit } from './start-up-steps';
import { type AppStores, initStores } from './stores';
import { syncApp } from './sync-app';

/** State that the app keeps while it runs. */
interface TarvoState {
  stores: AppStores;
  screen: DeviceScreen;
  /** Time of the last pause in milliseconds. 0 before the first one. */
  timePaused: number;
  /** A file that arrived before the user could work with it. */
  nativeFileImportInfo?: Partial<ImportedFile>;
  _isSyncing: boolean;
  /** The user was asked to sync, and the new metadata hasn't arrived yet. */
  _hasAskedForSync: boolean;
}

const functions = {
  // Start-up
  deviceReady,
  preInit,
  appInit,
  postInit,
  initStores,
  startApp,
  initMainMenu,
  deactivateMainMenu,

  // Sync
  syncApp,
  onAppSyncComplete,
  manageDashboardsPreload: preloadDashboards,
  managePdfTemplatesPreload: preloadPdfTemplates,

  // Lifecycle
  onPause,
  onResume,
  onMemoryWarning,
  onBackButtonClicked,
  onFileImportEvent,
  navigateFileImport,
  configure,

  // Records and requests
  canCreateModule,
  canCreateRelated,
  canLinkRelated,
  canUnlinkRelated,
  buildBulkRequest,
  getFileOptions,
  updateAuthStore,

  // The device
  getConnectionType: () => app.network.type,
  openDb: openDatabase,
  setFontSize,
  setHTMLDirection,
  setSecureModeState,
  loadLocalLabels,
  getUserColorTheme,
  getSystemColorTheme,
  onSystemColorThemeChanged,
  initTheme,
  syncTheme,
  getUserEmailClient,
  _shouldRotateToOrientation: shouldRotateToOrientation,
  _errorCodeMap: errorCodeMap,
  _onNativeError: onNativeError,

  // The registry of views and fields, for extensions
  getViewClass: (...lookup: Parameters<Registry['getViewClass']>) =>
    app.componentRegistry.getViewClass(...lookup),
  getFieldClass: (...lookup: Parameters<Registry['getFieldClass']>) =>
    app.componentRegistry.getFieldClass(...lookup),
  registerComponent: (...registration: Parameters<Registry['registerComponent']>) =>
    app.componentRegistry.registerComponent(...registration),
};

type Registry = App['componentRegistry'];
type Functions = typeof functions;

/** The app's top-level object. Other modules add members through declaration merging. */
export interface Tarvo extends TarvoState, Functions {
  utils: typeof utils;
  ColorTheme: typeof ColorTheme;
  globalEvents: typeof globalEvents;
}

/** Combines the app's start-up and lifecycle functions with those that other parts and extensions call. */
export function createTarvo(): Tarvo {
  const state: TarvoState = {
    stores: {},
    screen: app.deviceOrientationManager,
    timePaused: 0,
    _isSyncing: false,
    _hasAskedForSync: false,
  };
  return {
    ...functions,
    ...state,
    ColorTheme,
    globalEvents,
    utils,
    dashboards: new DashboardsManager(),
    maps: new MapsManager(),
  };
}

declare module '../../framework/app' {
  interface Services {
    /** The app runs on a phone and has access to its plugins. */
    isNative: boolean;
    /** The first screen has been shown since the app was started. */
    started: boolean;
    serverInfo: ServerInfo;
    tarvo: Tarvo;
  }
}
