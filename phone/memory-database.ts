import startSqlite, { type Database } from '@sqlite.org/sqlite-wasm';
import type { SqlRow, SqlStatement } from '../src/plugins/platform-calls.ts';
import type { DeviceDatabase } from '../src/plugins/sql-database.ts';
import { describe, runAll } from './run-statements.ts';

const sqlite = startSqlite();

/**
 * An in-memory SQL database for tests, which also works in Node.js. It returns the same results and errors as a phone's
 * database.
 */
export class MemoryDatabase implements DeviceDatabase {
  readonly name = ':memory:';
  readonly canEncrypt = false;
  /** There is no space left on the phone. */
  isFull = false;
  #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  async transaction(statements: SqlStatement[]): Promise<SqlRow[][]> {
    const { SQLite3Error, capi } = await sqlite;
    try {
      return this.#database.transaction(() => {
        const version = this.#version;
        const rows = runAll(this.#database, statements);
        // Even a deletion takes space: until the end of the transaction, the database keeps what was there before.
        if (this.isFull && this.#version !== version) throw new SQLite3Error(capi.SQLITE_FULL);
        return rows;
      });
    } catch (error) {
      throw describe(error);
    }
  }

  /** Changes with every written row or table. */
  get #version(): string {
    return [this.#database.changes(true), this.#database.selectValue('PRAGMA schema_version')].join();
  }

  async encrypt(): Promise<void> {
    throw { code: 0, message: 'This database stays as it is' };
  }

  async replaceFile(): Promise<void> {
    const { oo1 } = await sqlite;
    this.#database = new oo1.DB(':memory:');
  }

  /** The whole content, as the initial data for another database. */
  async copy(): Promise<Uint8Array<ArrayBuffer>> {
    const { capi } = await sqlite;
    return capi.sqlite3_js_db_export(this.#database);
  }

  close(): void {
    this.#database.close();
  }
}

export async function openMemoryDatabase(content?: Uint8Array<ArrayBuffer>): Promise<MemoryDatabase> {
  const { capi, oo1, wasm } = await sqlite;
  const database = new oo1.DB(':memory:');
  if (content) {
    const flags = capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_RESIZEABLE;
    const size = content.byteLength;
    database.checkRc(
      capi.sqlite3_deserialize(database, 'main', wasm.allocFromTypedArray(content), size, size, flags),
    );
  }
  return new MemoryDatabase(database);
}
