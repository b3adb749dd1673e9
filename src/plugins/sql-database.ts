import { callNative } from './native-bridge';
import type { DatabaseOptions, SqlRow, SqlStatement, SqlValue } from './platform-calls';

/** Why the database refused: 4 when the device is full, 5 for a statement it can't run, 0 for the rest. */
export interface SqlError {
  code: number;
  message: string;
}

/** What records on the device need of a database. Transactions run one after another; one that fails leaves no trace. */
export interface DeviceDatabase {
  readonly name: string;
  readonly canEncrypt: boolean;
  /** Runs all statements or none, and gives the rows of each. Fails with an `SqlError`. */
  transaction(statements: SqlStatement[]): Promise<SqlRow[][]>;
  /** Encrypts the database in place. */
  encrypt(): Promise<void>;
}

/** A database of the phone. */
export class SqlDatabase implements DeviceDatabase {
  readonly name: string;
  readonly canEncrypt: boolean;

  constructor(name: string, canEncrypt: boolean) {
    this.name = name;
    this.canEncrypt = canEncrypt;
  }

  /** Runs one statement in a transaction of its own. */
  async run(sql: string, params: SqlValue[] = []): Promise<SqlRow[]> {
    const [rows = []] = await this.transaction([{ sql, params }]);
    return rows;
  }

  /** Runs all statements or none, and gives the rows of each. */
  transaction(statements: SqlStatement[]): Promise<SqlRow[][]> {
    return callNative('Database', 'transaction', this.name, statements);
  }

  /** Encrypts the database in place. The key never leaves the phone's side. */
  encrypt(): Promise<void> {
    return callNative('Database', 'encrypt', this.name);
  }
}

/** Opens a database of the phone, a new one when there is none of this name. */
export async function openDatabase(options: DatabaseOptions): Promise<SqlDatabase> {
  const { canEncrypt } = await callNative('Database', 'open', { ...options, bgType: 1 });
  return new SqlDatabase(options.name, canEncrypt);
}
