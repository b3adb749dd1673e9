import type { Attributes, Model } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** What a record is about to get. */
export interface ComingChange {
  record: Model;
  values?: Attributes;
  /** What the user has ticked in a picker for one of the record's fields. */
  chosen?: { field: string; records: TarvoBean[] };
}

/** What the user has yet to finish in a record. Nothing has followed from it, such as the total from a new quantity. */
interface Unentered extends Pick<ComingChange, 'chosen'> {
  /** What the record really has in the fields that `asIfEntered` has filled. */
  replaced: Attributes;
}

const unentered = new Map<Model, Unentered>();

/** Only known while `asIfEntered` runs. */
export const getUnentered = (record: Model): Unentered => unentered.get(record) ?? { replaced: {} };

/**
 * Runs a function as if the user had left the input and finished the screens above the forms. The records only have these
 * values meanwhile, and nobody is told of them, so the user can still cancel, and the keyboard stays open. `sources` tell what
 * would be entered, each after the one before.
 */
export function asIfEntered<Result>(sources: (() => ComingChange[])[], read: () => Result): Result {
  const former: [Model, Attributes][] = [];
  const pretend = ({ record, values = {}, chosen }: ComingChange) => {
    former.unshift([record, record.attributes]);
    const before = getUnentered(record);
    // The device keeps an empty value, but not one that is undefined.
    const present = Object.fromEntries(Object.keys(values).map((name) => [name, record.get(name) ?? null]));
    unentered.set(record, {
      replaced: { ...present, ...before.replaced },
      chosen: chosen ?? before.chosen,
    });
    record.attributes = { ...record.attributes, ...values };
  };
  try {
    for (const describe of sources) describe().forEach(pretend);
    return read();
  } finally {
    for (const [record, attributes] of former) record.attributes = attributes;
    unentered.clear();
  }
}
