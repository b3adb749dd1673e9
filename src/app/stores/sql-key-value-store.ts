import type { SqlRow, SqlStatement, SqlValue } from '../../plugins/platform-calls';
import { isDamage, openDatabase, type SqlDatabase } from '../../plugins/sql-database';
import { logError } from '../logger';
import type { BucketRows } from './bucket';
import { type BucketName, KeyValueStore, type StoreOptions } from './key-value-store';

/** Stores each bucket in a table of the phone's database. */
export class SqlKeyValueStore extends KeyValueStore {
  #statements?: StatementQueue;
  readonly #buckets = new Set<BucketName>();

  async open(options: StoreOptions): Promise<void> {
    try {
      const database = await openDatabase(options);
      this.#statements = new StatementQueue(database, () => this.#repair(database));
    } catch (cause) {
      throw new Error(`Can't open SQL database ${options.name}`, { cause });
    }
  }

  protected openRows(bucket: BucketName): BucketRows {
    const statements = this.#statements;
    if (!statements) throw new Error('The key-value store is not open');
    this.#buckets.add(bucket);
    // Statements run in order, so the first read doesn't have to wait for this. If it fails, so does that read.
    statements.run(createTable(bucket)).catch(logError);
    return sqlRows(statements, bucket);
  }

  /** Replaces a damaged file. What can't be read comes from the server again, or the user can choose it again. */
  async #repair(database: SqlDatabase): Promise<void> {
    logError('The settings are damaged. They continue in a new file.');
    const readAll = (bucket: BucketName) =>
      database.run(`SELECT key, value FROM ${bucket}`).catch((): SqlRow[] => []);
    // Without the cache, nobody knows whose the other buckets are.
    const isOwned = (await readAll('ac')).length > 0;
    const statements: SqlStatement[] = [];
    for (const bucket of this.#buckets) {
      const sql = `INSERT OR IGNORE INTO ${bucket} (key, value) VALUES (?, ?)`;
      const rows = isOwned ? await readAll(bucket) : [];
      const copies = rows.map(({ key = null, value = null }) => ({ sql, params: [key, value] }));
      statements.push({ sql: createTable(bucket) }, ...copies);
    }
    await database.replaceFile();
    await database.transaction(statements);
  }
}

/** With the type TEXT, the database doesn't convert keys that look like numbers. */
function createTable(bucket: BucketName): string {
  return `CREATE TABLE IF NOT EXISTS ${bucket} (key TEXT PRIMARY KEY, value TEXT)`;
}

interface WaitingStatement {
  statement: SqlStatement;
  resolve(rows: SqlRow[]): void;
  reject(error: unknown): void;
}

/**
 * Runs statements in order. A transaction is slow, so statements that arrive together, or while another one runs, are
 * combined.
 */
class StatementQueue {
  readonly #database: SqlDatabase;
  /** Called once if the database is damaged. */
  #repair?: () => Promise<void>;
  #waiting: WaitingStatement[] = [];
  #isRunning = false;

  constructor(database: SqlDatabase, repair: () => Promise<void>) {
    this.#database = database;
    this.#repair = repair;
  }

  run(sql: string, params: SqlValue[] = []): Promise<SqlRow[]> {
    return new Promise((resolve, reject) => {
      this.#waiting.push({ statement: { sql, params }, resolve, reject });
      if (!this.#isRunning) this.#runAll();
    });
  }

  async #runAll(): Promise<void> {
    this.#isRunning = true;
    await Promise.resolve();
    while (this.#waiting.length) {
      const statements = this.#waiting;
      this.#waiting = [];
      // If one statement fails, run each on its own so that the others succeed.
      if (!(await this.#runTogether(statements))) for (const each of statements) await this.#runAlone(each);
    }
    this.#isRunning = false;
  }

  async #runTogether(waiting: WaitingStatement[]): Promise<boolean> {
    if (waiting.length < 2) return false;
    try {
      const answers = await this.#database.transaction(waiting.map(({ statement }) => statement));
      for (const [index, { resolve }] of waiting.entries()) resolve(answers[index] ?? []);
      return true;
    } catch {
      return false;
    }
  }

  async #runAlone({ statement, resolve, reject }: WaitingStatement): Promise<void> {
    const run = () => this.#database.run(statement.sql, statement.params);
    try {
      const rows = await run().catch(async (error) => {
        const repair = this.#repair;
        if (!isDamage(error) || !repair) throw error;
        this.#repair = undefined;
        await repair();
        return run();
      });
      resolve(rows);
    } catch (error) {
      reject(error);
    }
  }
}

function sqlRows(database: StatementQueue, bucket: BucketName): BucketRows {
  return {
    async read(key) {
      const [row] = await database.run(`SELECT value FROM ${bucket} WHERE key = ? LIMIT 1`, [key]);
      return row && String(row.value);
    },
    async readAll() {
      const rows = await database.run(`SELECT key, value FROM ${bucket}`);
      return rows.map(({ key, value }) => [String(key), String(value)]);
    },
    async write(key, text) {
      await database.run(`REPLACE INTO ${bucket} (key, value) values (?, ?)`, [key, text]);
    },
    async remove(key) {
      await database.run(`DELETE FROM ${bucket} WHERE key = ?`, [key]);
    },
    async clear() {
      await database.run(`DELETE FROM ${bucket}`);
    },
  };
}
