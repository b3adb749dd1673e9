import { isPlainObject, uniq } from 'lodash-es';
import { phpStrToTime } from '../../framework/format/php-str-to-time';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { membersOf } from '../../framework/utils/members';
import { getTimestamp } from '../../framework/utils/timing';
import type { SqlValue } from '../../plugins/platform-calls';
import { kindOf, parseRange, type Span, spanOf, type ValueKind } from './filter-values';
import { contains, listForms, matchText } from './folded-text';
import type { ListParameters } from './list-statements';
import type { ModuleTable } from './module-table';
import { allOf, anyOf, type Condition, ident, LONGEST_PATTERN, marks } from './statement';

/** What is filtered, and the current user. */
export interface FilterSubject {
  table: ModuleTable;
  searchFields: FieldDefinition[];
  userId: string;
}

export interface CompiledFilter {
  condition: Condition;
  /** The fields that the device needs to apply the filter. */
  fields: string[];
}

/** Thrown for a condition that the device can't apply like the server. The whole filter is then unsupported. */
class Unsupported extends Error {}

const NOTHING: Condition = { sql: '1', params: [] };
export const NEVER: Condition = { sql: '0', params: [] };

/**
 * Compiles the filter of a request to a condition that finds the same records as the server. Returns undefined if there
 * is no filter, or if only the server can apply it; `isFilterSupported` tells these cases apart.
 */
export function convertReadRecordsFilter(
  subject: FilterSubject,
  parameters: ListParameters,
): CompiledFilter | undefined {
  try {
    return compile(subject, parameters);
  } catch (error) {
    if (error instanceof Unsupported) return undefined;
    throw error;
  }
}

/** Whether the device can apply the request's filter. True if there is none. */
export function isFilterSupported(subject: FilterSubject, parameters: ListParameters): boolean {
  return !listClauses(parameters).length || convertReadRecordsFilter(subject, parameters) !== undefined;
}

function compile(subject: FilterSubject, parameters: ListParameters): CompiledFilter | undefined {
  const clauses = listClauses(parameters);
  if (!clauses.length) return undefined;
  const fields: string[] = [];
  const condition = allOf(compileClauses({ ...subject, fields }, clauses)) ?? NOTHING;
  return { condition, fields: uniq(fields) };
}

function listClauses({ filter, my_items, favorites }: ListParameters): unknown[] {
  return [
    ...(isEmpty(filter) ? [] : toList(filter)),
    ...(my_items === undefined ? [] : [{ $owner: '' }]),
    ...(favorites === undefined ? [] : [{ $favorite: '_this' }]),
  ];
}

interface Work extends FilterSubject {
  /** Collects the fields that the conditions use. */
  fields: string[];
}

/** Conditions that don't name a field of the record. */
const NAMED_CONDITIONS: Record<string, (work: Work, argument: unknown) => Condition> = {
  $and: (work, clauses) => allOf(compileClauses(work, clauses)) ?? NOTHING,
  $or: (work, clauses) => anyOf(compileClauses(work, clauses)) ?? NOTHING,
  $favorite: (work) => compileField(work, 'my_favorite', 1),
  $following: (work) => compileField(work, 'following', 1),
  $owner: (work) => compileField(work, 'assigned_user_id', work.userId),
  $creator: (work) => compileField(work, 'created_by', work.userId),
  $tracker: ({ table }, text) => {
    const seconds = phpStrToTime(String(text));
    if (seconds === false) throw new Unsupported();
    return {
      sql: 'd."id" IN (SELECT bean_id FROM _view_dates WHERE bean_module = ? AND date_last_viewed >= ?)',
      params: [table.name, getTimestamp(seconds * 1000)],
    };
  },
  $guest: () => {
    throw new Unsupported();
  },
};

