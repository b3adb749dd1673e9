/** Values of a query by name. The query comes from outside, so the object has no prototype that a name could change. */
export interface QueryRecord {
  [name: string]: string | QueryRecord | undefined;
}

/** Parses a query string. "a[]=1&a[]=2&b[c]=x+y" becomes {a: {0: "1", 1: "2"}, b: {c: "x y"}}. */
export function parseQueryString(query: string): QueryRecord {
  const result = createRecord();
  for (const part of query.replace(/^&|&$/g, '').split('&')) {
    const [name = '', value = ''] = part.split('=').map(decode);
    const path = toPath(name);
    if (path.length) setAtPath(result, path, value);
  }
  return result;
}

function createRecord(): QueryRecord {
  return Object.create(null);
}

function decode(text: string): string {
  const spaced = text.replaceAll('+', ' ');
  try {
    return decodeURIComponent(spaced);
  } catch {
    return spaced;
  }
}

/** Splits a name into the path to its value: "list[0][id]" becomes "list", "0" and "id". */
function toPath(name: string): string[] {
  const key = name.trimStart().replace(/\0.*/s, '');
  if (!key || key.startsWith('[')) return [];
  const [, base = key, brackets = ''] = key.match(/^([^[]+)((?:\[[^\]]*\])+)/) ?? [];
  const inner = Array.from(brackets.matchAll(/\[([^\]]*)\]/g), ([, part = '']) => part);
  return [base.replace(/[ .[]/g, '_'), ...inner].map((part) => part.replace(/^['"]|['"]$/g, ''));
}

function setAtPath(record: QueryRecord, [name = '', ...rest]: string[], value: string): void {
  const key = name || getNextIndex(record);
  if (!rest.length) {
    record[key] = value;
    return;
  }
  const inner = record[key];
  const target = typeof inner === 'object' ? inner : createRecord();
  record[key] = target;
  setAtPath(target, rest, value);
}

function getNextIndex(record: QueryRecord): string {
  const indexes = Object.keys(record).filter((key) => /^\d+$/.test(key));
  return String(Math.max(-1, ...indexes.map(Number)) + 1);
}
