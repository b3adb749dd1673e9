import type { SqlStatement, SqlValue } from '../../plugins/platform-calls';

/** A part of a statement, with the values for its question marks. */
export interface Condition {
  sql: string;
  params: SqlValue[];
}

/** Old phones allow no more values than this in one statement. */
const MOST_VALUES = 900;

/** The database refuses search patterns longer than about 50,000 bytes. */
export const LONGEST_PATTERN = 5_000;

/** The number of rows when all are wanted. */
export const NO_LIMIT = -1;

/** Quotes the name of a table or column. */
export function ident(name: string): string {
  return `"${name.replaceAll('"', '""')}"`;
}

export function idents(names: string[]): string {
  return names.map(ident).join(', ');
}

/** A question mark for each value. */
export function marks(values: unknown[]): string {
  return values.map(() => '?').join(', ');
}

/** Splits the ids over as many statements as needed. */
export function forIds(
  ids: string[],
  build: (ids: string[]) => SqlStatement,
  mostIds = MOST_VALUES,
): SqlStatement[] {
  const statements: SqlStatement[] = [];
  for (let start = 0; start < ids.length; start += mostIds) {
    statements.push(build(ids.slice(start, start + mostIds)));
  }
  return statements;
}

/** Joins the conditions with AND, in parentheses; undefined if there are none. */
export function allOf(conditions: (Condition | undefined)[]): Condition | undefined {
  return join(conditions, ' AND ');
}

/** Joins the conditions with OR, in parentheses; undefined if there are none. */
export function anyOf(conditions: (Condition | undefined)[]): Condition | undefined {
  return join(conditions, ' OR ');
}

function join(conditions: (Condition | undefined)[], combiner: string): Condition | undefined {
  const present = conditions.filter((condition) => condition !== undefined);
  if (!present.length) return undefined;
  return {
    sql: `(${present.map(({ sql }) => sql).join(combiner)})`,
    params: present.flatMap(({ params }) => params),
  };
}