function compileClauses(work: Work, clauses: unknown): Condition[] {
  return (isEmpty(clauses) ? [] : toList(clauses)).flatMap((clause) => {
    if (!isPlainObject(clause)) throw new Unsupported();
    return Object.entries(membersOf(clause)).map(([name, argument]) => {
      const compileNamed = Object.hasOwn(NAMED_CONDITIONS, name) ? NAMED_CONDITIONS[name] : undefined;
      return compileNamed ? compileNamed(work, argument) : compileField(work, name, argument);
    });
  });
}

/** Fields of related records have no column here, so they are unsupported too. */
function compileField(work: Work, name: string, argument: unknown): Condition {
  const known = name === 'email' ? 'email1' : name;
  const field = work.table.field(known);
  const kind = field && kindOf(field);
  if (!kind) throw new Unsupported();
  work.fields.push(known);
  const stored = `d.${ident(known === 'date_modified' ? '_client_date_modified' : known)}`;
  // An index helps to find ids.
  const hasFolded = work.table.columnsOf(known).length > 1;
  const compared = hasFolded ? `${work.table.comparable(known)} COLLATE NOCASE` : read(kind, stored);
  const columns = [{ stored, compared }];
  // Like on the server, people are found by their first name and last name in either order.
  if (field.type === 'fullname' && work.table.nameOrder.length > 1) {
    work.fields.push(...work.table.nameOrder);
    columns.push({ stored, compared: `${work.table.reversedName()} COLLATE NOCASE` });
  }
  const operators = isPlainObject(argument) ? Object.entries(membersOf(argument)) : [['$equals', argument]];
  const conditions = operators.map(([operator, value]) =>
    compileOperator(String(operator), kind, columns, value),
  );
  return allOf(conditions) ?? NOTHING;
}

interface Column {
  stored: string;
  /** What the values of a filter are compared with. */
  compared: string;
}

type Operator = (kind: ValueKind, column: Column, value: unknown) => Condition;

const OPERATORS: Record<string, Operator> = {
  $equals: equals,
  $in: (kind, column, values) =>
    anyOf(toChoices(values).map((value) => equals(kind, column, value))) ?? NEVER,
  $gt: (kind, column, value) => compare(kind, column, '>', getSpan(kind, value)?.[1]),
  $lt: (kind, column, value) => compare(kind, column, '<', getSpan(kind, value)?.[0]),
  $gte: (kind, column, value) => between(kind, column, [value]),
  $lte: (kind, column, value) => between(kind, column, ['', value]),
  $between: between,
  $dateBetween: between,
  $dateRange: (kind, column, name) => {
    const days = parseRange(String(name));
    if (!days) throw new Unsupported();
    return between(kind, column, days);
  },
  $starts: (kind, column, value) => like(kind, column, value, (text) => `${text}%`),
  $ends: (kind, column, value) => like(kind, column, value, (text) => `%${text}`),
  $contains: (kind, column, value) => like(kind, column, value, (text) => `%${text}%`),
  $empty: isEmptyColumn,
};

/** Operators that are the exact negation of another one, also for empty fields. */
const OPPOSITES: Record<string, string> = {
  $not_equals: '$equals',
  $not_in: '$in',
  $not_contains: '$contains',
  $not_empty: '$empty',
  $not_null: '$empty',
};

function compileOperator(name: string, kind: ValueKind, columns: Column[], value: unknown): Condition {
  const opposite = Object.hasOwn(OPPOSITES, name) ? OPPOSITES[name] : undefined;
  const known = opposite ?? (name === '$is_null' ? '$empty' : name);
  const build = Object.hasOwn(OPERATORS, known) ? OPERATORS[known] : undefined;
  if (!build) throw new Unsupported();
  const condition = anyOf(columns.map((column) => build(kind, column, value))) ?? NEVER;
  // In SQL, comparing with NULL gives NULL, which counts as "not equal" here.
  return opposite ? { ...condition, sql: `(${condition.sql}) IS NOT 1` } : condition;
}

function equals(kind: ValueKind, column: Column, value: unknown): Condition {
  if (kind === 'tags' || kind === 'teams') return hasEntry(kind, column, value);
  const span = getSpan(kind, value);
  return span ? within(kind, column, span) : isEmptyColumn(kind, column);
}

