import type { Database, PreparedStatement } from '@sqlite.org/sqlite-wasm';
import type { SqlRow, SqlStatement, SqlValue } from '../src/plugins/platform-calls.ts';
import type { SqlError } from '../src/plugins/sql-database.ts';

/** SQLite's numbers for full (13), a failed write, as when the browser's storage is full (10), a wrong text (1). */
const CODES: Record<number, number> = { 13: 4, 10: 4, 1: 5 };

/** Runs the statements in order. A text that comes again, as in a mass write, is prepared once. */
export function runAll(database: Database, statements: SqlStatement[]): SqlRow[][] {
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

/** Tells an error by the numbers that the app knows from phones. */
export function describe(error: unknown): SqlError {
  const message = error instanceof Error ? error.message : String(error);
  const sqliteCode = error instanceof Error && 'resultCode' in error ? Number(error.resultCode) : 0;
  return { code: CODES[sqliteCode & 0xff] ?? 0, message };
}
