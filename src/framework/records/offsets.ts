import { isObject, mapValues } from 'lodash-es';

/** Where records start: one number, or one for each link of a collection-type field. */
export type Offset = number | Record<string, number>;

/** Whether the server has more records; -1 means that it has none. */
export function hasMoreRecords(nextOffset: Offset | undefined): boolean {
  if (nextOffset === undefined) return false;
  return isObject(nextOffset) ? Object.values(nextOffset).some((offset) => offset !== -1) : nextOffset !== -1;
}

/** The offset after a record before it is gone: the records behind it have moved up. */
export function moveUp(offset: Offset, link: unknown): Offset {
  if (!isObject(offset)) return offset > 0 ? offset - 1 : offset;
  return mapValues(offset, (value, name) => (name === link && value > 0 ? value - 1 : value));
}
