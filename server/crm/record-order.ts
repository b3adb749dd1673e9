import { type Comparable, isBelow } from './field-kinds.ts';
import { comparableField } from './filter.ts';
import type { StoredRecord } from './record-store.ts';
import type { Scope } from './scope.ts';

type SortKey = Comparable | undefined;

/** Stands behind every letter. */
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

/** Sorts records; those that an order doesn't tell apart stay as they were. No order leaves all as they were. */
export function sortRecords(scope: Scope, records: StoredRecord[], orderBy: string): StoredRecord[] {
  let sorted = records;
  // Sorting by the last part first leaves its order inside the groups that the parts before it make.
  for (const { name, sign } of readOrder(orderBy).reverse()) {
    const keyOf = sortKeyOf(scope, name);
    const rows = sorted.map((record) => ({ record, key: keyOf(record) }));
    sorted = sortByKey(rows, sign).map(({ record }) => record);
  }
  return sorted;
}

/** Makes the function that reads what the records of a module are sorted by. */
export function sortKeyOf(scope: Scope, name: string): (record: StoredRecord) => SortKey {
  const field = scope.crm.schema.module(scope.module).fields.get(name);
  // People are sorted by last name and then by first name, though both are one field.
  const names = [field?.sort_on ?? name, field?.sort_on2].filter((part) => typeof part === 'string');
  const [first, ...others] = names.map((part) => comparableField(scope, part));
  return (record) => {
    const key = firstOf(first?.read(record));
    if (others.length === 0) return key;
    // Somebody whose name was erased is no one to begin a list with.
    return [key ?? LAST, ...others.map(({ read }) => firstOf(read(record)))].join('\n');
  };
}

/** Sorts rows that carry their key; rows without a value come first when ascending. */
export function sortByKey<Row extends { key: SortKey }>(rows: Row[], sign: number): Row[] {
  return rows.sort(({ key: a }, { key: b }) => {
    if (a === b) return 0;
    return a === undefined || (b !== undefined && isBelow(a, b)) ? -sign : sign;
  });
}

function firstOf(value: SortKey | Comparable[]): SortKey {
  return Array.isArray(value) ? value[0] : value;
}
