import { membersOf } from '../../framework/utils/members';
/** A field of the chosen record, and the own fields that are filled from it. */
export type Population = [source: string, targets: string[]];

/**
 * Reads what choosing a related record fills: own fields by the other's field, or names of fields that both
 * records have.
 */
export function readPopulateList(list: unknown): Population[] {
  if (Array.isArray(list)) {
    return list.map((entry) => {
      const names = [entry].flat().map(String);
      return [names[0] ?? '', names];
    });
  }
  return Object.entries(membersOf(list)).map(([source, targets]) => [source, [targets].flat().map(String)]);
}
