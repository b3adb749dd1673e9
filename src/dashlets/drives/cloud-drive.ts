import type { CloudDriveProvider } from '../../app/dashboards/cloud-drive-providers';
import type { RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { ExplainedError } from '../base/explained-error';
import {
  type FolderEntry,
  type FolderPath,
  isExisting,
  isRoot,
  locateFolders,
  OWN_ROOT,
  readPath,
} from './folder-path';
import { providerRules, type SortField } from './provider-rules';

/** The record that a folder belongs to, or a dashboard with the module "Home". */
export interface FolderOwner {
  module: string;
  id?: string;
}

interface ServerFile {
  id: string;
  name: string;
  isFolder?: boolean;
  driveId?: string;
  /** Its page at the service. */
  webViewLink?: string;
  downloadUrl?: string;
}

/** A file or folder, with the way to it. */
export interface DriveItem extends ServerFile {
  path: FolderPath;
}

export interface DriveSorting {
  fieldName: SortField;
  direction: 'asc' | 'desc';
}

/** Where the user is: among their own files, or among those that others share. */
export interface FolderPlace {
  path: FolderPath;
  isShared: boolean;
}

export interface DrivePage {
  items: DriveItem[];
  /** Present while more follow. */
  nextPageToken?: string;
}

interface Outcome {
  success?: boolean;
  message?: string;
}

type Call = <Answer>(method: RequestMethod, url: string, data?: unknown) => Promise<Answer>;

const callServer: Call = (method, url, data) => app.api.callAsync(method, url, data);

const buildAddress = (action: string, query?: Record<string, string | undefined>): string =>
  app.api.buildURL(`CloudDrive/${action}`, 'read', null, query);

/** A drive at an outside service. The server alone talks to it. */
export class CloudDrive {
  readonly type: CloudDriveProvider;
  /** Sends what is only read: a view ends these requests when the user leaves it. */
  readonly #read: Call;

  constructor(type: CloudDriveProvider, read: Call = callServer) {
    this.type = type;
    this.#read = read;
  }

  get rules() {
    return providerRules[this.type];
  }

  /** The way to the folder of a record, as far as it exists. */
  async findFolderOf({ module, id }: FolderOwner) {
    const query = { type: this.type, module, recordId: id, layoutName: 'record' };
    const answer = await this.#read<
      Outcome & Record<'path' | 'root' | 'isShared', unknown> & { driveId?: string }
    >('read', buildAddress('path', query));
    checkOutcome(answer, 'LBL_DRIVE_LOAD_FILES_ERROR');
    let path = readPath(answer.path);
    if (this.rules.findsFoldersByName) path = await locateFolders(path, this.#findFolder);
    else if (answer.root === false && path.length) {
      path = path.with(-1, { name: '', ...path.at(-1), isNotExist: true });
    }
    return { path, isShared: Boolean(answer.isShared), driveId: answer.driveId };
  }

  readonly #findFolder = async (folder: FolderEntry, parent: FolderEntry) => {
    const { files = [] } = await this.#read<{ files?: ServerFile[] }>(
      'create',
      buildAddress('list/folders'),
      {
        type: this.type,
        folderId: folder.folderId,
        sharedWithMe: false,
        folderName: folder.name,
        folderParent: parent.name,
        parentId: parent.folderId,
      },
    );
    return files.find(({ name }) => name === folder.name);
  };

  async list(
    { path, isShared }: FolderPlace,
    sortOptions: DriveSorting,
    nextPageToken?: string,
  ): Promise<DrivePage> {
    const folder = path.at(-1);
    if (folder && !isRoot(folder) && this.rules.findsFoldersByName) {
      folder.driveId ??= await this.#findDriveOf(folder);
    }
    const answer = await this.#read<Outcome & { files?: ServerFile[]; nextPageToken?: string }>(
      'create',
      buildAddress('list/files'),
      {
        driveId: folder?.driveId,
        type: this.type,
        folderId: folder?.folderId,
        folderPath: path,
        nextPageToken,
        sharedWithMe: isShared,
        sortOptions,
      },
    );
    checkOutcome(answer, 'LBL_DRIVE_LOAD_FILES_ERROR');
    const items = (answer.files ?? []).map((file) => ({ ...file, path: [...path, { name: file.name }] }));
    return { items, nextPageToken: answer.nextPageToken };
  }

  /** A service can have several drives, and a folder that was found by its name doesn't tell its own. */
  async #findDriveOf({ folderId = '' }: FolderEntry): Promise<string> {
    const url = buildAddress(`file/${encodeURIComponent(folderId)}`, { type: this.type });
    const answer = await this.#read<Outcome & { driveId?: string }>('read', url);
    checkOutcome(answer, 'LBL_DRIVE_LOAD_FILES_ERROR');
    return answer.driveId ?? '';
  }

  async createFolder(path: FolderPath, name: string, parent = path.at(-1)): Promise<FolderEntry> {
    const answer = await callServer<Outcome & { id: string }>('create', buildAddress('folder'), {
      driveId: parent?.driveId,
      type: this.type,
      name,
      parent: parent?.folderId,
      folderPath: [...path, { name }],
    });
    checkOutcome(answer, 'LBL_DRIVE_FOLDER_CREATE_ERROR');
    return { name, folderId: answer.id, driveId: parent?.driveId };
  }

  /** Makes the folders of a path that are missing, each in the one before it. */
  async createPath(path: FolderPath): Promise<FolderPath> {
    const made: FolderPath = [];
    for (const folder of path) {
      const exists = isRoot(folder) || isExisting(folder);
      made.push(exists ? folder : await this.#findOrCreate(made, folder));
    }
    return made;
  }

  /** An earlier try may have made the folder, and a drive takes a second one of the same name. */
  async #findOrCreate(path: FolderPath, folder: FolderEntry): Promise<FolderEntry> {
    if (!this.rules.findsFoldersByName) return this.createFolder(path, folder.name);
    const parent = path.at(-1) ?? OWN_ROOT;
    const found = await this.#findFolder(folder, parent);
    if (!found) return this.createFolder(path, folder.name, parent);
    return { name: folder.name, folderId: found.id, driveId: found.driveId ?? parent.driveId };
  }

  /** Gives what the server says of it. */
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
    const answer = await app.api.callAsync<Outcome>('create', buildAddress('file'), null, { files });
    checkOutcome(answer, 'LBL_DRIVE_FILE_UPLOAD_ERROR');
    return answer.message ?? '';
  }

  async share({ path }: DriveItem): Promise<string | undefined> {
    const data = { type: this.type, folderPath: path };
    return (await callServer<{ url?: string }>('create', buildAddress('shared/link'), data)).url;
  }

  async download(item: DriveItem): Promise<Blob> {
    type Answer = Outcome & { content: string; mimeType?: string; usableMimeType?: string };
    const answer = await callServer<Answer>('create', buildAddress('download'), this.#describe(item));
    if (!answer.success) throw new ExplainedError(app.lang.get('LBL_DRIVE_UNABLE_TO_DOWNLOAD'));
    const bytes = Uint8Array.from(atob(answer.content), (character) => character.charCodeAt(0));
    return new Blob([bytes], { type: answer.usableMimeType || answer.mimeType });
  }

  async delete(item: DriveItem): Promise<void> {
    checkOutcome(await callServer<Outcome>('create', buildAddress('delete'), this.#describe(item)));
  }

  #describe({ id, driveId, path }: DriveItem) {
    return { type: this.type, fileId: id, driveId, folderPath: path };
  }

  /** Takes a file over into the company's documents, for a record. */
  async createDocument({ id, name, driveId }: DriveItem, owner: FolderOwner): Promise<void> {
    const data = {
      fileId: id,
      fileName: name,
      recordModule: owner.module,
      recordId: owner.id,
      driveId,
      type: this.type,
    };
    checkOutcome(await callServer<Outcome>('create', buildAddress('createKorvelDocument'), data));
  }

  /** Copies a document, or all those of the record, into the record's folder. Gives what the server says of it. */
  async copyDocuments(owner: FolderOwner, document?: FolderOwner): Promise<string> {
    const { path, driveId } = await this.findFolderOf(owner);
    const folder = path.at(-1);
    if (folder && !isExisting(folder)) throw new ExplainedError(app.lang.get('LBL_FOLDER_NOT_FOUND'));
    const { module, id } = document ?? owner;
    const answer = await callServer<Outcome>(
      'create',
      buildAddress(document ? 'files/syncFile' : 'files/syncAll'),
      { module, recordId: id, path: folder?.folderId ?? 'root', driveId, type: this.type, folderPath: path },
    );
    checkOutcome(answer);
    return answer.message ?? '';
  }
}

/** The server takes some requests and then says that nothing came of them. */
function checkOutcome({ success, message }: Outcome, label = 'LBL_FAILED'): void {
  if (success === false) throw new ExplainedError(message || app.lang.get(label));
}
