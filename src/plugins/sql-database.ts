import { membersOf } from '../framework/utils/members';
import { callNative } from './native-bridge';
import type { DatabaseOptions, SqlRow, SqlStatement, SqlValue } from './platform-calls';

/**
 * The reason for the error: 4 for a full device, 5 for a statement that the database can't run, 0 for anything else.
 */
export interface SqlError {
  code: number;
  message: string;
}

/** The database functions that offline mode needs. Transactions run one after another. A failed one changes nothing. */
export interface DeviceDatabase {
  readonly name: string;
  readonly canEncrypt: boolean;
  /** Runs all statements or none, and returns the rows of each. Fails with an `SqlError`. */
  transaction(statements: SqlStatement[]): Promise<SqlRow[][]>;
  /** Encrypts the database in place. */
  encrypt(): Promise<void>;
  /** Leaves the file, which is damaged, and continues with a new one, also after a restart. */
  replaceFile(): Promise<void>;
}

/** A database on the phone. */
export class SqlDatabase implements DeviceDatabase {
  canEncrypt = false;
  readonly #options: DatabaseOptions;
  /** Each new file has the next number. */
  #number: number;
  /** The error of a file that the phone can't open because it is damaged. */
  #damage?: unknown;

  constructor(options: DatabaseOptions) {
    this.#options = options;
    this.#number = Number(localStorage.getItem(this.#key) ?? 1);
  }

  /** The name of the file. */
  get name(): string {
    const { name } = this.#options;
    return this.#number > 1 ? `${name}-${this.#number}` : name;
  }

  get #key(): string {
    return `database:${this.#options.name}`;
  }

  async open(): Promise<void> {
    this.#damage = undefined;
    try {
      const { canEncrypt } = await callNative('Database', 'open', {
        ...this.#options,
        name: this.name,
        bgType: 1,
      });
      this.canEncrypt = canEncrypt;
    } catch (error) {
      if (!isDamage(error)) throw error;
      this.#damage = error;
    }
  }

  async replaceFile(): Promise<void> {
    this.#number += 1;
    localStorage.setItem(this.#key, String(this.#number));
    await this.open();
  }

  /** Runs a single statement in its own transaction. */
  async run(sql: string, params: SqlValue[] = []): Promise<SqlRow[]> {
    const [rows = []] = await this.transaction([{ sql, params }]);
    return rows;
  }

  /** Runs all statements or none, and returns the rows of each. */
  async transaction(statements: SqlStatement[]): Promise<SqlRow[][]> {
    if (this.#damage) throw this.#damage;
    return callNative('Database', 'transaction', this.name, statements);
  }

  /** Encrypts the database in place. The key never leaves the phone's native code. */
  encrypt(): Promise<void> {
    return callNative('Database', 'encrypt', this.name);
  }
}

/**
 * Opens a database on the phone, and creates it if it doesn't exist. If its file is damaged, each transaction says so.
 */
export async function openDatabase(options: DatabaseOptions): Promise<SqlDatabase> {
  const database = new SqlDatabase(options);
  await database.open();
  return database;
}

/** Whether the error says that the file is damaged, in SQLite's own words. All other errors can pass. */
export function isDamage(error: unknown): boolean {
  return /malformed|not a database/.test(String(membersOf(error).message));
}
