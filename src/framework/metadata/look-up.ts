/**
 * Returns an own property of the table. Names come from the server and from URLs, so "constructor" must not return an
 * inherited property.
 */
export function lookUp<Value>(table: Record<string, Value> | undefined, name: string): Value | undefined {
  return table && Object.hasOwn(table, name) ? table[name] : undefined;
}
