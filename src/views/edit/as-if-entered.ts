import { app } from '../../framework/app';
import { getTypedInput } from '../../framework/components/redraw-field';
import type { Attributes, Model } from '../../framework/records/model';
import { TarvoView } from '../../ui/tarvo-view';

/** Values that a record is about to get. */
export interface ComingChange {
  record: Model;
  values: Attributes;
}

/**
 * Runs a function as if the user had left the input and finished the screens above the forms. The records only have these
 * values meanwhile, and nobody is told of them, so the user can still cancel, and the keyboard stays open. `editors` tell
 * what the screens above would enter.
 */
export function asIfEntered<Result>(editors: (() => ComingChange | undefined)[], read: () => Result): Result {
  const former: [Model, Attributes][] = [];
  const pretend = ({ record, values }: ComingChange) => {
    former.unshift([record, record.attributes]);
    record.attributes = { ...record.attributes, ...values };
  };
  try {
    for (const change of readTypedText()) pretend(change);
    // A screen above a form has inputs, too.
    for (const describe of editors) {
      const change = describe();
      if (change) pretend(change);
    }
    return read();
  } finally {
    for (const [record, attributes] of former) record.attributes = attributes;
  }
}

/** The text in the input that has the focus. The input can belong to a field within another one. */
function readTypedText(): ComingChange[] {
  const screens = app.controller.layoutManager.getLayouts().flatMap(({ _components }) => _components);
  const views = screens.flatMap((screen) => (screen instanceof TarvoView ? screen.getAllViews() : []));
  const fields = views.flatMap((view) => [...view.fields.values(), ...view.nestedFields.values()]);
  return fields.flatMap((field) => {
    const input = getTypedInput(field);
    return input && field.model ? { record: field.model, values: field.readInput(input) } : [];
  });
}
