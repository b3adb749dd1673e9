import { app } from '../framework/app';
import { generateUUID } from '../framework/utils';
import { answerInTime } from '../framework/utils/answer-in-time';
import { callNative, hasNativeBridge } from './native-bridge';
import type { StoredFile } from './platform-calls';

declare module '../framework/app' {
  interface Services {
    localFileStore: LocalFileStore;
  }
}

/** A file of the app, in the format that the file viewer accepts too. */
export interface FileDescription extends StoredFile {
  dir: string;
  /** The address without its scheme, as a path. */
  fullPath: string;
}

export interface FileWithContent extends FileDescription {
  binary: ArrayBuffer | Blob;
}

/** The part of the file store that offline mode needs. */
export type FileStore = Pick<LocalFileStore, 'getFile' | 'hasFile' | 'saveFile' | 'deleteFile' | 'clear'>;

const STORE_DIRECTORY = 'offlineFiles';

/**
 * The app's own files: those of records stored on the device or of another folder, and copies for the file viewer. A browser
 * stores none.
 */
export class LocalFileStore {
  /** The folder of the files that aren't for the viewer. */
  readonly #directory: string;

  constructor(directory = STORE_DIRECTORY) {
    this.#directory = directory;
  }

  /** On iOS, the viewer only finds files in the root folder. */
  getFileViewerCacheFolder(): string {
    return app.platform.ios ? '' : 'file-viewer-cache';
  }

  /** Reads a record's file with its content. */
  async getFile({ fileName }: { fileName: string }): Promise<FileWithContent> {
    if (!hasNativeBridge()) return { ...this.#describe(inventFile()), binary: new Blob() };
    const { binary, ...file } = await callNative('FileSystem', 'read', this.#directory, fileName);
    return { ...this.#describe(file), binary };
  }

  /** Whether a file exists, even if it can't be read at the moment. */
  async hasFile({ fileName }: { fileName: string }): Promise<boolean> {
    if (!hasNativeBridge()) return false;
    const files = await callNative('FileSystem', 'list', this.#directory);
    return files.some(({ name }) => name === fileName);
  }

  /** Writes a file, replacing any with the same name. The result has the final name. */
  async saveFile(file: {
    fileName?: string;
    content: Blob;
    useCacheFolder?: boolean;
  }): Promise<FileDescription> {
    if (!hasNativeBridge()) return this.#describe(inventFile());
    const folder = file.useCacheFolder ? this.getFileViewerCacheFolder() : this.#directory;
    return this.#describe(
      await callNative('FileSystem', 'write', folder, toFileName(file.fileName), file.content),
    );
  }

  /** Treats a missing file as deleted. */
  async deleteFile({ fileName }: { fileName?: string }): Promise<void> {
    if (fileName && hasNativeBridge()) await callNative('FileSystem', 'remove', this.#directory, fileName);
  }

  /**
   * Deletes the files of records one by one, except for the given ones. A list that comes too late deletes nothing: by
   * then, other files may be needed.
   */
  async clear({ filesToKeep = [] }: { filesToKeep?: string[] } = {}): Promise<void> {
    await clearFolder(this.#directory, filesToKeep);
  }

  /** Deletes the copies for the file viewer. On iOS, the root folder also has other files, so they stay. */
  async clearViewerCache(): Promise<void> {
    const folder = this.getFileViewerCacheFolder();
    if (folder) await clearFolder(folder);
  }

  #describe(file: StoredFile): FileDescription {
    const fullPath = decodeURIComponent(file.uri.replace('file://', ''));
    return { ...file, dir: this.#directory, fullPath };
  }

  // For extensions

  getRootDirectory(): Promise<string> {
    return app.deviceServices.getFileStorageRoot();
  }

  getStoreDirectory(): string {
    return this.#directory;
  }
}

async function clearFolder(folder: string, filesToKeep: string[] = []): Promise<void> {
  if (!hasNativeBridge()) return;
  const files = await answerInTime(callNative('FileSystem', 'list', folder)).catch(() => []);
  for (const { name } of files) {
    if (!filesToKeep.includes(name)) await answerInTime(callNative('FileSystem', 'remove', folder, name));
  }
}

/** File names may come from mails and other users. They must not lead to another folder. */
function toFileName(name = ''): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern removes these characters
  const safe = name.replace(/[/\\\u0000-\u001f\u007f]/g, '_').trim();
  return ['', '.', '..'].includes(safe) ? generateUUID() : safe;
}

/** A dummy file for browsers, which can't store any. */
function inventFile(): StoredFile {
  return {
    name: generateUUID(),
    uri: 'file:///URI/fakeuri',
    url: 'file:///URL/fakeuri',
    internalUri: 'cdvfile://localhost/fakeuri',
  };
}
