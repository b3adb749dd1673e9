import { ALL_RECORDS } from './ready-filters';
import type { SavedFilter } from './saved-filter';

/**
 * Returns the first preferred filter that exists, otherwise the one that shows all records, otherwise the first one.
 */
export function chooseFilter(
  filters: SavedFilter[],
  wishes: (string | undefined)[],
): SavedFilter | undefined {
  const wish = [...wishes, ALL_RECORDS].find((id) => filters.some((filter) => filter.id === id));
  return filters.find(({ id }) => id === wish) ?? filters[0];
}
