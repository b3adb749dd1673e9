import startSqlite, { type Database } from '@sqlite.org/sqlite-wasm';
import type { SqlRow, SqlStatement } from '../src/plugins/platform-calls.ts';
import type { DatabaseAnswer, DatabaseRequest } from './database.ts';
import { describe, runAll } from './run-statements.ts';

/** After a reload, the previous page releases its files only after a moment. */
const RELEASE_TIME = 2000;
const RETRY_INTERVAL = 100;

const OPEN_ELSEWHERE = 'The app is open in another tab. Close that tab and load this page again.';

const POOL = { preserveOnInitFailure: true, forceReinitIfPreviouslyFailed: true };

/** Two files for each database, and some spare ones. */
const FILES = 12;

/**
 * Each access to a file of the browser takes long, so read much at once. The files belong to this page alone, so what
 * was read stays valid.
 */
const FAST_FILES = 'PRAGMA page_size = 32768; PRAGMA locking_mode = EXCLUSIVE';

/** Where databases are stored: in files, or in memory until the page is closed. */
interface Storage {
  isLasting: boolean;
  open(name: string): Database;
}

const databases = new Map<string, Database>();
// Starts at once, so that the files are ready when the app asks. If it fails, each call reports the error.
const storage = openStorage();
storage.catch(() => {});

const actions = {
  /** Returns whether the database survives a reload. */
  async open(name: string): Promise<boolean> {
    const { isLasting, open } = await storage;
    if (!databases.has(name)) databases.set(name, open(name));
    return isLasting;
  },

  transaction(name: string, statements: SqlStatement[]): SqlRow[][] {
    const database = databases.get(name);
    if (!database) throw new Error(`The database ${name} is not open`);
    return database.transaction(() => runAll(database, statements));
  },
};

self.onmessage = async ({ data }: MessageEvent<DatabaseRequest>) => {
  const answer = await carryOut(data);
  self.postMessage(answer);
};

async function carryOut({ id, action, args }: DatabaseRequest): Promise<DatabaseAnswer> {
  try {
    // The other side of the worker sends the arguments that the action expects.
    const act = actions[action] as (...args: unknown[]) => unknown;
    return { id, result: await act(...args) };
  } catch (error) {
    return { id, error: describe(error) };
  }
}

/**
 * Only one page can open the files. After a reload, the previous page may still hold them for a moment, so try again.
 * If another tab holds them, opening fails. The stored data is never changed here.
 */
async function openStorage(): Promise<Storage> {
  const sqlite = await startSqlite();
  if (!(await hasFiles())) return { isLasting: false, open: () => new sqlite.oo1.DB(':memory:') };
  const deadline = performance.now() + RELEASE_TIME;
  for (;;) {
    try {
      const pool = await sqlite.installOpfsSAHPoolVfs(POOL);
      // A previous page may have been closed before it had created them all.
      await pool.reserveMinimumCapacity(FILES);
      return {
        isLasting: true,
        open: (name) => new pool.OpfsSAHPoolDb(`/${name}`).exec(FAST_FILES),
      };
    } catch (error) {
      if (!isHeldElsewhere(error)) throw error;
      if (performance.now() > deadline) throw new Error(OPEN_ELSEWHERE);
    }
    await new Promise((resolve) => setTimeout(resolve, RETRY_INTERVAL * (1 + Math.random())));
  }
}

const isHeldElsewhere = (error: unknown) =>
  error instanceof DOMException && error.name === 'NoModificationAllowedError';

/**
 * Pages served over plain http from another machine have no access to files, and some browsers don't support them. Firefox
 * refuses them to private windows.
 */
async function hasFiles(): Promise<boolean> {
  if (!('storage' in navigator && 'createSyncAccessHandle' in FileSystemFileHandle.prototype)) return false;
  try {
    await navigator.storage.getDirectory();
    return true;
  } catch (error) {
    if (error instanceof DOMException && error.name === 'SecurityError') return false;
    throw error;
  }
}
