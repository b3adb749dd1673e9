import type { SqlStatement, SqlValue } from '../../plugins/platform-calls';

/** A part of a statement with the values for its question marks. */
export interface Condition {
  sql: string;
  params: SqlValue[];
}

/** Old phones take no more values for one statement than this. */
const MOST_VALUES = 900;

/** The database refuses to look for longer texts than some 50,000 bytes. */
export const LONGEST_PATTERN = 10_000;

/** A table's or column's name as statements have it, whatever it holds. */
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

/** Makes one statement for as many ids as a statement can take, and as many of them as it needs. */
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

/** All of the conditions, in parentheses; nothing when there are none. */
export function allOf(conditions: (Condition | undefined)[]): Condition | undefined {
  return join(conditions, ' AND ');
}

/** Any of the conditions, in parentheses. */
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
