/*
 * Keeps a separate tree of files in memory for each of three services and fills them all with the
 * same samples. Items lie in one flat map per drive and form a tree only through parentId, so
 * listing a folder scans the whole map. Adding and removing first look up the item with get, which
 * throws if the id is unknown.
 */
import { randomUUID } from 'node:crypto';
import { ApiError } from '../http/api-error.ts';
import type { StoredFile } from './file-store.ts';

export interface DriveItem {
  id: string;
  parentId: string;
  name: string;
  modifiedTime: string;
  /** Folders have none. */
  file?: StoredFile;
}

export const ROOT = 'root';

/** The folder for files that colleagues share. */
export const SHARED_ROOT = 'shared';

/** The files that a company stores at an outside service. */
export class Drive {
  readonly #items = new Map<string, DriveItem>();

  /** Finds an item by its id; the roots are folders, too. */
  find(id: unknown): DriveItem | undefined {
    // The roots aren't in the map but are made up on each call, so removing one empties it and the
    // root itself remains.
    if (id === ROOT || id === SHARED_ROOT) return { id, parentId: '', name: id, modifiedTime: '' };
    return this.#items.get(String(id));
  }

  get(id: unknown): DriveItem {
    const item = this.find(id);
    if (!item) throw new ApiError('not_found', 'This file or folder is no longer there');
    return item;
  }

  /** The content of a folder: folders first, then by name. */
  list(folderId: string): DriveItem[] {
    const items = [...this.#items.values()].filter(({ parentId }) => parentId === folderId);
    // A folder counts as 0 and a file as 1, so a negative difference puts the folder first; 0
    // leaves the order to the names.
    return items.sort((a, b) => Number(!!a.file) - Number(!!b.file) || a.name.localeCompare(b.name));
  }

  findByName(folderId: string, name: string): DriveItem | undefined {
    // Names needn't be unique: if a folder and a file share one, the sorting of list makes the
    // folder win.
    return this.list(folderId).find((item) => item.name === name);
  }

  add(folderId: string, name: string, file?: StoredFile): DriveItem {
    const parentId = this.get(folderId).id;
    // Cuts the milliseconds: 10:20:30.123Z becomes 10:20:30Z.
    const modifiedTime = `${new Date().toISOString().slice(0, 19)}Z`;
    const item: DriveItem = { id: randomUUID(), parentId, name, modifiedTime, file };
    this.#items.set(item.id, item);
    return item;
  }

  remove(id: unknown): void {
    const item = this.get(id);
    // Without this, the content would stay in the map and could still be found by id. The list is
    // a new array, so deletions don't disturb the loop.
    for (const inner of this.list(item.id)) this.remove(inner.id);
    this.#items.delete(item.id);
  }
}

const text = (name: string, content: string): StoredFile => ({
  name,
  type: 'text/plain',
  content: Buffer.from(content),
});

/** The drives of all services. Only some customers have a folder; the others are created on demand. */
export class Drives {
  readonly #drives = new Map(['google', 'onedrive', 'dropbox'].map((type) => [type, new Drive()]));

  constructor(customers: string[]) {
    for (const drive of this.#drives.values()) {
      const folder = drive.add(ROOT, 'Accounts');
      for (const customer of customers) {
        const own = drive.add(folder.id, customer);
        for (const name of ['Offer.txt', 'Notes from the visit.txt'])
          drive.add(own.id, name, text(name, customer));
        drive.add(own.id, 'Pictures');
      }
      const prices = drive.add(ROOT, 'Price lists');
      for (let number = 1; number <= 45; number++) {
        // The padding keeps the order by name numeric; otherwise, 10 would come before 2.
        const name = `Price list ${String(number).padStart(2, '0')}.txt`;
        drive.add(prices.id, name, text(name, `Prices, edition ${number}`));
      }
      drive.add(SHARED_ROOT, 'Opening hours.txt', text('Opening hours.txt', 'Closed on Mondays'));
    }
  }

  get(type: unknown): Drive {
    const drive = this.#drives.get(String(type));
    if (!drive) throw new ApiError('not_found', 'No such drive is connected');
    return drive;
  }
}