/** Both ends are included. A missing end means no limit. */
function between(kind: ValueKind, column: Column, ends: unknown): Condition {
  const [first, last] = toList(ends);
  return within(kind, column, [getSpan(kind, first)?.[0], getSpan(kind, last)?.[1]]);
}

function within(kind: ValueKind, column: Column, [from, to]: (Span[number] | undefined)[]): Condition {
  if (from !== undefined && from === to)
    return isOneOf(column, kind === 'text' ? listForms(String(from)) : [from]);
  const ends = [
    from === undefined || compare(kind, column, '>=', from),
    to === undefined || compare(kind, column, '<=', to),
  ];
  return allOf(ends.filter((end) => end !== true)) ?? hasValue(kind, column);
}

function isOneOf({ compared }: Column, values: SqlValue[]): Condition {
  return { sql: `${compared} IN (${marks(values)})`, params: values };
}

/** Depending on the column type, an empty text is less or greater than all other values, so exclude it. */
function compare(kind: ValueKind, column: Column, operator: string, value?: Span[number]): Condition {
  const isSet = hasValue(kind, column);
  if (value === undefined) return isSet;
  const [form = value] = kind === 'text' ? listForms(String(value)) : [value];
  return { sql: `(${isSet.sql} AND ${column.compared} ${operator} ?)`, params: [form] };
}

function like(
  kind: ValueKind,
  column: Column,
  value: unknown,
  toPattern: (text: string) => string,
): Condition {
  // Other kinds are stored in a different format than the server's.
  if (!['text', 'integer', 'date'].includes(kind)) throw new Unsupported();
  if (toList(value).some((text) => String(text).length > LONGEST_PATTERN)) throw new Unsupported();
  const patterns = toList(value).map((text) => matchText(column.compared, String(text), toPattern));
  return allOf([hasValue(kind, column), anyOf(patterns) ?? NEVER]) ?? NEVER;
}

/** Searches the JSON text of the list: tags by name or id, teams by id. */
function hasEntry(kind: 'tags' | 'teams', column: Column, value: unknown): Condition {
  if (isEmpty(value)) return isEmptyColumn(kind, column);
  const members = kind === 'tags' ? ['name', 'id'] : ['id'];
  const list = kind === 'tags' ? column.stored : 'd."team_name"';
  const entries = members.map((member) => `"${member}":${JSON.stringify(String(value))}`);
  return anyOf(entries.map((entry) => contains(list, entry))) ?? NEVER;
}

function isEmptyColumn(kind: ValueKind, { stored }: Column): Condition {
  if (kind === 'flag') return NEVER;
  const empty = kind === 'tags' || kind === 'teams' ? `IN ('', '[]')` : `= ''`;
  return { sql: `(${stored} IS NULL OR ${stored} ${empty})`, params: [] };
}

function hasValue(kind: ValueKind, { stored }: Column): Condition {
  return kind === 'flag' ? NOTHING : { sql: `${stored} <> ''`, params: [] };
}

/** A flag without a value counts as off. A field that has become a date can still have times on the device. */
function read(kind: ValueKind, column: string): string {
  if (kind === 'date') return `SUBSTR(${column}, 1, 10)`;
  return kind === 'flag' ? `COALESCE(NULLIF(${column}, ''), 0)` : column;
}

/** Returns undefined for an empty value, except for flags, where empty means off. */
function getSpan(kind: ValueKind, value: unknown): Span | undefined {
  if (kind === 'tags' || kind === 'teams') throw new Unsupported();
  if (isEmpty(value) && kind !== 'flag') return undefined;
  const span = spanOf(kind, value ?? '');
  if (!span) throw new Unsupported();
  return span;
}

function isEmpty(value: unknown): boolean {
  return value === undefined || value === null || value === '' || (Array.isArray(value) && !value.length);
}

function toList(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [value];
}

/** If the user has chosen nothing, the filter has an empty text instead of a list. */
function toChoices(value: unknown): unknown[] {
  return value === '' ? [] : toList(value);
}
