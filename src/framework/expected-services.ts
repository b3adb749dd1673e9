import type { FileUrlOptions } from './api/urls';
import type { ServerInfo } from './metadata/metadata-types';
import type { Bean } from './records/bean';
import type { BeanCollection } from './records/bean-collection';

/*
 * Services that the rooms around the framework provide, with the members that the framework itself calls.
 * They are optional here because the framework runs without them, in tests for example.
 */

export interface OfflineMode {
  /** The user has chosen to work without a connection: nothing is sent. */
  explicitlyOffline?: boolean;
  isOfflineEnabled(): boolean;
  /** Whether the app can keep records of such a server on the device. */
  isSupported(server: ServerInfo): boolean;
  /** How the records on the device are doing; nothing before the first report. */
  status?: { state: number };
  State?: { WARNING: number; ERROR: number };
}

/** The server's rules for fields, at work for one record in a view. */
export interface ExpressionContext {
  initialize(dependencies: unknown[]): void;
  dispose(): void;
}

export type ExpressionContextClass = new (
  view: object,
  record: Bean,
  collection: BeanCollection,
) => ExpressionContext;

export interface CallerId {
  getAvailableModules(): string[];
}

/** A picture as it was read, and what is to become of it. */
export interface ImageToResize {
  type?: string;
  /** As the camera has noted it, from 1 to 8. */
  orientation?: number;
  inputBinary: ArrayBuffer;
  scaleFactor: number;
  quality: number;
  /** Gets the new picture, or says why there is none. */
  callback: (result: { binary?: ArrayBuffer; message?: string }) => void;
}

/** What the app's own library offers to the framework's records. */
export interface AppUtilities {
  /** The status that closes an activity. */
  getClosedStatusValue(module: string): string | undefined;
  getRecordName(record: Bean): string;
  humanFileSize(bytes: number): { toString(): string } | null;
  isOnline(): boolean;
  sanitizeFileName(name?: string): string;
  fileUtils: {
    buildMimeTypeFromType(file: object): string;
    isImage(file: object): boolean;
    /** The module's field that holds several files. */
    getMultiAttachFieldsByModule(module: string): { name: string } | undefined;
    resizeImage?(image: ImageToResize): void;
  };
}

/** The app around the framework: its library, and what its start-up decides. */
export interface TarvoServices {
  utils: AppUtilities;
  /** How addresses of files are built on this device. */
  getFileOptions(): FileUrlOptions;
}

declare module './app' {
  interface Services {
    tarvo: TarvoServices;
    callerId?: CallerId;
    DorvaneExpressionContext?: ExpressionContextClass;
    offline?: OfflineMode;
    offlineEnabled?: boolean;
  }
}
