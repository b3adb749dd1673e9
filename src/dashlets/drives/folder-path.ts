/** A folder on the way from the root of a drive. */
export interface FolderEntry {
  name: string;
  folderId?: string;
  driveId?: string;
  sharedWithMe?: boolean;
  /** It has still to be made. */
  isNotExist?: boolean;
}

/** The way to a folder, which is the last entry. */
export type FolderPath = FolderEntry[];

const ROOT = 'root';

export const OWN_ROOT: FolderEntry = { name: 'My files', folderId: ROOT };
export const SHARED_ROOT: FolderEntry = { name: 'Shared', folderId: ROOT, sharedWithMe: true };

export const isRoot = ({ folderId }: FolderEntry): boolean => folderId === ROOT;

/** Not by its id: some services know folders by their names alone. */
export const isExisting = ({ isNotExist }: FolderEntry): boolean => !isNotExist;

/** The server sends a path as a list, or as the JSON text of one. */
export function readPath(value: unknown): FolderPath {
  const path: unknown = typeof value === 'string' && value ? JSON.parse(value) : value;
  return Array.isArray(path) ? path : [];
}

/**
 * Looks each folder up in the one before it, from the first that is known or else from the root. What would lie in a
 * missing folder is missing too: asked for without a parent, a folder of the same name elsewhere would be taken for it.
 */
export async function locateFolders(
  folders: FolderPath,
  find: (folder: FolderEntry, parent: FolderEntry) => Promise<{ id: string } | undefined>,
): Promise<FolderPath> {
  const path = folders.slice(0, folders[0]?.folderId ? 1 : 0);
  let parent = path[0] ?? OWN_ROOT;
  for (const folder of folders.slice(path.length)) {
    const found = isExisting(parent) ? await find(folder, parent) : undefined;
    parent = found ? { ...folder, folderId: found.id } : { ...folder, folderId: '', isNotExist: true };
    path.push(parent);
  }
  return path;
}
