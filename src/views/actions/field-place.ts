import type { ScreenLayout } from '../../app/screens/screen-layout';
import { ParentField } from '../../fields/parent/parent-field';
import { RelateField } from '../../fields/relate/relate-field';
import { app } from '../../framework/app';
import type { Field } from '../../framework/components/field';
import type { View } from '../../framework/components/view';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ContainerView } from '../../ui/container/container-view';
import { SwitchContainerView } from '../../ui/container/switch-container-view';

/** Where a field of a form is, as plain data. It can belong to a line item, which often has fields of the same name. */
export interface FieldPlace {
  name: string;
  /** Which of the form's views has the field. */
  index: number;
  isInRootPane: boolean;
}

/** Undefined if the field isn't in a form. */
export async function describePlaceOf({ name, view }: Field): Promise<FieldPlace | undefined> {
  const { layoutManager } = app.controller;
  const findViews = await loadSearch();
  const layouts = layoutManager.getLayouts({ withCovered: true });
  const layout = layouts.find((each) => findViews(each).views.includes(view));
  if (!layout) return undefined;
  const isInRootPane = layout.getDefinition().appendTo === layoutManager.rootLayout;
  return { name, index: findViews(layout).views.indexOf(view), isInRootPane };
}

/** Enters a record in the same field of the screen below, as if the user had selected it. */
export async function enterInPlace({ name, index, isInRootPane }: FieldPlace, record: TarvoBean) {
  const { rootLayout, recordLayout } = app.controller.layoutManager;
  const findViews = await loadSearch();
  const { screen, items, views } = findViews((isInRootPane ? rootLayout : recordLayout).layoutRef);
  // Line items have no fields until their tab is shown.
  if (index > 0 && items && screen instanceof SwitchContainerView)
    screen.switchView({ index: screen.getViewIndex(items) });
  const field = views[index]?.getField(name);
  if (field instanceof RelateField) await field.onRelatedItemSelected(record);
  else if (field instanceof ParentField) await field.setParent(record);
}

async function loadSearch() {
  const { getEditForm } = await app.areas.load('forms');
  return (layout?: ScreenLayout | null) => {
    const screen = layout?.getMainView();
    const form = getEditForm(screen);
    const items = form?.parts instanceof ContainerView ? form.parts : undefined;
    const views: View[] = form ? [form, ...(items?.getViews() ?? [])] : [];
    return { screen, items, views };
  };
}
