import { isEqual, mapValues, pickBy } from 'lodash-es';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { type FieldMapping, populateRecord, readMapped } from './conversion-modules';

/** What a new record has taken from a chosen one, and the values that it had before. */
interface TakenValues {
  taken: Attributes;
  before: Attributes;
}

/** The records chosen in other steps that a new record takes values from. */
export class FollowedRecords {
  readonly #values = new Map<string, TakenValues>();

  /**
   * Fills the new record from a chosen one, which replaces the one chosen before it. Where the new choice has no value,
   * the new record returns to its own. Returns true if anything has changed.
   */
  follow(chosen: TarvoBean, record: TarvoBean, mapping?: FieldMapping): boolean {
    const last = this.#values.get(chosen.module);
    const taken = readMapped(chosen, mapping);
    // What the user has entered since then stays.
    if (last && isEqual(taken, last.taken)) return false;
    const returned = pickBy(last?.before, (_value, name) => isEqual(record.get(name), last?.taken[name]));
    const isReturned = Object.keys(returned).some((name) => !(name in taken));
    record.set(returned);
    const before = Object.fromEntries(Object.keys(taken).map((name) => [name, record.get(name)]));
    this.#values.set(chosen.module, { taken, before });
    const isChanged = populateRecord(chosen, record, mapping) || isReturned;
    if (last) passOn(record, last.taken);
    return isChanged;
  }
}

/** Line items that were entered with the new record took these values over from it, and follow it. */
function passOn(record: TarvoBean, former: Attributes): void {
  for (const { name } of record.fieldsOfType('link')) {
    const link = membersOf(record.get(name));
    if (!Array.isArray(link.create)) continue;
    const create = link.create.map(membersOf).map((item) => {
      const taken = pickBy(former, (value, each) => isEqual(item[each], value));
      return { ...item, ...mapValues(taken, (_value, each) => record.get(each)) };
    });
    record.set({ [name]: { ...link, create } });
  }
}
