import type { TarvoField } from './tarvo-field';

/**
 * The field itself, or the one that stands in its place: while the user chose on another screen, the form may have
 * been drawn anew. Nothing when the form is gone.
 */
export function getCurrentField<Type extends TarvoField>(field: Type): Type | undefined {
  const current = field.disposed ? field.view.getField(field.name) : field;
  // A form makes the field of a name from the same class each time.
  return current?.constructor === field.constructor ? (current as Type) : undefined;
}
