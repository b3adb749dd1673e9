import type { PlatformCalls, PlatformListeners } from './platform-calls';

/** The functions of the app's own plugins: service, then action with its arguments and its answer. */
export interface NativeCalls extends PlatformCalls {
  BrowseURL: {
    browse(url: string): void;
  };
  CallerId: {
    reloadExtension(params: { command?: 'sync' | 'patch' | 'wipe' }): void;
    isAvailable(): unknown;
    openSettings(): void;
    requestPermissions(): void;
    setDbEncryption(isEncrypted: boolean): unknown;
  };
  CanOpenApplication: {
    checkURL(schemeOrPackage: string): unknown;
    openApp(application: 'AppSettings'): void;
  };
  DeviceInfo: {
    getDeviceInfo(details: { uuid: string; osVersion: string }): DeviceInformation;
    getNativeParam(name: NativeParameter): number | string;
    forceColorScheme(scheme: 0 | 1 | 2): void;
    setSecureModeState(state: '0' | '1'): void;
  };
  FileViewerPlugin: {
    view(file: ViewedFile): void;
    share(file: ViewedFile): void;
    downloadFile(file: ViewedFile): void;
    xhrDownloadFile(file: { url: string; oauthToken: string }): void;
    deleteFile(file: { filename: string }): void;
    deleteAll(params?: unknown): void;
    getImportedFileInfo(): ImportedFile | undefined;
  };
  LocalSecurityPlugin: {
    /** Answers 1 if the user was recognized, otherwise 0 or 2. */
    authenticate(subtitle: string): number;
    /** Answers 3 if a finger or face is registered on the phone, otherwise 4. */
    isTouchIdEnrolled(params: Record<string, never>): number;
  };
  MDMPlugin: {
    /** While enabled, the document gets a "managedConfigChange" event for every change. */
    watchManagedConfig(isEnabled: boolean): void;
    getManagedConfig(): ManagedConfig;
  };
  Logger: {
    getLogFilename(): string;
    write(line: LogLine): void;
  };
  Console: {
    getLogFilename(): string;
  };
  PhoneDialer: {
    call(phoneNumber: string): void;
  };
  PushNotification: {
    getUserPermission(): boolean;
    getDeviceToken(): string;
    showLocalNotification(title: string, body: string, data: unknown, id: string, delay: number): void;
    clearNotification(id: string): void;
    clearAllNotifications(): void;
    unregisterFromNotifications(): void;
  };
  ShareSheet: {
    showShareSheet(data: { url?: string; body?: string; subject?: string; shareLabel?: string }): SendResult;
  };
  SMSComposer: {
    showSMSComposer(message: { toRecipients?: string; body?: string }): SendResult;
  };
  SplashScreen: {
    show(): void;
    hide(): void;
  };
  StorageInfo: {
    getInfo(storage: { type: string; dbName?: string }): StorageInformation;
  };
}

/** Actions that answer repeatedly, from the call until the app ends. */
export interface NativeListeners extends PlatformListeners {
  NativeMessage: {
    startListening(): NativeMessage;
  };
  PushNotification: {
    initialize(runsCallbackInForeground: 0 | 1, channelTitle: string): PushEvent;
  };
}

export interface DeviceInformation {
  appVersion: string;
  appBuild: string;
  bundleId: string;
  platform: 'ios' | 'android';
  osVersion: string;
  uuid: string;
  model: string;
  modelName: string;
  locale: string;
  faceIdSupported: boolean;
  touchIdSupported: boolean;
}

/**
 * "darkModeState" is 1 for light and 2 for dark; "cameraAccess" is 0 granted, 1 denied, 2 not asked yet, 3 unknown;
 * "appDownloadUrl" is the app's page in the store.
 */
export type NativeParameter = 'darkModeState' | 'cameraAccess' | 'appDownloadUrl';

/** A document for the file viewer, identified by its file name. */
export interface ViewedFile {
  filename?: string;
  /** The address to download it from. */
  url?: string;
  /** Sent with the download. */
  oauthToken?: string | null;
  file_mime_type?: string;
  /** The file entry, if the document is already stored on the phone. */
  fsEntry?: unknown;
  deleteOnClose?: boolean;
}

/** Why the file viewer can't show a document. */
export interface ViewerError {
  /** 1 error from the server, 2 canceled, 3 unknown type, 4 no connection, 5 failed download. */
  errorCode: number;
  /** The HTTP status of the server's error. */
  httpErrorCode?: number;
}

export interface ImportedFile {
  fileUrl: string;
  fileMimeType: string;
  filename: string;
}

export interface LogLine {
  level: 'log' | 'warn' | 'error';
  message: unknown[];
}

/** Settings that a company manages on its phones. */
export interface ManagedConfig {
  loginName?: string;
  serverUrl?: string;
  ssoOption?: unknown;
  showUrl?: unknown;
  useHttps?: unknown;
  loginTouchId?: unknown;
}

/** 0 canceled, 1 sent, 2 failed, 3 not sent. */
export type SendResult = 0 | 1 | 2 | 3;

/** Sizes in bytes, -1 if unknown. */
export interface StorageInformation {
  dbSize: number;
  totalDiskSpace: number;
  freeDiskSpace: number;
}

export type NativeMessage =
  | { target: 'redirect'; path: string }
  | { target: 'telephony'; calls: { id: string; state: string }[] }
  | { target: 'darkModeState'; value: 1 | 2 }
  | { target: 'nativemessageplugin' };

export interface PushEvent {
  name: 'initialize' | 'tokenreceive' | 'notificationclick' | 'notificationreceive';
  data?: unknown;
}
