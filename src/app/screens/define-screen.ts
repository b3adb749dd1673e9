import type { LayoutDefinition } from './screen-options';

/** A layout with the view that is registered for its kind, for the module when it has one of its own. */
export function defineScreen(
  baseType: string,
  module?: string,
  members: LayoutDefinition = {},
): LayoutDefinition {
  return { baseType, views: { baseType, module }, ...members };
}
