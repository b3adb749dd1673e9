import type { FieldDefinition, ViewField } from '../metadata/metadata-types';

/** The members that a type names, without the ones that just pass through. */
type Named<Type> = { [Key in keyof Type as string extends Key ? never : Key]: Type[Key] };

/** What the module says of a field, with the view's own entry for it laid over. */
export type FieldSettings = Omit<Named<FieldDefinition>, keyof Named<ViewField>> &
  ViewField & { name: string };
