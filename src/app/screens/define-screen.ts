import type { LayoutDefinition } from './screen-options';

/** Defines a layout with the view registered for a kind of screen. A module's own view takes precedence. */
export function defineScreen(
  baseType: string,
  module?: string,
  members: LayoutDefinition = {},
): LayoutDefinition {
  return { baseType, views: { baseType, module }, ...members };
}
