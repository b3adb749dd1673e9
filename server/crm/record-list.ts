import { ApiError } from '../http/api-error.ts';
import type { Query } from '../http/query-string.ts';
import { hasLimits, may } from './access.ts';
import { toFlag } from './field-kinds.ts';
import { compileFilter, type RecordTest } from './filter.ts';
import type { StoredRecord } from './record-store.ts';
import type { Scope } from './scope.ts';

/** The conditions of a request for records. */
export interface Selection {
  filter?: unknown;
  my_items?: unknown;
  favorites?: unknown;
}

/** Returns a test for records that match a request and that its user may see. */
function selectionTest(scope: Scope, { filter, my_items, favorites }: Selection): RecordTest {
  const { user, module } = scope;
  const matches = compileFilter(scope, [
    ...[filter ?? []].flat(),
    ...(toFlag(my_items) ? [{ $owner: '' }] : []),
    ...(toFlag(favorites) ? [{ $favorite: '' }] : []),
  ]);
  const isOpen = may(user, 'list', module);
  return (record) => isOpen && matches(record) && (!hasLimits(record) || may(user, 'view', module, record));
}

/** The records that match a request. */
export function selectRecords(
  scope: Scope,
  candidates: Iterable<StoredRecord>,
  selection: Selection,
): StoredRecord[] {
  return [...candidates].filter(selectionTest(scope, selection));
}

/** A page of the records that match a request. Stops at the first record of the next page. */
export function selectPage(scope: Scope, ordered: Iterable<StoredRecord>, query: Query) {
  const fits = selectionTest(scope, query);
  const { start, end } = readPlace(query);
  const found: StoredRecord[] = [];
  for (const record of ordered) {
    if (!fits(record)) continue;
    found.push(record);
    if (found.length > end) break;
  }
  return { items: found.slice(start, end), next_offset: found.length > end ? end : -1 };
}

/** Returns the requested page. */
export function cutPage<Item>(items: Item[], query: Query) {
  const { start, end } = readPlace(query);
  return { items: items.slice(start, end), next_offset: end < items.length ? end : -1 };
}

/** The position of a page in its list. A page has 20 records by default; a size below 1 means all. */
function readPlace(query: Query): { start: number; end: number } {
  const start = Math.max(readNumber(query, 'offset', 0), 0);
  const size = readNumber(query, 'max_num', 20);
  return { start, end: size < 1 ? Number.POSITIVE_INFINITY : start + size };
}

function readNumber(query: Query, name: string, initial: number): number {
  const text = query[name] ?? '';
  if (text === '') return initial;
  const number = typeof text === 'string' ? Number(text) : Number.NaN;
  if (Number.isSafeInteger(number) && number >= -1) return number;
  throw new ApiError('invalid_parameter', `${name} has to be a whole number`);
}
