import type { SqlStatement } from '../../plugins/platform-calls';
import { DEFAULT_TEXT_COLUMN_TYPE, getSqlTypeByMetaType } from './column-types';
import { convertReadRecordsFilter, type FilterSubject, NEVER } from './filter';
import { matchText, matchWord, splitWords } from './folded-text';
import { findRelated } from './link-statements';
import type { Link } from './links';
import type { ModuleTable } from './module-table';
import { allOf, anyOf, type Condition, ident, LONGEST_PATTERN, marks } from './statement';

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
  /** Where to continue, instead of the offset. */
  place?: ListPlace;
  /** Records with equal values stay in the order in which the device has got them: that of the server's answer. */
  isAsReceived?: boolean;
}

/** The place after some records that are on show. */
export interface ListPlace {
  /** The last one in the order of the list. */
  last: string;
  /** Those to leave out. Others with the same values as the last one may be missing yet. */
  shown: string[];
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
  const { order_by, place, isAsReceived, max_num = maxQueryResult } = parameters;
  const offset = place ? 0 : (parameters.offset ?? 0);
  const columns = [...table.columns.map((column) => `d.${ident(column)}`), ...source.columns];
  const where = allOf([
    convertReadRecordsFilter(subject, parameters)?.condition,
    buildSearchQuery(subject, parameters.q),
    source.condition,
    place && continueAt(table, order_by, place),
  ]);
  return {
    sql:
      `SELECT ${columns.join(', ')} FROM ${ident(table.name)} AS d${source.join}` +
      ` WHERE ${where?.sql} ORDER BY ${buildOrderBy(table, order_by, isAsReceived)} LIMIT ?, ?`,
    params: [...(where?.params ?? []), Number(offset), Number(max_num)],
  };
}

/**
 * Finds the records that contain every word in one of the search fields. A text with wildcards must match from the start of a
 * field.
 */
export function buildSearchQuery({ table, searchFields }: ListSubject, q?: string): Condition | undefined {
  const text = q?.trim();
  if (!text) return undefined;
  if (text.length > LONGEST_PATTERN || !searchFields.length) return NEVER;
  const texts = searchFields.map(({ name }) => table.comparable(name));
  if (/[?*]/.test(text)) {
    const toPattern = (part: string) => `${part.replaceAll('*', '%').replaceAll('?', '_')}%`;
    return anyOf(texts.map((column) => matchText(column, text, toPattern)));
  }
  // No word contains the line break.
  const all = `(${texts.join(" || '\n' || ")})`;
  return allOf(splitWords(text).map((word) => matchWord(all, word)));
}

const OTHER_COLUMNS: Record<string, string> = { date_modified: '_client_date_modified', email: 'email1' };

/** Sorts by the requested columns; then by id or as received, so that pages follow each other. */
function buildOrderBy(table: ModuleTable, orderBy?: string, isAsReceived = false): string {
  const columns = listSortColumns(table, orderBy).map(
    ({ column, isDown }) => `${getSortKey(table, column)} COLLATE NOCASE${isDown ? ' DESC' : ''}`,
  );
  return [...columns, isAsReceived ? 'd.rowid' : 'd."id"'].join(', ');
}

interface SortColumn {
  column: string;
  isDown: boolean;
}

/** The columns that an order names, as far as the table has them; by default, the date of the last change. */
export function listSortColumns(table: ModuleTable, orderBy = ''): SortColumn[] {
  const found = orderBy.split(',').flatMap((item) => {
    const [, name = '', direction = ''] = /^\s*(?:\w+\.)?(\w+)(?:[:\s]\s*(asc|desc))?\s*$/i.exec(item) ?? [];
    const columns = name === 'name' ? table.nameOrder : [OTHER_COLUMNS[name] ?? name];
    const known = columns.filter((column) => table.hasColumn(column));
    return known.map((column) => ({ column, isDown: direction.toLowerCase() === 'desc' }));
  });
  return found.length ? found : [{ column: '_client_date_modified', isDown: true }];
}

/** Records without a number come before all numbers, as on the server. The database would put their empty text last. */
function getSortKey(table: ModuleTable, column: string, source = 'd.'): string {
  const isText = getSqlTypeByMetaType(table.field(column)?.type) === DEFAULT_TEXT_COLUMN_TYPE;
  if (!isText) return `IFNULL(NULLIF(${source}${ident(column)}, ''), -9e999)`;
  // An index helps to sort by dates.
  return table.columnsOf(column).length > 1 ? table.comparable(column, source) : `${source}${ident(column)}`;
}

/** The database allows only some hundred values in a statement. Earlier records are left out by their order. */
const MOST_SHOWN = 300;

function continueAt(table: ModuleTable, orderBy: string | undefined, { last, shown }: ListPlace): Condition {
  const left = shown.slice(-MOST_SHOWN);
  const isNew = { sql: `d."id" NOT IN (${marks(left)})`, params: left };
  return listSortColumns(table, orderBy).reduceRight<Condition>((rest, { column, isDown }) => {
    const [key, lastKey] = ['d.', 's.'].map((source) => `IFNULL(${getSortKey(table, column, source)}, '')`);
    const value = `(SELECT ${lastKey} FROM ${ident(table.name)} AS s WHERE s."id" = ?) COLLATE NOCASE`;
    return {
      sql: `(${key} ${isDown ? '<' : '>'} ${value} OR (${key} = ${value} AND ${rest.sql}))`,
      params: [last, last, ...rest.params],
    };
  }, isNew);
}
