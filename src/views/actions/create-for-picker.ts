import type { ScreenLayout } from '../../app/screens/screen-layout';
import { ParentField } from '../../fields/parent/parent-field';
import { RelateField } from '../../fields/relate/relate-field';
import { app } from '../../framework/app';
import { Field } from '../../framework/components/field';
import type { View } from '../../framework/components/view';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ContainerView } from '../../ui/container/container-view';
import { SwitchContainerView } from '../../ui/container/switch-container-view';
import type { ActionView } from '../../ui/record-actions/record-action';
import { TarvoView } from '../../ui/tarvo-view';
import { openForm } from './dynamic-forms';

/** Lets the user create the record to select in a picker. */
export async function createForPicker(
  picker: ActionView & TarvoView,
  { module }: BeanCollection,
): Promise<void> {
  const { field } = picker.options.initOptions ?? {};
  const enter = field instanceof Field ? await rememberPlace(field) : () => {};
  await openForm(
    module,
    { create: true },
    {
      onSaved: (record) => picker.trigger('selection:change', [record]),
      // The form returns without the picker.
      openAgain: (place) => openForm(module, { create: true, place }, { onSaved: enter }),
    },
  );
}

/**
 * Returns a function that enters a record in the same field of the screen below, as if the user had selected it. The field
 * can belong to a line item of a form or to a condition of a filter, which often have fields of the same name.
 */
async function rememberPlace({ name, view }: Field): Promise<(record: TarvoBean) => unknown> {
  const { getEditForm } = await app.areas.load('forms');
  const read = (layout?: ScreenLayout | null) => {
    const screen = layout?.getMainView();
    const form = getEditForm(screen);
    const items = form?.parts instanceof ContainerView ? form.parts : undefined;
    const others = screen instanceof TarvoView ? screen.getAllViews() : [];
    const views: View[] = form && items ? [form, ...items.getViews()] : others;
    return { screen, items, views };
  };
  const layouts = app.controller.layoutManager.getLayouts({ withCovered: true });
  const place = layouts.find((layout) => read(layout).views.includes(view));
  const index = read(place).views.indexOf(view);
  const pane = place?.getDefinition().appendTo;
  return (record) => {
    const { screen, items, views } = read(pane?.layoutRef);
    // Line items have no fields until their tab is shown.
    if (index > 0 && items && screen instanceof SwitchContainerView)
      screen.switchView({ index: screen.getViewIndex(items) });
    const field = views[index]?.getField(name);
    if (field instanceof RelateField) return field.onRelatedItemSelected(record);
    return field instanceof ParentField ? field.setParent(record) : undefined;
  };
}
