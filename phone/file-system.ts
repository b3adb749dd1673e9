/*
 * Keeps files as blobs in IndexedDB and describes them with file addresses. Each operation on
 * stored files opens the database, makes one request in its own transaction and closes the
 * database again. Folders don't exist by themselves; they are only the beginning of a path.
 */
import type { StoredFile } from '../src/plugins/platform-calls.ts';
import type { Answers } from './stand-in-phone.ts';

const DATABASE = 'phone-files';
const STORE = 'files';

/** The phone's files, in a browser database that survives a reload. The key is the path. */
export const fileSystem: Answers['FileSystem'] = {
  getRoot: () => 'file:///data/',
  async read(folder, name) {
    // A missing key gives undefined rather than an error. An empty file is still a Blob and passes
    // the check.
    const content = await run<Blob | undefined>('readonly', (files) => files.get(toPath(folder, name)));
    if (!content) throw new Error(`There is no file ${name}`);
    return { ...describe(folder, name, content), binary: await content.arrayBuffer() };
  },
  async write(folder, name, content) {
    await run('readwrite', (files) => files.put(content, toPath(folder, name)));
    return describe(folder, name, content);
  },
  async remove(folder, name) {
    await run('readwrite', (files) => files.delete(toPath(folder, name)));
  },
  async list(folder) {
    // For the folder a, the prefix is a/. The path a/b.txt gives b.txt, while a/c/d.txt leaves
    // c/d.txt, which is dropped because it lies in a subfolder.
    const prefix = toPath(folder, '');
    const paths = await run<IDBValidKey[]>('readonly', (files) => files.getAllKeys());
    const names = paths.map(String).filter((path) => path.startsWith(prefix));
    return names
      .map((path) => path.slice(prefix.length))
      .filter((name) => !name.includes('/'))
      .map((name) => describe(folder, name));
  },
};

const toPath = (folder: string, name: string) => (folder ? `${folder}/${name}` : name);

/** The URL of a file is only valid while the page is open. */
function describe(folder: string, name: string, content?: Blob): StoredFile {
  const path = toPath(folder, name);
  return {
    name,
    uri: encodeURI(`file:///data/${path}`),
    url: content ? URL.createObjectURL(content) : '',
    internalUri: encodeURI(`phonefile://localhost/${path}`),
  };
}

async function run<Result>(
  mode: IDBTransactionMode,
  ask: (files: IDBObjectStore) => IDBRequest,
): Promise<Result> {
  const opening = indexedDB.open(DATABASE);
  // Runs only when the browser has no such database yet. A further store would need a higher
  // version number in open.
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
  const database = await settle<IDBDatabase>(opening);
  try {
    return await settle<Result>(ask(database.transaction(STORE, mode).objectStore(STORE)));
  } finally {
    // A transaction that is still running completes before the connection really closes.
    database.close();
  }
}

function settle<Result>(request: IDBRequest): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}
