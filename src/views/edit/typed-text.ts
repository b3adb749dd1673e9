import { app } from '../../framework/app';
import { getTypedInput } from '../../framework/components/redraw-field';
import { TarvoView } from '../../ui/tarvo-view';
import type { ComingChange } from './as-if-entered';

/** The text in the input that has the focus. The input can belong to a field within another one. */
export function readTypedText(): ComingChange[] {
  const screens = app.controller.layoutManager.getLayouts().flatMap(({ _components }) => _components);
  const views = screens.flatMap((screen) => (screen instanceof TarvoView ? screen.getAllViews() : []));
  const fields = views.flatMap((view) => [...view.fields.values(), ...view.nestedFields.values()]);
  return fields.flatMap((field) => {
    const input = getTypedInput(field);
    return input && field.model ? { record: field.model, values: field.readInput(input) } : [];
  });
}
