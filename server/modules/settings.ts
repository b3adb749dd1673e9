type Color =
  'army' | 'coral' | 'green' | 'ocean' | 'orange' | 'pacific' | 'pink' | 'purple' | 'red' | 'teal' | 'yellow';

/** One of the app's icon classes. */
type IconClass = `qicon-${string}`;

/** The look and features of a normal module: users can mark, follow and search its records. */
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

/** The look of an auxiliary module, whose records users can't mark or search. */
export function serviceSettings(
  color: Color,
  icon: IconClass,
  more: Record<string, unknown> = {},
): Record<string, unknown> {
  return { color, display_type: 'icon', icon, favoritesEnabled: false, followingEnabled: false, ...more };
}
