/**
 * A member that the table itself holds. Names come from the server and from addresses: "constructor" must not
 * find what every object inherits.
 */
export function lookUp<Value>(table: Record<string, Value> | undefined, name: string): Value | undefined {
  return table && Object.hasOwn(table, name) ? table[name] : undefined;
}
