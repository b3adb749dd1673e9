import { isObject } from 'lodash-es';
import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import type { SqlRow, SqlStatement } from '../../plugins/platform-calls';
import type { DeviceDatabase } from '../../plugins/sql-database';
import type { CallerIdContact } from './caller-id-contact';

/** The phone's native code reads these tables, so their layout is fixed. */
const TABLES = {
  preferences: 'key TEXT, value TEXT, type TEXT',
  contacts: 'id TEXT PRIMARY KEY, module TEXT, name TEXT COLLATE NOCASE, date_modified TEXT',
  // Each number belongs to the first contact that was stored with it.
  phones: 'number INTEGER PRIMARY KEY, contact_id TEXT, FOREIGN KEY(contact_id) REFERENCES contacts(id)',
  // The changes since the phone last read the other tables. Only iPhones use it.
  patch: 'id INTEGER PRIMARY KEY, action TEXT, number INTEGER, name TEXT COLLATE NOCASE',
};

/** Rows of `phones` refer to rows of `contacts`, so delete them first. */
const REMOVAL_ORDER = ['preferences', 'patch', 'phones', 'contacts'];

export interface ModuleStats {
  recordCount: number;
  phoneCount: number;
}

export interface CallerQuery {
  /** The number of callers to read, starting with the least recently changed. Applied before the other conditions. */
  limit?: number;
  offset?: number;
  idList?: string[];
  phoneNumber?: string;
}

declare module '../../framework/app' {
  interface Services {
    /** Undefined until callers are needed for the first time. */
    callerIdStorage?: CallerIdStorage;
  }
}

/** Stores the callers that the phone can name. */
export class CallerIdStorage {
  readonly #open: () => Promise<DeviceDatabase>;
  #database?: DeviceDatabase;

  constructor(open: () => Promise<DeviceDatabase>) {
    this.#open = open;
  }

  /** Creates missing tables. */
  async initialize(): Promise<void> {
    const tables = Object.entries(TABLES);
    await this.#run(
      tables.map(([name, columns]) => ({ sql: `CREATE TABLE IF NOT EXISTS ${name} (${columns})` })),
    );
  }

  async drop(): Promise<void> {
    await this.#run(REMOVAL_ORDER.map((table) => ({ sql: `DROP TABLE IF EXISTS ${table}` })));
  }

  async dropData(): Promise<void> {
    await this.initialize();
    await this.#run(REMOVAL_ORDER.map((table) => ({ sql: `DELETE FROM ${table}` })));
  }

  /** The number of stored records and phone numbers of a module. */
  async getStats(module: string): Promise<ModuleStats> {
    const [[row] = []] = await this.#run([
      {
        sql: `SELECT COUNT(DISTINCT id) AS records, COUNT(number) AS phones
          FROM contacts LEFT JOIN phones ON contact_id = id WHERE module = ?`,
        params: [module],
      },
    ]);
    return { recordCount: Number(row?.records), phoneCount: Number(row?.phones) };
  }

  /**
   * Whether a list with the newest records first was stored up to this record. Records with the same date have no fixed
   * order, so any of them will do.
   */
  async reaches({ id, module, dateModified }: CallerIdContact): Promise<boolean> {
    const sql = 'SELECT id FROM contacts WHERE id = ? OR (module = ? AND date_modified <= ?) LIMIT 1';
    const [rows = []] = await this.#run([{ sql, params: [id, module, dateModified] }]);
    return rows.length > 0;
  }

  /** The callers that have a number. Empty if they can't be read. */
  async getRecords({ limit, offset = 0, idList, phoneNumber }: CallerQuery = {}): Promise<CallerIdContact[]> {
    const conditions = [
      idList && `contact_id IN (${idList.map(() => '?').join()})`,
      phoneNumber !== undefined && 'number = ?',
    ];
    const sql = `SELECT id, module, name, date_modified, GROUP_CONCAT(number) AS numbers
      FROM (SELECT * FROM contacts ORDER BY date_modified, id LIMIT ? OFFSET ?) JOIN phones ON contact_id = id
      WHERE ${['1', ...conditions.filter(Boolean)].join(' AND ')} GROUP BY id ORDER BY date_modified, id`;
    const params = [
      limit ?? -1,
      offset,
      ...(idList ?? []),
      ...(phoneNumber === undefined ? [] : [phoneNumber]),
    ];
    try {
      const [rows = []] = await this.#run([{ sql, params }]);
      return rows.map(readContact);
    } catch (error) {
      logError('DB error', error);
      return [];
    }
  }

  /** Adds callers. Existing records and numbers stay unchanged. */
  async saveRecords(contacts: CallerIdContact[]): Promise<void> {
    await this.#run(contacts.flatMap(insertContact));
  }

  /** Replaces changed records, and notes the differences for iPhones. */
  async updateRecords(contacts: CallerIdContact[]): Promise<void> {
    const ids = contacts.map(({ id }) => id);
    const isOneOf = `IN (${ids.map(() => '?').join()})`;
    const removed = `INSERT INTO patch (action, number) SELECT 'DELETE', number FROM phones WHERE contact_id ${isOneOf}`;
    const added = `INSERT INTO patch (action, number, name)
      SELECT 'INSERT', number, name FROM phones JOIN contacts ON contact_id = contacts.id WHERE contact_id ${isOneOf}`;
    const note = (sql: string) => (app.platform.ios ? [{ sql, params: ids }] : []);
    await this.#run([
      ...note(removed),
      { sql: `DELETE FROM phones WHERE contact_id ${isOneOf}`, params: ids },
      { sql: `DELETE FROM contacts WHERE id ${isOneOf}`, params: ids },
      ...contacts.filter(({ deleted }) => !deleted).flatMap(insertContact),
      ...note(added),
    ]);
  }

  /** Clears the noted changes after the phone has read them. */
  async cleanPatch(): Promise<void> {
    await this.#run([{ sql: 'DELETE FROM patch' }]);
  }

  async #run(statements: SqlStatement[]): Promise<SqlRow[][]> {
    if (!statements.length) return [];
    this.#database ??= await this.#open();
    try {
      return await this.#database.transaction(statements);
    } catch (error) {
      throw new Error(describe(error), { cause: error });
    }
  }
}

function insertContact({ id, module, name, dateModified, phoneNumbers }: CallerIdContact): SqlStatement[] {
  return [
    {
      sql: 'INSERT OR IGNORE INTO contacts (id, module, name, date_modified) VALUES (?, ?, ?, ?)',
      params: [id, module, name, dateModified],
    },
    ...phoneNumbers.map((number) => ({
      sql: 'INSERT OR IGNORE INTO phones (number, contact_id) VALUES (?, ?)',
      params: [number, id],
    })),
  ];
}

function readContact(row: SqlRow): CallerIdContact {
  return {
    id: String(row.id),
    module: String(row.module),
    name: String(row.name),
    dateModified: String(row.date_modified),
    phoneNumbers: String(row.numbers).split(','),
    deleted: false,
  };
}

function describe(error: unknown): string {
  return isObject(error) && 'code' in error && 'message' in error
    ? `${error.code}:${error.message}`
    : String(error);
}
