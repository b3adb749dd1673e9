import type { TarvoField } from './tarvo-field';

/**
 * Returns the field, or its replacement if the form was redrawn while the user was on another screen. Returns nothing
 * if the form is closed.
 */
export function getCurrentField<Type extends TarvoField>(field: Type): Type | undefined {
  const { disposed, view, name, options } = field;
  const current = disposed ? view.getField(name, options.model) : field;
  // A form always creates a field from the same class.
  return current?.constructor === field.constructor ? (current as Type) : undefined;
}
