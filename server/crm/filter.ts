import { ApiError } from '../http/api-error.ts';
import { isObject } from '../http/api-request.ts';
import { demand, mayField } from './access.ts';
import { dateRange, relativeTime } from './date-ranges.ts';
import { compileDistance } from './distance.ts';
import { type Comparable, isBelow, isEmpty, type Kind, kindOf } from './field-kinds.ts';
import { readerOf } from './field-readers.ts';
import { fold } from './fold.ts';
import type { StoredRecord } from './record-store.ts';
import type { Scope } from './scope.ts';

export type RecordTest = (record: StoredRecord) => boolean;

/** Converts a filter definition to a test function. A record has to match every clause. */
export function compileFilter(scope: Scope, definition: unknown): RecordTest {
  const tests = compileClauses(scope, definition);
  return (record) => tests.every((test) => test(record));
}

/** Conditions that aren't fields of the record. */
const NAMED_CONDITIONS: Record<string, (scope: Scope, argument: unknown) => RecordTest> = {
  $and: compileFilter,
  $or: (scope, definition) => {
    const tests = compileClauses(scope, definition);
    return (record) => tests.length === 0 || tests.some((test) => test(record));
  },
  $favorite: (scope) => compileField(scope, 'my_favorite', '1'),
  $following: (scope) => compileField(scope, 'following', '1'),
  $owner: (scope) => compileField(scope, 'assigned_user_id', scope.user.id),
  $creator: (scope) => compileField(scope, 'created_by', scope.user.id),
  $guest: (scope) => compileField(scope, 'users.id', scope.user.id),
  $distance: compileDistance,
  $tracker: ({ crm, user }, argument) => {
    const since = relativeTime(String(argument));
    if (since === undefined) throw malformed(argument);
    const viewed = crm.marks.viewed(user.id);
    return (record) => Date.parse(viewed.get(record) ?? '') >= since;
  },
};

function compileClauses(scope: Scope, definition: unknown): RecordTest[] {
  if (isEmpty(definition)) return [];
  const clauses = Array.isArray(definition) ? definition : [definition];
  return clauses.flatMap((clause) => {
    if (!isObject(clause)) {
      throw new ApiError('invalid_parameter', 'Every clause of a filter has to be an object');
    }
    return Object.entries(clause).map(([name, argument]) => {
      const compile = Object.hasOwn(NAMED_CONDITIONS, name) ? NAMED_CONDITIONS[name] : undefined;
      return compile ? compile(scope, argument) : compileField(scope, name, argument);
    });
  });
}

function compileField(scope: Scope, name: string, argument: unknown): RecordTest {
  const { kind, read } = comparableField(scope, name);
  const operators = isObject(argument) ? argument : { $equals: argument };
  const tests = Object.entries(operators).map(([operator, value]) => compileOperator(operator, kind, value));
  return (record) => {
    const value = read(record);
    return tests.every((test) => test(value));
  };
}

export interface ComparableField {
  kind: Kind;
  read(record: StoredRecord): Comparable | undefined | Comparable[];
}

/**
 * A field for filters and sorting. `accounts.industry` is a field of the records behind a link. People are found by
 * their first name and last name in either order.
 */
export function comparableField(scope: Scope, name: string): ComparableField {
  const { crm, user, module } = scope;
  const [linkName = '', relatedName] = name.split('.');
  if (relatedName !== undefined) {
    const link = crm.schema.link(module, linkName);
    demand(user, 'list', link.relatedModule);
    const related = comparableField({ ...scope, module: link.relatedModule }, relatedName);
    return {
      kind: related.kind,
      read: (record) => crm.relations.related(record, link).flatMap((other) => related.read(other) ?? []),
    };
  }
  const field = crm.schema.module(module).fields.get(name) ?? (name === 'deleted' ? DELETED : undefined);
  const read = readerOf(crm, user, module, name);
  if (!field || !read) throw new ApiError('invalid_parameter', `${module} have no field ${name}`);
  if (!mayField(user, 'read', module, name)) {
    throw new ApiError('not_authorized', `You are not allowed to read ${name}`);
  }
  const kind = kindOf(field);
  if (field.type !== 'fullname') return { kind, read: (record) => kind.compare(read(record)) };
  const readReversed = readerOf(crm, user, module, name, 'l f') ?? read;
  return { kind, read: (person) => [read, readReversed].flatMap((each) => kind.compare(each(person)) ?? []) };
}

