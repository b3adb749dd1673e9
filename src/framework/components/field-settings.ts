import { app } from '../app';
import type { FieldDefinition, ViewField } from '../metadata/metadata-types';

/** The declared members of a type, without its index signature. */
type Named<Type> = { [Key in keyof Type as string extends Key ? never : Key]: Type[Key] };

/** The module's definition of a field, overridden by the view's entry for it. */
export type FieldSettings = Omit<Named<FieldDefinition>, keyof Named<ViewField>> &
  ViewField & { name: string };

/** The label of a field on the screen. A view can hide the label. */
export function getFieldLabel(
  { name, vname = name, label = vname }: Pick<FieldSettings, 'name' | 'vname' | 'label'>,
  module?: string,
): string {
  return label === false ? '' : app.lang.get(label, module);
}
