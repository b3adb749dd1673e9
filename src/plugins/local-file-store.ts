import { app } from '../framework/app';
import { generateUUID } from '../framework/utils';
import { callNative, hasNativeBridge } from './native-bridge';
import type { StoredFile } from './platform-calls';

declare module '../framework/app' {
  interface Services {
    localFileStore: LocalFileStore;
  }
}

/** A file of the app, as the file viewer takes it too. */
export interface FileDescription extends StoredFile {
  dir: string;
  /** The address without its scheme, as a path is written. */
  fullPath: string;
}

export interface FileWithContent extends FileDescription {
  binary: ArrayBuffer | Blob;
}

/** What records on the device need to keep files. */
export type FileStore = Pick<LocalFileStore, 'getFile' | 'saveFile' | 'deleteFile' | 'clear'>;

const STORE_DIRECTORY = 'offlineFiles';

/** The app's own files: those of records kept on the device, and copies for the file viewer. A browser keeps none. */
export class LocalFileStore {
  getRootDirectory(): Promise<string> {
    return app.deviceServices.getFileStorageRoot();
  }

  getStoreDirectory(): string {
    return STORE_DIRECTORY;
  }

  /** On iOS the viewer finds its files in the root folder only. */
  getFileViewerCacheFolder(): string {
    return app.platform.ios ? '' : 'file-viewer-cache';
  }

  /** Reads a file of a record with its content. */
  async getFile({ fileName }: { fileName: string }): Promise<FileWithContent> {
    if (!hasNativeBridge()) return { ...describe(inventFile()), binary: new Blob() };
    const { binary, ...file } = await callNative('FileSystem', 'read', STORE_DIRECTORY, fileName);
    return { ...describe(file), binary };
  }

  /** Writes a file in place of the one with the same name. The answer has the name that it got. */
  async saveFile(file: {
    fileName?: string;
    content: Blob;
    useCacheFolder?: boolean;
  }): Promise<FileDescription> {
    if (!hasNativeBridge()) return describe(inventFile());
    const folder = file.useCacheFolder ? this.getFileViewerCacheFolder() : STORE_DIRECTORY;
    return describe(await callNative('FileSystem', 'write', folder, toFileName(file.fileName), file.content));
  }

  /** A file that isn't there is as good as deleted. */
  async deleteFile({ fileName }: { fileName?: string }): Promise<void> {
    if (fileName && hasNativeBridge()) await callNative('FileSystem', 'remove', STORE_DIRECTORY, fileName);
  }

  /** Deletes the files of records, one after the other, except for those named. */
  async clear({ filesToKeep = [] }: { filesToKeep?: string[] } = {}): Promise<void> {
    if (!hasNativeBridge()) return;
    const files = await callNative('FileSystem', 'list', STORE_DIRECTORY).catch(() => []);
    for (const { name } of files) {
      if (!filesToKeep.includes(name)) await callNative('FileSystem', 'remove', STORE_DIRECTORY, name);
    }
  }
}

/** Names come from mails and other people's drives: none may lead to another folder. */
function toFileName(name = ''): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what has to go
  const safe = name.replace(/[/\\\u0000-\u001f\u007f]/g, '_').trim();
  return ['', '.', '..'].includes(safe) ? generateUUID() : safe;
}

function describe(file: StoredFile): FileDescription {
  const fullPath = decodeURIComponent(file.uri.replace('file://', ''));
  return { ...file, dir: STORE_DIRECTORY, fullPath };
}

/** Stands for a file where there is no place for one. */
function inventFile(): StoredFile {
  return {
    name: generateUUID(),
    uri: 'file:///URI/fakeuri',
    url: 'file:///URL/fakeuri',
    internalUri: 'cdvfile://localhost/fakeuri',
  };
}