/** All records have this field, though no module defines it. */
const DELETED = { type: 'bool' };

type ValueTest = (value: Comparable | undefined) => boolean;

/** How each operator tests a value. Fields without a value are tested with undefined. */
const OPERATORS: Record<string, (kind: Kind, argument: unknown) => ValueTest> = {
  $equals: equals,
  $in: (kind, argument) => {
    const tests = toChoices(argument).map((value) => equals(kind, value));
    return (value) => tests.some((test) => test(value));
  },
  $gt: (kind, argument) => {
    const to = spanOf(kind, argument)?.[1];
    return (value) => value !== undefined && (to === undefined || isBelow(to, value));
  },
  $lt: (kind, argument) => {
    const from = spanOf(kind, argument)?.[0];
    return (value) => value !== undefined && (from === undefined || isBelow(value, from));
  },
  $gte: (kind, argument) => between(kind, [argument, '']),
  $lte: (kind, argument) => between(kind, ['', argument]),
  $between: between,
  $dateBetween: between,
  $dateRange: (kind, argument) => {
    const days = dateRange(String(argument));
    if (!days) throw malformed(argument);
    return between(kind, days);
  },
  $starts: textTest((value, part) => value.startsWith(part)),
  $ends: textTest((value, part) => value.endsWith(part)),
  $contains: textTest((value, part) => value.includes(part)),
  $empty: () => (value) => value === undefined,
};

/** Operators that are the exact opposite of another one, also for fields without a value. */
const OPPOSITES: Record<string, string> = {
  $not_equals: '$equals',
  $not_in: '$in',
  $not_contains: '$contains',
  $not_empty: '$empty',
  $not_null: '$empty',
};

const SYNONYMS: Record<string, string> = { $equal: '$equals', $is_null: '$empty' };

function compileOperator(name: string, kind: Kind, argument: unknown) {
  const opposite = Object.hasOwn(OPPOSITES, name) ? OPPOSITES[name] : undefined;
  const known = opposite ?? (Object.hasOwn(SYNONYMS, name) ? SYNONYMS[name] : name) ?? name;
  const compile = Object.hasOwn(OPERATORS, known) ? OPERATORS[known] : undefined;
  if (!compile) throw new ApiError('invalid_parameter', `Filters have no operator ${name}`);

  const test = compile(kind, argument);
  const expected = opposite === undefined;
  return (value: Comparable | undefined | Comparable[]) => {
    if (!Array.isArray(value)) return test(value) === expected;
    return (value.length === 0 ? test(undefined) : value.some(test)) === expected;
  };
}

function equals(kind: Kind, argument: unknown): ValueTest {
  const span = spanOf(kind, argument);
  return span ? between(kind, [argument, argument]) : (value) => value === undefined;
}

/** Includes both ends. A missing end means no limit. */
function between(kind: Kind, argument: unknown): ValueTest {
  const [first, last] = toList(argument);
  const from = spanOf(kind, first)?.[0];
  const to = spanOf(kind, last)?.[1];
  return (value) =>
    value !== undefined &&
    !(from !== undefined && isBelow(value, from)) &&
    !(to !== undefined && isBelow(to, value));
}

function textTest(compare: (value: string, part: string) => boolean) {
  return (_kind: Kind, argument: unknown): ValueTest => {
    const parts = toList(argument).map((part) => fold(String(part)));
    return (value) => value !== undefined && parts.some((part) => compare(String(value), part));
  };
}

/** The values that an argument matches. An empty argument matches none, and a flag is never empty. */
function spanOf(kind: Kind, argument: unknown): [Comparable, Comparable] | undefined {
  if (isEmpty(argument) && kind.compare(argument) !== 0) return undefined;
  const span = kind.span(argument);
  if (!span) throw malformed(argument);
  return span;
}

function toList(argument: unknown): unknown[] {
  return Array.isArray(argument) ? argument : [argument];
}

/** In the query of an address, a list without entries is an empty text. */
function toChoices(argument: unknown): unknown[] {
  return argument === '' ? [] : toList(argument);
}

function malformed(argument: unknown): ApiError {
  return new ApiError('invalid_parameter', `A filter cannot compare with ${JSON.stringify(argument)}`);
}
