import startSqlite, {
  type Database,
  type PreparedStatement,
  type SAHPoolUtil,
} from '@sqlite.org/sqlite-wasm';
import type { SqlRow, SqlStatement, SqlValue } from '../src/plugins/platform-calls.ts';
import type { SqlError } from '../src/plugins/sql-database.ts';
import type { DatabaseAnswer, DatabaseRequest } from './database.ts';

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

/** SQLite's numbers for full (13), a failed write, as when the browser's storage is full (10), a wrong text (1). */
const CODES: Record<number, number> = { 13: 4, 10: 4, 1: 5 };

const databases = new Map<string, Database>();
// Started with the page, so that the files are ready when the app asks. Each call hears of a failure.
const files = openFiles();
files.catch(() => {});

const actions = {
  async open(name: string): Promise<void> {
    const { OpfsSAHPoolDb } = await files;
    if (!databases.has(name)) databases.set(name, new OpfsSAHPoolDb(`/${name}`));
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

/** Runs the statements in order. A text that comes again, as in a mass write, is prepared once. */
function runAll(database: Database, statements: SqlStatement[]): SqlRow[][] {
  const prepared = new Map<string, PreparedStatement>();
  try {
    return statements.map(({ sql, params = [] }) => {
      const statement = prepared.get(sql) ?? database.prepare(sql);
      prepared.set(sql, statement);
      return run(statement, params);
    });
  } finally {
    for (const statement of prepared.values()) statement.finalize();
  }
}

function run(statement: PreparedStatement, params: SqlValue[]): SqlRow[] {
  const rows: SqlRow[] = [];
  if (params.length > 0) statement.bind(params);
  // Texts, numbers and nulls are all that a statement binds, so they are all that a row holds.
  while (statement.step()) rows.push(statement.get({}) as SqlRow);
  statement.reset(true);
  return rows;
}

/**
 * Only one page can hold the files. The one that was just left may still do so for a moment; another tab keeps
 * them, and then this page has to do without. Whatever happens here, the stored data stays as it is.
 */
async function openFiles(): Promise<SAHPoolUtil> {
  const sqlite = await startSqlite();
  const deadline = performance.now() + RELEASE_TIME;
  for (;;) {
    try {
      return await sqlite.installOpfsSAHPoolVfs(POOL);
    } catch (error) {
      if (!isHeldElsewhere(error)) throw error;
      if (performance.now() > deadline) throw new Error(OPEN_ELSEWHERE);
    }
    await new Promise((resolve) => setTimeout(resolve, RETRY_INTERVAL * (1 + Math.random())));
  }
}

const isHeldElsewhere = (error: unknown) =>
  error instanceof DOMException && error.name === 'NoModificationAllowedError';

/** Tells an error by the numbers that the app knows from phones. */
function describe(error: unknown): SqlError {
  const message = error instanceof Error ? error.message : String(error);
  const sqliteCode = error instanceof Error && 'resultCode' in error ? Number(error.resultCode) : 0;
  return { code: CODES[sqliteCode & 0xff] ?? 0, message };
}
