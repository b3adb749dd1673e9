import { Field } from '../../framework/components/field';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { ActionView } from '../../ui/record-actions/record-action';
import type { TarvoView } from '../../ui/tarvo-view';
import { openForm } from './dynamic-forms';
import { describePlaceOf } from './field-place';

/** Lets the user create the record to select in a picker. */
export async function createForPicker(
  picker: ActionView & TarvoView,
  { module }: BeanCollection,
): Promise<void> {
  const { field } = picker.options.initOptions ?? {};
  await openForm(
    module,
    { create: true },
    {
      onSaved: (record) => picker.trigger('selection:change', [record]),
      // If the app closes the screens, the form returns without the picker.
      field: field instanceof Field ? await describePlaceOf(field) : undefined,
    },
  );
}
