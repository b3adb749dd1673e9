import { isObject, mapValues } from 'lodash-es';

/** The position of the first record: a number, or one per link of a collection-type field. */
export type Offset = number | Record<string, number>;

/** Whether the server has more records. An offset of -1 means that it doesn't. */
export function hasMoreRecords(nextOffset: Offset | undefined): boolean {
  if (nextOffset === undefined) return false;
  return isObject(nextOffset) ? Object.values(nextOffset).some((offset) => offset !== -1) : nextOffset !== -1;
}

/** Reduces the offset after a record before it was removed, because the following records have moved up. */
export function moveUp(offset: Offset, link: unknown): Offset {
  if (!isObject(offset)) return offset > 0 ? offset - 1 : offset;
  return mapValues(offset, (value, name) => (name === link && value > 0 ? value - 1 : value));
}
