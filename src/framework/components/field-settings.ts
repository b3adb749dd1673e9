import { app } from '../app';
import type { FieldDefinition, ViewField } from '../metadata/metadata-types';

/** The members that a type names, without the ones that just pass through. */
type Named<Type> = { [Key in keyof Type as string extends Key ? never : Key]: Type[Key] };

/** What the module says of a field, with the view's own entry for it laid over. */
export type FieldSettings = Omit<Named<FieldDefinition>, keyof Named<ViewField>> &
  ViewField & { name: string };

/** What a field is called on the screen; a view can have it stand there without a label. */
export function getFieldLabel(
  { name, vname = name, label = vname }: Pick<FieldSettings, 'name' | 'vname' | 'label'>,
  module?: string,
): string {
  return label === false ? '' : app.lang.get(label, module);
}
