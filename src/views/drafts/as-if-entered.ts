import type { Attributes, Model } from '../../framework/records/model';

/** What a record is about to get. */
export interface ComingChange {
  record: Model;
  values: Attributes;
}

const replaced = new Map<Model, Attributes>();

/**
 * What the record really has in the fields that `asIfEntered` has filled. Only known while that runs. Nothing has followed from
 * the new values, such as the total from a new quantity.
 */
export const getReplaced = (record: Model): Attributes => replaced.get(record) ?? {};

/**
 * Runs a function as if the user had left the input and finished the screens above the forms. The records only have these
 * values meanwhile, and nobody is told of them, so the user can still cancel, and the keyboard stays open. `sources` tell what
 * would be entered, each after the one before.
 */
export function asIfEntered<Result>(sources: (() => ComingChange[])[], read: () => Result): Result {
  const former: [Model, Attributes][] = [];
  const pretend = ({ record, values }: ComingChange) => {
    former.unshift([record, record.attributes]);
    // The device keeps an empty value, but not one that is undefined.
    const present = Object.fromEntries(Object.keys(values).map((name) => [name, record.get(name) ?? null]));
    replaced.set(record, { ...present, ...getReplaced(record) });
    record.attributes = { ...record.attributes, ...values };
  };
  try {
    for (const describe of sources) describe().forEach(pretend);
    return read();
  } finally {
    for (const [record, attributes] of former) record.attributes = attributes;
    replaced.clear();
  }
}
