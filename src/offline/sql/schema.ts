import { compact, partition } from 'lodash-es';
import type { SqlRow, SqlStatement } from '../../plugins/platform-calls';
import { DEFAULT_TEXT_COLUMN_TYPE as TEXT } from './column-types';
import { readText } from './column-values';
import type { TableLink } from './links';
import { NOT_WHOLE } from './module-table';
import type { OfflineModel } from './offline-model';
import { serviceTables, type TableDeclaration } from './service-tables';
import { ident, idents } from './statement';

/** Columns that are rarely used to find child records, so they need no index. */
const UNINDEXED = ['created_by', 'modified_user_id', 'assigned_user_id'];

/** Tables that belong to the database itself or to the phone. */
const FOREIGN_TABLES = ['__WebKitDatabaseInfoTable__', 'android_metadata'];

/** The name under which a table is built anew. */
const REBUILT_TABLE = '_rebuilt';

type Column = [name: string, declaration: string];

/** All tables that the model needs. */
export function declareTables(model: OfflineModel): TableDeclaration[] {
  const links = model.modules.flatMap((module) => model.links(module));
  const modules = compact(model.modules.map(model.table)).map((table): TableDeclaration => {
    const parents = links.flatMap((link) =>
      link.type === 'column' && link.holder === 'own' && link.module === table.name ? link.columns.id : [],
    );
    const ofParents = [...new Set(parents)].filter((column) => !UNINDEXED.includes(column));
    const indexes = [
      ...table.indexes(model.searchFields(table.name)),
      ...ofParents.map((column) => table.index([column])),
    ];
    return { name: table.name, columns: table.declarations(), indexes };
  });
  const pairs = new Map(
    links.flatMap((link) => (link.type === 'table' ? [[link.table, declarePairs(link)]] : [])),
  );
  return [...modules, ...pairs.values(), ...Object.values(serviceTables)];
}

function declarePairs({ table, columns, extraColumns, flagged }: TableLink): TableDeclaration {
  // Both ends of a link declare the same table.
  const key = Object.values(columns).sort();
  return {
    name: table,
    key,
    columns: [
      ...key.map((column): [string, string] => [column, TEXT]),
      ['_client_date_modified', TEXT],
      ['_deleted', 'INTEGER DEFAULT 0'],
      ...Object.keys(extraColumns).map((column): [string, string] => [column, TEXT]),
      ...(flagged ? [['primary_flag', 'INTEGER DEFAULT 0'] satisfies [string, string]] : []),
    ],
    // The primary key only speeds up searches by the first column.
    indexes: key.slice(1).map((column) => ({ name: `${table}_${column}_IDX`, columns: [column] })),
  };
}

/** The tables of a database with their columns, and its indexes. */
export interface Schema {
  tables: Map<string, Column[]>;
  indexes: { name: string; table: string }[];
}

export const selectSchema: SqlStatement = {
  sql: `SELECT name, type, tbl_name, sql FROM sqlite_master WHERE type IN ('table', 'index')`,
};

/** The names of the tables in the result of `selectSchema`. */
export function listTables(rows: SqlRow[]): string[] {
  return rows
    .filter(({ type }) => type === 'table')
    .map((row) => readText(row, 'name'))
    .filter((name) => !name.startsWith('sqlite_') && !FOREIGN_TABLES.includes(name));
}

/** The indexes in the result of `selectSchema`, except for those of primary keys. */
export function listIndexes(rows: SqlRow[]): Schema['indexes'] {
  return rows
    .filter(({ type, sql }) => type === 'index' && sql)
    .map((row) => ({ name: readText(row, 'name'), table: readText(row, 'tbl_name') }));
}

export function getTableInfo(table: string): SqlStatement {
  return { sql: `PRAGMA table_info(${ident(table)})` };
}

/** The columns in the result of `getTableInfo`. */
export function listColumns(rows: SqlRow[]): Column[] {
  return rows.map((row) => [readText(row, 'name'), readText(row, 'type')]);
}

export function dropTable(table: string): SqlStatement {
  return { sql: `DROP TABLE IF EXISTS ${ident(table)}` };
}

/**
 * The statements that update the database to the wanted tables; none if it is up to date. Existing tables keep their
 * rows, and the columns that are no longer wanted. `isMinimal` only adds what the app can't do without: it needs no space
 * for indexes, or for copies of tables whose columns have changed their types.
 */
