import { difference, map } from 'lodash-es';
import { SerialQueue } from '../../../framework/utils/serial-queue';
import type { SqlRow, SqlStatement } from '../../../plugins/platform-calls';
import type { LogRow } from '../../sql/log-row';
import {
  type RowStatement,
  selectAllTransactions,
  selectTransactionsById,
  toLogRow,
} from '../../sql/log-statements';
import { serviceTables } from '../../sql/service-tables';

/**
 * All waiting changes, in the order in which the user has made them. They are needed for each change that is sent, and there
 * can be hundreds. So only the rows are read that were written since.
 */
export class KeptLog {
  readonly #select: (statements: SqlStatement[]) => Promise<SqlRow[][]>;
  readonly #rows = new Map<string, LogRow>();
  /** The ids of the rows that were written since the last read. Undefined if any row can be different. */
  #written?: Set<string>;
  readonly #queue = new SerialQueue();

  constructor(select: (statements: SqlStatement[]) => Promise<SqlRow[][]>) {
    this.#select = select;
  }

  /** Must know of every statement that can write to the database. */
  noteWrites(statements: (SqlStatement | RowStatement)[]): void {
    for (const statement of statements) {
      if ('txIds' in statement) for (const txId of statement.txIds) this.#written?.add(txId);
      else if (statement.sql.includes(serviceTables.log.name)) this.forget();
    }
  }

  /** Keeps a row that the full device couldn't store, until it is written again or the app ends. */
  keep(row: LogRow): void {
    this.#written?.delete(row._tx_uid);
    this.#rows.set(row._tx_uid, row);
  }

  forget(): void {
    this.#written = undefined;
  }

  /** Undefined when the change was sent or undone. */
  async find(txId: string): Promise<LogRow | undefined> {
    return (await this.read()).find((row) => row._tx_uid === txId);
  }

  read(): Promise<LogRow[]> {
    return this.#queue.run(async () => {
      const written = this.#written && [...this.#written];
      // Whatever is written from now on is read the next time.
      this.#written = new Set();
      const statements = written ? selectTransactionsById(written) : [selectAllTransactions()];
      const answers = await this.#select(statements).catch((error) => {
        this.forget();
        throw error;
      });
      const rows = answers.flat().map(toLogRow);
      // Rows that are still there keep their places.
      const gone = written ? difference(written, map(rows, '_tx_uid')) : [...this.#rows.keys()];
      for (const txId of gone) this.#rows.delete(txId);
      for (const row of rows) this.#rows.set(row._tx_uid, row);
      return [...this.#rows.values()];
    });
  }
}
