import type { CloudDriveProvider } from '../../app/dashboards/cloud-drive-providers';
import type { RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { listOf, membersOf } from '../../framework/utils/members';
import { letServerCreate } from '../../views/actions/let-server-create';
import { ExplainedError } from '../base/explained-error';
import {
  type FolderEntry,
  type FolderPath,
  isFolderExisting,
  isRoot,
  locateFolders,
  OWN_ROOT,
  readPath,
} from './folder-path';
import { providerRules, type SortField } from './provider-rules';

/** The record that a folder belongs to. A dashboard uses the module "Home". */
export interface FolderOwner {
  module: string;
  id?: string;
}

interface ServerFile {
  id: string;
  name: string;
  isFolder?: boolean;
  driveId?: string;
  /** The file's web page on the drive. */
  webViewLink?: string;
  downloadUrl?: string;
}

/** A file or folder with its path. */
export interface DriveItem extends ServerFile {
  path: FolderPath;
}

export interface DriveSorting {
  fieldName: SortField;
  direction: 'asc' | 'desc';
}

/** The user's location: in their own files or in shared ones. */
export interface FolderPlace {
  path: FolderPath;
  isShared: boolean;
}

export interface DrivePage {
  items: DriveItem[];
  /** Only set if there are more files. */
  nextPageToken?: string;
}

type Call = (method: RequestMethod, url: string, data?: unknown) => Promise<unknown>;

const callServer: Call = (method, url, data) => app.api.callAsync(method, url, data);

const buildAddress = (action: string, query?: Record<string, string | undefined>): string =>
  app.api.buildURL(`CloudDrive/${action}`, 'read', null, query);

/** A drive on an external service. All requests go through the server. */
export class CloudDrive {
  readonly type: CloudDriveProvider;
  /** Sends read requests. A view can cancel them when the user leaves it. */
  readonly #read: Call;

  constructor(type: CloudDriveProvider, read: Call = callServer) {
    this.type = type;
    this.#read = read;
  }

  get rules() {
    return providerRules[this.type];
  }

  /** Returns the path to a record's folder, as far as it exists. */
  async findFolderOf({ module, id }: FolderOwner) {
    const query = { type: this.type, module, recordId: id, layoutName: 'record' };
    const answer = readOutcome(
      await this.#read('read', buildAddress('path', query)),
      'LBL_DRIVE_LOAD_FILES_ERROR',
    );
    let path = readPath(answer.path);
    if (this.rules.findsFoldersByName) path = await locateFolders(path, this.#findFolder);
    else if (answer.root === false && path.length) {
      path = [...path.slice(0, -1), { name: '', ...path.at(-1), isNotExist: true }];
    }
    const driveId = readText(answer.driveId);
    // Missing folders belong on this drive.
    path = path.map((folder) => (isFolderExisting(folder) ? folder : { driveId, ...folder }));
    return { path, isShared: Boolean(answer.isShared), driveId };
  }

  readonly #findFolder = async (folder: FolderEntry, parent: FolderEntry) => {
    const answer = await this.#read('create', buildAddress('list/folders'), {
      type: this.type,
      folderId: folder.folderId,
      sharedWithMe: false,
      folderName: folder.name,
      folderParent: parent.name,
      parentId: parent.folderId,
    });
    return readFiles(answer).find(({ name }) => name === folder.name);
  };

  async loadFiles(
    { path, isShared }: FolderPlace,
    sortOptions: DriveSorting,
    nextPageToken?: string,
  ): Promise<DrivePage> {
    const folder = path.at(-1);
    if (folder && !isRoot(folder) && this.rules.findsFoldersByName) {
      folder.driveId ??= await this.#findDriveOf(folder);
    }
    const received = await this.#read('create', buildAddress('list/files'), {
      driveId: folder?.driveId,
      type: this.type,
      folderId: folder?.folderId,
      folderPath: path,
      nextPageToken,
      sharedWithMe: isShared,
      sortOptions,
    });
    const answer = readOutcome(received, 'LBL_DRIVE_LOAD_FILES_ERROR');
    const items = readFiles(answer).map((file) => ({ ...file, path: [...path, { name: file.name }] }));
    return { items, nextPageToken: readText(answer.nextPageToken) };
  }

  /** A service can have several drives, and the search by name doesn't say which one contains the folder. */
  async #findDriveOf({ folderId = '' }: FolderEntry): Promise<string> {
    const url = buildAddress(`file/${encodeURIComponent(folderId)}`, { type: this.type });
    const answer = readOutcome(await this.#read('read', url), 'LBL_DRIVE_LOAD_FILES_ERROR');
    return readText(answer.driveId) ?? '';
  }

  async createFolder(path: FolderPath, name: string, parent = path.at(-1)): Promise<FolderEntry> {
    const answer = await callServer('create', buildAddress('folder'), {
      driveId: parent?.driveId,
      type: this.type,
      name,
      parent: parent?.folderId,
      folderPath: [...path, { name }],
    });
    const { id } = readOutcome(answer, 'LBL_DRIVE_FOLDER_CREATE_ERROR');
    return { name, folderId: readText(id), driveId: parent?.driveId };
  }

  /** Creates the missing folders of a path, one inside the other. */
  async createPath(path: FolderPath): Promise<FolderPath> {
    const made: FolderPath = [];
    for (const folder of path) {
      const exists = isRoot(folder) || isFolderExisting(folder);
      made.push(exists ? folder : await this.#findOrCreate(made, folder));
    }
    return made;
  }

  /**
   * Looks for the folder first, because an earlier attempt may have created it. A drive would accept a second folder
   * with the same name.
   */
  async #findOrCreate(path: FolderPath, folder: FolderEntry): Promise<FolderEntry> {
    if (!this.rules.findsFoldersByName) return this.createFolder(path, folder.name);
    const last = path.at(-1) ?? OWN_ROOT;
    const parent = { ...last, driveId: last.driveId ?? folder.driveId };
    const found = await this.#findFolder(folder, parent);
    if (!found) return this.createFolder(path, folder.name, parent);
    return { name: folder.name, folderId: found.id, driveId: found.driveId ?? parent.driveId };
  }

  /** Uploads a file and returns the server's message. */
  async upload(path: FolderPath, name: string, binary: File): Promise<string> {
    const { folderId = '', driveId } = path.at(-1) ?? {};
    const formData = {
      fileName: name,
      parentId: folderId,
      type: this.type,
      folderPath: JSON.stringify([...path, { name }]),
      ...(driveId && { driveId }),
    };
    const files = { fieldName: 'file', fileData: { name, binary }, formData };
    const answer = await app.api.callAsync('create', buildAddress('file'), null, { files });
    return readText(readOutcome(answer, 'LBL_DRIVE_FILE_UPLOAD_ERROR').message) ?? '';
  }

  async share({ path }: DriveItem): Promise<string | undefined> {
    const data = { type: this.type, folderPath: path };
    return readText(membersOf(await callServer('create', buildAddress('shared/link'), data)).url);
  }

  async download(item: DriveItem): Promise<Blob> {
    const answer = membersOf(await callServer('create', buildAddress('download'), this.#describe(item)));
    if (!answer.success) throw new ExplainedError(app.lang.get('LBL_DRIVE_UNABLE_TO_DOWNLOAD'));
    return new Blob([decode(String(answer.content))], {
      type: readText(answer.usableMimeType || answer.mimeType),
    });
  }

  async delete(item: DriveItem): Promise<void> {
    readOutcome(await callServer('create', buildAddress('delete'), this.#describe(item)));
  }

  #describe({ id, driveId, path }: DriveItem) {
    return { type: this.type, fileId: id, driveId, folderPath: path };
  }

  /** Saves a file as one of the company's documents and links it to a record. */
  async createDocument({ id, name, driveId }: DriveItem, owner: FolderOwner): Promise<void> {
    const data = {
      fileId: id,
      fileName: name,
      recordModule: owner.module,
      recordId: owner.id,
      driveId,
      type: this.type,
    };
    readOutcome(await callServer('create', buildAddress('createKorvelDocument'), data));
  }

  /**
   * Copies a document, or all documents of the record, into the record's folder. Returns the server's message, or nothing if the
   * user knows why that failed.
   */
  async copyDocuments(owner: FolderOwner, document?: FolderOwner): Promise<string | undefined> {
    const { path, driveId } = await this.findFolderOf(owner);
    const folder = path.at(-1);
    if (folder && !isFolderExisting(folder)) throw new ExplainedError(app.lang.get('LBL_FOLDER_NOT_FOUND'));
    const { module, id } = document ?? owner;
    const url = buildAddress(document ? 'files/syncFile' : 'files/syncAll');
    const data = {
      module,
      recordId: id,
      path: folder?.folderId ?? 'root',
      driveId,
      type: this.type,
      folderPath: path,
    };
    return letServerCreate({
      place: path.map(({ name }) => name).join(' / '),
      name: `copy ${this.type} ${owner.id} ${id}`,
      send: async () => readText(readOutcome(await callServer('create', url, data)).message) ?? '',
    });
  }
}

/** `Uint8Array.from` would need twenty times the file's size. */
function decode(base64: string): Uint8Array<ArrayBuffer> {
  const text = atob(base64);
  const bytes = new Uint8Array(text.length);
  for (let index = 0; index < text.length; index += 1) bytes[index] = text.charCodeAt(index);
  return bytes;
}

/** Reads the response. The server accepts some requests and then reports that they failed. */
function readOutcome(received: unknown, label = 'LBL_FAILED'): Record<string, unknown> {
  const answer = membersOf(received);
  if (answer.success === false) throw new ExplainedError(readText(answer.message) || app.lang.get(label));
  return answer;
}

function readFiles(answer: unknown): ServerFile[] {
  return listOf(membersOf(answer).files).map((file) => ({
    id: String(file.id),
    name: String(file.name ?? ''),
    isFolder: Boolean(file.isFolder),
    driveId: readText(file.driveId),
    webViewLink: readText(file.webViewLink),
    downloadUrl: readText(file.downloadUrl),
  }));
}

const readText = (value: unknown): string | undefined => (value ? String(value) : undefined);
