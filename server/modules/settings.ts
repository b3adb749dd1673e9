type Color =
  'army' | 'coral' | 'green' | 'ocean' | 'orange' | 'pacific' | 'pink' | 'purple' | 'red' | 'teal' | 'yellow';

/** One of the app's icon classes. */
type IconClass = `qicon-${string}`;

/** How a module of everyday records looks, and what its users can do: mark, follow, search. */
export function recordSettings(
  color: Color,
  icon: IconClass,
  more: Record<string, unknown> = {},
): Record<string, unknown> {
  return {
    ...serviceSettings(color, icon),
    favoritesEnabled: true,
    followingEnabled: true,
    ftsEnabled: true,
    globalSearchEnabled: true,
    ...more,
  };
}

/** How a module that serves the others looks; its records are neither marked nor searched for. */
export function serviceSettings(
  color: Color,
  icon: IconClass,
  more: Record<string, unknown> = {},
): Record<string, unknown> {
  return { color, display_type: 'icon', icon, favoritesEnabled: false, followingEnabled: false, ...more };
}
