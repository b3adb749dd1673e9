import { getTypedInput } from '../../framework/components/redraw-field';
import { listShownViews } from '../../ui/shown-views';
import type { ComingChange } from './as-if-entered';

/** The text in the input that has the focus. The input can belong to a field within another one. */
export function readTypedText(): ComingChange[] {
  const fields = listShownViews().flatMap((view) => [...view.fields.values(), ...view.nestedFields.values()]);
  return fields.flatMap((field) => {
    const input = getTypedInput(field);
    return input && field.model ? { record: field.model, values: field.readInput(input) } : [];
  });
}
