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
}

/** A database on the phone. */
export class SqlDatabase implements DeviceDatabase {
  readonly name: string;
  readonly canEncrypt: boolean;

  constructor(name: string, canEncrypt: boolean) {
    this.name = name;
    this.canEncrypt = canEncrypt;
  }

  /** Runs a single statement in its own transaction. */
  async run(sql: string, params: SqlValue[] = []): Promise<SqlRow[]> {
    const [rows = []] = await this.transaction([{ sql, params }]);
    return rows;
  }

  /** Runs all statements or none, and returns the rows of each. */
  transaction(statements: SqlStatement[]): Promise<SqlRow[][]> {
    return callNative('Database', 'transaction', this.name, statements);
  }

  /** Encrypts the database in place. The key never leaves the phone's native code. */
  encrypt(): Promise<void> {
    return callNative('Database', 'encrypt', this.name);
  }
}

/** Opens a database on the phone, and creates it if it doesn't exist. */
export async function openDatabase(options: DatabaseOptions): Promise<SqlDatabase> {
  const { canEncrypt } = await callNative('Database', 'open', { ...options, bgType: 1 });
  return new SqlDatabase(options.name, canEncrypt);
}
