type Color =
  'army' | 'coral' | 'green' | 'ocean' | 'orange' | 'pacific' | 'pink' | 'purple' | 'red' | 'teal' | 'yellow';

/** How a module of everyday records looks, and what its users can do: mark, follow, search. */
export function recordSettings(color: Color, more: Record<string, unknown> = {}): Record<string, unknown> {
  return {
    color,
    display_type: 'abbreviation',
    favoritesEnabled: true,
    followingEnabled: true,
    ftsEnabled: true,
    globalSearchEnabled: true,
    ...more,
  };
}

/** How a module that serves the others looks; its records are neither marked nor searched for. */
export function serviceSettings(color: Color, more: Record<string, unknown> = {}): Record<string, unknown> {
  return { color, display_type: 'abbreviation', ...more };
}
