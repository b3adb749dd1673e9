import type { SqlRow, SqlStatement } from '../../plugins/platform-calls';
import { parseJson, readText } from '../sql/column-values';
import type { Schema } from '../sql/schema';
import { serviceTables, type TableDeclaration } from '../sql/service-tables';
import { ident, idents, marks } from '../sql/statement';
import type { StorageSession } from './storage-session';

/*
 * Whoever signs in gets new tables. Changes that the user before has not sent yet are put aside with their files and
 * records, and come back with that user.
 */

const { log, files, left } = serviceTables;

/** The ids that `_tx_log` names. */
const NAMED_IDS = `SELECT _tx_bean_id FROM ${log.name} UNION SELECT _tx_related_id FROM ${log.name}`;

/** The statements that put aside what a user has not sent, for the time after the tables were made anew. */
export async function putAside(
  session: StorageSession,
  { tables }: Schema,
  owner: string,
): Promise<SqlStatement[]> {
  if (!tables.has(log.name)) return [];
  const [rows = []] = await session.read([{ sql: `SELECT * FROM ${log.name} ORDER BY rowid` }]);
  if (!rows.length) return [];
  const modules = rows.flatMap((row) => [
    readText(row, '_tx_bean_module'),
    readText(row, '_tx_related_module'),
  ]);
  const sources = [
    ...[...new Set(modules)].map((name) => ({ name, key: 'id' })),
    { name: files.name, key: 'record_id' },
  ].filter(({ name }) => tables.has(name));
  const others = await session.read(
    sources.map(({ name, key }) => ({ sql: `SELECT * FROM ${ident(name)} WHERE ${key} IN (${NAMED_IDS})` })),
  );
  return [
    ...rows.map((row) => keep(owner, log.name, row)),
    ...sources.flatMap(({ name }, index) => (others[index] ?? []).map((row) => keep(owner, name, row))),
  ];
}

function keep(owner: string, table: string, row: SqlRow): SqlStatement {
  return {
    sql: `INSERT INTO ${left.name} (owner, table_name, row, file_name) VALUES (?, ?, ?, ?)`,
    params: [owner, table, JSON.stringify(row), table === files.name ? readText(row, 'file_name') : null],
  };
}

/** The statements that bring back what was put aside for a user, as far as there still are tables for it. */
export async function bringBack(
  session: StorageSession,
  { tables }: Schema,
  declarations: TableDeclaration[],
  owner: string,
): Promise<SqlStatement[]> {
  if (!tables.has(left.name)) return [];
  const select = `SELECT table_name, row FROM ${left.name} WHERE owner = ? ORDER BY rowid`;
  const [kept = []] = await session.read([{ sql: select, params: [owner] }]);
  const inserts = kept.flatMap((entry) => {
    const table = declarations.find(({ name }) => name === entry.table_name);
    const row = (parseJson(entry.row) ?? {}) as SqlRow; // `putAside` wrote it
    const columns = table?.columns.map(([name]) => name).filter((name) => name in row) ?? [];
    if (!table || !columns.length) return [];
    const sql = `REPLACE INTO ${ident(table.name)} (${idents(columns)}) VALUES (${marks(columns)})`;
    return { sql, params: columns.map((column) => row[column] ?? null) };
  });
  return [...inserts, { sql: `DELETE FROM ${left.name} WHERE owner = ?`, params: [owner] }];
}
