import { openDatabase, type SqlDatabase } from '../../plugins/sql-database';
import type { BucketRows } from './bucket';
import { type BucketName, KeyValueStore, type StoreOptions } from './key-value-store';

/** Keeps each bucket in a table of the phone's database. */
export class SqlKeyValueStore extends KeyValueStore {
  #database?: SqlDatabase;

  async open(options: StoreOptions): Promise<void> {
    try {
      this.#database = await openDatabase(options);
    } catch (cause) {
      throw new Error(`Can't open SQL database ${options.name}`, { cause });
    }
  }

  protected async openRows(bucket: BucketName): Promise<BucketRows> {
    const database = this.#database;
    if (!database) throw new Error('The key-value store is not open');
    // A key that looks like a number stays the text that it is: the column holds texts.
    await database.run(`CREATE TABLE IF NOT EXISTS ${bucket} (key TEXT PRIMARY KEY, value TEXT)`);
    return sqlRows(database, bucket);
  }
}

function sqlRows(database: SqlDatabase, bucket: BucketName): BucketRows {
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
