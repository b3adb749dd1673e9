import { groupBy } from 'lodash-es';
import { app } from '../app';
import { membersOf } from '../utils/members';
import { convertAmount } from './amounts';
import type { Bean } from './bean';
import { getUnknownNumber } from './known-values';
import type { Attributes } from './model';
import type { TarvoBean } from './tarvo-bean';

/** A field of the selected record, and the fields that are filled with its value. */
export type Population = [source: string, targets: string[]];

/**
 * Reads which fields are filled when a related record is selected. The list maps the other record's fields to this
 * one's, or contains names that both have.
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

/** Splits populations into parts that are only taken as a whole: a single value, or all lines of an address. */
export function splitIntoParts(record: Bean, populations: Population[]): Population[][] {
  const single = populations.flatMap(([source, targets]) =>
    targets.map((target): Population => [source, [target]]),
  );
  return Object.values(groupBy(single, ([, [name = '']]) => record.getFieldDefinition(name)?.group || name));
}

/** Leaves out the fields that may not be changed, an address as a whole. */
export function listOpen(record: TarvoBean, populations: Population[]): Population[] {
  const isOpen = ([, targets]: Population) => targets.every((target) => record.canEdit(target));
  return splitIntoParts(record, populations)
    .filter((part) => part.every(isOpen))
    .flat();
}

/** The amounts that the server takes from a newly chosen record, because the user may not enter them. */
export function listClosedAmounts(record: TarvoBean, populations: Population[]): string[] {
  const targets = populations.flatMap(([, names]) => names);
  const amounts = record.getAmountFields().filter(({ name }) => targets.includes(name));
  return amounts.flatMap(({ name }) => (app.acl.hasAccessToModel('edit', record, name) ? [] : name));
}

/**
 * These amounts after the user has chosen a record, or none. Those of another one are unknown. Without another one, the server
 * keeps those that it has.
 */
export function leaveAmountsToServer(
  record: TarvoBean,
  populations: Population[],
  { id, idName }: { id: unknown; idName: string },
): Attributes {
  const stored = record.getSynced();
  const isOther = Boolean(id) && id !== stored[idName];
  const names = listClosedAmounts(record, populations).filter(
    (name) => isOther || Number.isNaN(record.get(name)),
  );
  const read = (name: string) =>
    isOther ? getUnknownNumber(record, name) : (convertAmount(name, stored, record.attributes) ?? '');
  return Object.fromEntries(names.map((name) => [name, read(name)]));
}
