/** A folder on the path from the root of a drive. */
export interface FolderEntry {
  name: string;
  folderId?: string;
  driveId?: string;
  sharedWithMe?: boolean;
  /** The folder doesn't exist yet. */
  isNotExist?: boolean;
}

/** The path to a folder, which is the last entry. */
export type FolderPath = FolderEntry[];

const ROOT = 'root';

export const OWN_ROOT: FolderEntry = { name: 'My files', folderId: ROOT };
export const SHARED_ROOT: FolderEntry = { name: 'Shared', folderId: ROOT, sharedWithMe: true };

export const isRoot = ({ folderId }: FolderEntry): boolean => folderId === ROOT;

/** Doesn't check the id, because some services identify folders only by name. */
export const isFolderExisting = ({ isNotExist }: FolderEntry): boolean => !isNotExist;

/** Reads a path that the server sends as a list or as JSON text. It can name the ids of folders in two ways. */
export function readPath(value: unknown): FolderPath {
  const path: unknown = typeof value === 'string' && value ? JSON.parse(value) : value;
  const folders: (FolderEntry & { id?: string })[] = Array.isArray(path) ? path : [];
  return folders.map(({ id, ...folder }) => (id ? { folderId: id, ...folder } : folder));
}

/**
 * Looks up each folder inside the previous one, starting at the first known folder or at the root. Everything inside a
 * missing folder is missing too. A search without a parent could find a folder with the same name elsewhere.
 */
export async function locateFolders(
  folders: FolderPath,
  find: (folder: FolderEntry, parent: FolderEntry) => Promise<{ id: string } | undefined>,
): Promise<FolderPath> {
  const path = folders.slice(0, folders[0]?.folderId ? 1 : 0);
  let parent = path[0] ?? OWN_ROOT;
  for (const folder of folders.slice(path.length)) {
    const found = isFolderExisting(parent) ? await find(folder, parent) : undefined;
    parent = found ? { ...folder, folderId: found.id } : { ...folder, folderId: '', isNotExist: true };
    path.push(parent);
  }
  return path;
}
