import { ApiError } from '../http/api-error.ts';
import type { Query } from '../http/query-string.ts';
import { may } from './access.ts';
import { type Comparable, isBelow, toFlag } from './field-kinds.ts';
import { comparableField, compileFilter, type FilterScope } from './filter.ts';
import type { StoredRecord } from './record-store.ts';

export interface Page<Item> {
  items: Item[];
  /** Where the next page begins; -1 after the last one. */
  next_offset: number;
  total: number;
}

/** What a list request says about which records it wants, and in which order. */
export interface Selection {
  filter?: unknown;
  my_items?: unknown;
  favorites?: unknown;
  order_by?: unknown;
}

/** The records that a list request asks for, in the order that it asks for. */
export function selectRecords(
  scope: FilterScope,
  candidates: Iterable<StoredRecord>,
  { filter, my_items, favorites, order_by }: Selection,
): StoredRecord[] {
  const matches = compileFilter(scope, [
    ...[filter ?? []].flat(),
    ...(toFlag(my_items) ? [{ $owner: '' }] : []),
    ...(toFlag(favorites) ? [{ $favorite: '' }] : []),
  ]);
  const { user, module } = scope;
  const records = [...candidates].filter(
    (record) => matches(record) && (record._acl === undefined || may(user, 'view', module, record)),
  );
  return typeof order_by === 'string' && order_by ? sortRecords(scope, records, order_by) : records;
}

/** Cuts out the page that `offset` and `max_num` ask for; a size below 1 asks for all. */
export function cutPage<Item>(items: Item[], query: Query): Page<Item> {
  const offset = readNumber(query, 'offset', 0);
  const size = readNumber(query, 'max_num', 20);
  const end = size < 1 ? items.length : Math.max(offset, 0) + size;
  return {
    items: items.slice(Math.max(offset, 0), end),
    next_offset: end < items.length ? end : -1,
    total: items.length,
  };
}

function readNumber(query: Query, name: string, initial: number): number {
  const text = query[name] ?? '';
  if (text === '') return initial;
  const number = Number(text);
  if (Number.isSafeInteger(number) && number >= -1) return number;
  throw new ApiError('invalid_parameter', `${name} has to be a whole number`);
}

type SortKey = Comparable | undefined;

/** Sorts by `name:asc,date_modified:desc`. Records without a value come first when ascending. */
export function sortRecords(scope: FilterScope, records: StoredRecord[], orderBy: string): StoredRecord[] {
  const keysOf = sortKeysOf(scope, orderBy);
  const rows = records.map((record) => ({ record, keys: keysOf(record) }));
  return sortByKeys(rows, orderBy).map(({ record }) => record);
}

/** Makes the function that reads what records of a module are sorted by. */
export function sortKeysOf(scope: FilterScope, orderBy: string): (record: StoredRecord) => SortKey[] {
  const fields = readOrder(orderBy).map(({ name }) => comparableField(scope, name));
  return (record) => fields.map(({ read }) => [read(record)].flat()[0]);
}

/** Sorts things that carry their keys; rows with equal keys stay in their order. */
export function sortByKeys<Row extends { keys: SortKey[] }>(rows: Row[], orderBy: string): Row[] {
  const signs = readOrder(orderBy).map(({ sign }) => sign);
  return rows.sort((a, b) => {
    for (const [index, sign] of signs.entries()) {
      const order = compareKeys(a.keys[index], b.keys[index]);
      if (order !== 0) return order * sign;
    }
    return 0;
  });
}

function readOrder(orderBy: string): { name: string; sign: 1 | -1 }[] {
  return orderBy.split(',').map((part) => {
    const [name = '', direction = 'asc'] = part.trim().split(':');
    return { name, sign: direction.toLowerCase() === 'desc' ? -1 : 1 };
  });
}

function compareKeys(a: SortKey, b: SortKey): number {
  if (a === b) return 0;
  if (a === undefined) return -1;
  return b !== undefined && isBelow(a, b) ? -1 : 1;
}