export function planMigration(
  schema: Schema,
  wanted: TableDeclaration[],
  { isMinimal = false } = {},
): SqlStatement[] {
  return wanted.flatMap((table) => {
    const present = schema.tables.get(table.name);
    const hasKey = (table.key ?? []).every((column) => present?.some(([name]) => name === column));
    if (!present || !hasKey) return [dropTable(table.name), createTable(table), ...createIndexes(table)];
    const missing = table.columns.filter((column) => !present.some((other) => isSame(other, column)));
    const hasNewFields = missing.some(([name]) => !name.startsWith('_'));
    const additions = missing.map((column) => addColumn(table.name, column));
    const isOfOtherType = table.columns.some((column) =>
      present.some((other) => isSame(other, column) && getType(other) !== getType(column)),
    );
    const update = () =>
      isOfOtherType
        ? rebuildTable(table, present, missing)
        : [...additions, ...replaceIndexes(schema, table)];
    return [...(isMinimal ? additions : update()), ...(hasNewFields ? forgetWholeness(table) : [])];
  });
}

/** The device may lack values of the records in a table, such as those of new fields. */
export function forgetWholeness({ name, columns }: TableDeclaration): SqlStatement[] {
  const isOfRecords = columns.some(([column]) => column === '_is_whole');
  return isOfRecords ? [{ sql: `UPDATE ${ident(name)} SET ${NOT_WHOLE}` }] : [];
}

function createTable({ name, columns, key }: TableDeclaration): SqlStatement {
  const parts = columns.map(([column, declaration]) => `${ident(column)} ${declaration}`);
  if (key) parts.push(`PRIMARY KEY (${idents(key)})`);
  return { sql: `CREATE TABLE ${ident(name)} (${parts.join(', ')})` };
}

/** Changes the types of columns. The database can only do that by copying the rows to another table. */
function rebuildTable(table: TableDeclaration, present: Column[], missing: Column[]): SqlStatement[] {
  const kept = present.map((column) => table.columns.find((other) => isSame(other, column)) ?? column);
  const names = idents(present.map(([name]) => name));
  const values = present.map((column, index) => readAs(kept[index] ?? column, column));
  const copy = `INSERT INTO ${REBUILT_TABLE} (${names}) SELECT ${values} FROM ${ident(table.name)} ORDER BY rowid`;
  return [
    createTable({ ...table, name: REBUILT_TABLE, columns: [...kept, ...missing] }),
    { sql: copy },
    dropTable(table.name),
    { sql: `ALTER TABLE ${REBUILT_TABLE} RENAME TO ${ident(table.name)}` },
    ...createIndexes(table),
  ];
}

/** Reads a column for one of another type. As a text, the database would write the number 1000 as "1000.0". */
function readAs(wanted: Column, present: Column): string {
  const value = ident(present[0]);
  if (getType(present) !== 'REAL' || getType(wanted) !== 'TEXT') return value;
  const whole = `CAST(${value} AS INTEGER)`;
  return `CASE WHEN ${value} = ${whole} THEN ${whole} ELSE ${value} END`;
}

function addColumn(table: string, [name, declaration]: Column): SqlStatement {
  return { sql: `ALTER TABLE ${ident(table)} ADD COLUMN ${ident(name)} ${declaration}` };
}

function createIndexes({ name: table, indexes = [] }: TableDeclaration): SqlStatement[] {
  return indexes.map(({ name, columns, collation, expressions = columns.map(ident) }) => {
    const parts = expressions.map((value) => [value, collation].filter(Boolean).join(' '));
    return { sql: `CREATE INDEX IF NOT EXISTS ${ident(name)} ON ${ident(table)} (${parts.join(', ')})` };
  });
}

function replaceIndexes(schema: Schema, table: TableDeclaration): SqlStatement[] {
  const present = schema.indexes.filter((index) => index.table === table.name).map(({ name }) => name);
  const [kept, missing] = partition(table.indexes ?? [], ({ name }) => present.includes(name));
  const obsolete = present.filter((name) => !kept.some((index) => index.name === name));
  return [
    ...obsolete.map((name) => ({ sql: `DROP INDEX IF EXISTS ${ident(name)}` })),
    ...createIndexes({ ...table, indexes: missing }),
  ];
}

/** Names in the database are case-insensitive. */
const isSame = ([a]: Column, [b]: Column) => a.toLowerCase() === b.toLowerCase();

/** The first word of a declaration, such as that of "TEXT COLLATE NOCASE". */
const getType = ([, declaration]: Column) => declaration.split(' ', 1).join().toUpperCase();
