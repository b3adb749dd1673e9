import type { SqlRow, SqlStatement, SqlValue } from '../../plugins/platform-calls';
import { openDatabase, type SqlDatabase } from '../../plugins/sql-database';
import { logError } from '../logger';
import type { BucketRows } from './bucket';
import { type BucketName, KeyValueStore, type StoreOptions } from './key-value-store';

/** Stores each bucket in a table of the phone's database. */
export class SqlKeyValueStore extends KeyValueStore {
  #statements?: StatementQueue;

  async open(options: StoreOptions): Promise<void> {
    try {
      this.#statements = new StatementQueue(await openDatabase(options));
    } catch (cause) {
      throw new Error(`Can't open SQL database ${options.name}`, { cause });
    }
  }

  protected openRows(bucket: BucketName): BucketRows {
    const statements = this.#statements;
    if (!statements) throw new Error('The key-value store is not open');
    // With the type TEXT, the database doesn't convert keys that look like numbers.
    const create = `CREATE TABLE IF NOT EXISTS ${bucket} (key TEXT PRIMARY KEY, value TEXT)`;
    // Statements run in order, so the first read doesn't have to wait for this. If it fails, so does that read.
    statements.run(create).catch(logError);
    return sqlRows(statements, bucket);
  }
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
  #waiting: WaitingStatement[] = [];
  #isRunning = false;

  constructor(database: SqlDatabase) {
    this.#database = database;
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
    try {
      const [rows = []] = await this.#database.transaction([statement]);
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
