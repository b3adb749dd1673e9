import type { BeanCollection } from '../../framework/records/bean-collection';
import type { ActionView } from '../../ui/record-actions/record-action';
import type { TarvoView } from '../../ui/tarvo-view';
import { openForm } from './dynamic-forms';

/** Lets the user create the record to select in a picker. */
export async function createForPicker(
  picker: ActionView & TarvoView,
  { module }: BeanCollection,
): Promise<void> {
  await openForm(
    module,
    { create: true },
    // If the app closes the screens, the form returns without the picker.
    { onSaved: (record) => picker.trigger('selection:change', [record]) },
  );
}
