import startSqlite, { type Database } from '@sqlite.org/sqlite-wasm';
import type { SqlRow, SqlStatement } from '../src/plugins/platform-calls.ts';
import type { DatabaseAnswer, DatabaseRequest } from './database.ts';
import { describe, runAll } from './run-statements.ts';

/** A page that was just left lets go of its files a moment later. */
const RELEASE_TIME = 2000;
const RETRY_INTERVAL = 100;

const OPEN_ELSEWHERE = 'The app is open in another tab. Close that tab and load this page again.';

const POOL = {
  preserveOnInitFailure: true,
  forceReinitIfPreviouslyFailed: true,
  /** Two files for each database and some to spare. */
  initialCapacity: 12,
};

/** Where databases lie: in files, or in memory until the page is left. */
interface Storage {
  isLasting: boolean;
  open(name: string): Database;
}

const databases = new Map<string, Database>();
// Started with the page, so that the files are ready when the app asks. Each call hears of a failure.
const storage = openStorage();
storage.catch(() => {});

const actions = {
  /** Tells whether the database outlasts the page. */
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
    // The phone's side of the worker sends what the action takes.
    const act = actions[action] as (...args: unknown[]) => unknown;
    return { id, result: await act(...args) };
  } catch (error) {
    return { id, error: describe(error) };
  }
}

/**
 * Only one page can hold the files. The one that was just left may still do so for a moment; another tab keeps
 * them, and then this page has to do without. Whatever happens here, the stored data stays as it is.
 */
async function openStorage(): Promise<Storage> {
  const sqlite = await startSqlite();
  if (!hasFiles()) return { isLasting: false, open: () => new sqlite.oo1.DB(':memory:') };
  const deadline = performance.now() + RELEASE_TIME;
  for (;;) {
    try {
      const { OpfsSAHPoolDb } = await sqlite.installOpfsSAHPoolVfs(POOL);
      return { isLasting: true, open: (name) => new OpfsSAHPoolDb(`/${name}`) };
    } catch (error) {
      if (!isHeldElsewhere(error)) throw error;
      if (performance.now() > deadline) throw new Error(OPEN_ELSEWHERE);
    }
    await new Promise((resolve) => setTimeout(resolve, RETRY_INTERVAL * (1 + Math.random())));
  }
}

const isHeldElsewhere = (error: unknown) =>
  error instanceof DOMException && error.name === 'NoModificationAllowedError';

/** A page that comes over plain http from another machine has no files, and some browsers have none at all. */
const hasFiles = () => 'storage' in navigator && 'createSyncAccessHandle' in FileSystemFileHandle.prototype;
