import type { SqlStatement } from '../../plugins/platform-calls';
import { DEFAULT_TEXT_COLUMN_TYPE, getSqlTypeByMetaType } from './column-types';
import { convertReadRecordsFilter, type FilterSubject, NEVER } from './filter';
import { findRelated } from './link-statements';
import type { Link } from './links';
import type { ModuleTable } from './module-table';
import { allOf, anyOf, type Condition, ident, LONGEST_PATTERN } from './statement';
import { matchText } from './text-match';

/** The parameters of a list request, named as in the query string. */
export interface ListParameters {
  filter?: unknown;
  /** Any value except undefined enables these. */
  my_items?: unknown;
  favorites?: unknown;
  /** The search text. */
  q?: string;
  /** For example `name:asc,date_modified:desc`. */
  order_by?: string;
  offset?: number;
  max_num?: number;
}

export interface ListSubject extends FilterSubject {
  /** The default page size. */
  maxQueryResult: number;
}

const NOT_DELETED: Condition = { sql: 'd."_deleted" = 0', params: [] };

/** One page of a module's records. */
export function buildSqlSelectMany(subject: ListSubject, parameters: ListParameters): SqlStatement {
  return selectPage(subject, parameters, { join: '', columns: [], condition: NOT_DELETED });
}

/** One page of the records behind a link, or a single one. */
export function buildSqlSelectManyRelated(
  subject: ListSubject,
  link: Link,
  id: string,
  parameters: ListParameters,
  relatedId?: string,
): SqlStatement {
  const { condition, ...source } = findRelated(link, id);
  const isThisOne = relatedId === undefined ? undefined : { sql: 'd."id" = ?', params: [relatedId] };
  const all = allOf([NOT_DELETED, condition, isThisOne]) ?? condition;
  return selectPage(subject, parameters, { ...source, condition: all });
}

function selectPage(
  subject: ListSubject,
  parameters: ListParameters,
  source: { join: string; columns: string[]; condition: Condition },
): SqlStatement {
  const { table, maxQueryResult } = subject;
  const { offset = 0, max_num = maxQueryResult } = parameters;
  const columns = [...table.columns.map((column) => `d.${ident(column)}`), ...source.columns];
  const where = allOf([
    convertReadRecordsFilter(subject, parameters)?.condition,
    buildSearchQuery(subject, parameters.q),
    source.condition,
  ]);
  return {
    sql:
      `SELECT ${columns.join(', ')} FROM ${ident(table.name)} AS d${source.join}` +
      ` WHERE ${where?.sql} ORDER BY ${buildOrderBy(table, parameters.order_by)} LIMIT ?, ?`,
    params: [...(where?.params ?? []), Number(offset), Number(max_num)],
  };
}

/** Searches for a text in the search fields. A text with wildcards must match from the start of the value. */
export function buildSearchQuery({ table, searchFields }: ListSubject, q?: string): Condition | undefined {
  if (!q) return undefined;
  const text = q.trim();
  if (text.length > LONGEST_PATTERN) return NEVER;
  const isPattern = /[?*]/.test(q);
  // GLOB would be case-sensitive.
  const pattern = isPattern ? `${text.replaceAll('*', '%').replaceAll('?', '_')}%` : `%${text}%`;
  const conditions = searchFields.map(({ name, type }): Condition => {
    const column = `d.${ident(name)}`;
    if (type === 'fullname' && !isPattern) return matchWords(column, text);
    const isText = getSqlTypeByMetaType(type) === DEFAULT_TEXT_COLUMN_TYPE;
    if (isText || isPattern) return matchText(column, pattern);
    return { sql: `${column} = ?`, params: [table.toColumn(name, text) ?? text] };
  });
  return anyOf(conditions) ?? NEVER;
}

/** No name has more words, and the database refuses statements with thousands of conditions. */
const MOST_WORDS = 20;

/** Users see and type names in any order, as in "Lopes, Teresa" and "Teresa Lopes". */
function matchWords(column: string, text: string): Condition {
  const words = text.split(/[\s,]+/, MOST_WORDS).filter(Boolean);
  return allOf(words.map((word) => matchText(column, `%${word}%`))) ?? NEVER;
}

const OTHER_COLUMNS: Record<string, string> = { date_modified: '_client_date_modified', email: 'email1' };

/** Sorts by the requested columns, as far as the table has them; by default, by the last change. */
export function buildOrderBy(table: ModuleTable, orderBy = ''): string {
  const items = orderBy.split(',').flatMap((item) => {
    const [, name = '', direction = ''] = /^\s*(?:\w+\.)?(\w+)(?:[:\s]\s*(asc|desc))?\s*$/i.exec(item) ?? [];
    const columns = name === 'name' ? getNameOrder(table) : [OTHER_COLUMNS[name] ?? name];
    const known = columns.filter((column) => table.hasColumn(column));
    return known.map((column) => `${getSortKey(table, column)} ${direction.toUpperCase()}`.trim());
  });
  return items.length ? items.join(', ') : 'd."_client_date_modified" DESC';
}

/** Records without a number come before all numbers, as on the server. The database would put their empty text last. */
function getSortKey(table: ModuleTable, column: string): string {
  const key = `d.${ident(column)}`;
  const isText = getSqlTypeByMetaType(table.field(column)?.type) === DEFAULT_TEXT_COLUMN_TYPE;
  return isText ? key : `NULLIF(${key}, '')`;
}

/** People are sorted by last name, then by first name. */
export function getNameOrder(table: ModuleTable): string[] {
  const field = table.field('name');
  const columns = [field?.sort_on, field?.sort_on2].filter(
    (column) => typeof column === 'string' && column !== '',
  );
  return columns.length ? columns.map(String) : ['name'];
}
