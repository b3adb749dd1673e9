import { mayField } from './access.ts';
import { type Comparable, isBelow } from './field-kinds.ts';
import { comparableField } from './filter.ts';
import type { StoredRecord } from './record-store.ts';
import type { Scope } from './scope.ts';

type SortKey = Comparable | undefined;

/** Sorts after every letter. */
const LAST = '\uffff';

/** One part of an order such as `name:asc,date_modified:desc`. */
export interface SortPart {
  name: string;
  sign: 1 | -1;
}

export function readOrder(orderBy: string): SortPart[] {
  const parts = orderBy.split(',').filter(Boolean);
  return parts.map((part) => {
    const [name = '', direction = 'asc'] = part.trim().split(':');
    return { name, sign: direction.toLowerCase() === 'desc' ? -1 : 1 };
  });
}

/** Sorts records. Records with equal keys keep their order, and without an order all records do. */
export function sortRecords(scope: Scope, records: StoredRecord[], orderBy: string): StoredRecord[] {
  let sorted = records;
  // Sort by the last part first: the later sorts keep its order among equal keys.
  for (const { name, sign } of readOrder(orderBy).reverse()) {
    const keyOf = sortKeyOf(scope, name);
    const rows = sorted.map((record) => ({ record, key: keyOf(record) }));
    sorted = sortByKey(rows, sign).map(({ record }) => record);
  }
  return sorted;
}

/** Returns the function that reads the sort key of a module's records. */
export function sortKeyOf(scope: Scope, name: string): (record: StoredRecord) => SortKey {
  const field = scope.crm.schema.module(scope.module).fields.get(name);
  // People are sorted by last name and then by first name, though both are in one field.
  const sources = [field?.sort_on, field?.sort_on2]
    .filter((part) => typeof part === 'string')
    .filter((part) => mayField(scope.user, 'read', scope.module, part));
  const names = sources.length ? sources : [name];
  const [first, ...others] = names.map((part) => comparableField(scope, part));
  return (record) => {
    const key = firstOf(first?.read(record));
    if (others.length === 0) return key;
    // People whose name was erased go to the end of the list.
    return [key ?? LAST, ...others.map(({ read }) => firstOf(read(record)))].join('\n');
  };
}

/** Sorts rows by their key. In ascending order, rows without a value come first. */
export function sortByKey<Row extends { key: SortKey }>(rows: Row[], sign: number): Row[] {
  return rows.sort(({ key: a }, { key: b }) => {
    if (a === b) return 0;
    return a === undefined || (b !== undefined && isBelow(a, b)) ? -sign : sign;
  });
}

function firstOf(value: SortKey | Comparable[]): SortKey {
  return Array.isArray(value) ? value[0] : value;
}
