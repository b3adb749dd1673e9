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

export const isExisting = ({ folderId, isNotExist }: FolderEntry): boolean =>
  Boolean(folderId) && !isNotExist;

/** The server sends a path as a list, or as the JSON text of one. */
export function readPath(value: unknown): FolderPath {
  const path: unknown = typeof value === 'string' && value ? JSON.parse(value) : value;
  return Array.isArray(path) ? path : [];
}

/**
 * Looks each folder up in the one before it. What would lie in a missing folder is missing too: asked for without a
 * parent, a folder of the same name elsewhere would be taken for it.
 */
export async function locateFolders(
  [root, ...folders]: FolderPath,
  find: (folder: FolderEntry, parent: FolderEntry) => Promise<{ id: string } | undefined>,
): Promise<FolderPath> {
  if (!root) return [];
  const path = [root];
  let parent = root;
  for (const folder of folders) {
    const found = isExisting(parent) ? await find(folder, parent) : undefined;
    parent = found ? { ...folder, folderId: found.id } : { ...folder, folderId: '', isNotExist: true };
    path.push(parent);
  }
  return path;
}
