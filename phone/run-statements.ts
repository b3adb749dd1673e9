import type { Database, PreparedStatement } from '@sqlite.org/sqlite-wasm';
import type { SqlRow, SqlStatement, SqlValue } from '../src/plugins/platform-calls.ts';
import type { SqlError } from '../src/plugins/sql-database.ts';

/**
 * Maps SQLite's error codes to the phone's: full database (13), failed write, as when the browser's storage is full
 * (10), invalid SQL (1).
 */
const CODES: Record<number, number> = { 13: 4, 10: 4, 1: 5 };

/** Runs the statements in order. Statements with the same text, as in a mass write, are only prepared once. */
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
  // The app only stores texts, numbers and nulls, so rows contain nothing else.
  while (statement.step()) rows.push(statement.get({}) as SqlRow);
  statement.reset(true);
  return rows;
}

/** Converts an error to one with the phone's error codes. */
export function describe(error: unknown): SqlError {
  const message = error instanceof Error ? error.message : String(error);
  const sqliteCode = error instanceof Error && 'resultCode' in error ? Number(error.resultCode) : 0;
  return { code: CODES[sqliteCode & 0xff] ?? 0, message };
}
