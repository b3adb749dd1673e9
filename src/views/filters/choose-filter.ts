import { ALL_RECORDS } from './ready-filters';
import type { SavedFilter } from './saved-filter';

/** The first wish that the list has, else the filter that lets everything pass, else the first one. */
export function chooseFilter(
  filters: SavedFilter[],
  wishes: (string | undefined)[],
): SavedFilter | undefined {
  const wish = [...wishes, ALL_RECORDS].find((id) => filters.some((filter) => filter.id === id));
  return filters.find(({ id }) => id === wish) ?? filters[0];
}
