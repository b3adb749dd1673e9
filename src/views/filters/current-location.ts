import { compact } from 'lodash-es';
import { app } from '../../framework/app';
import type { FilterClause } from '../../framework/records/filter-clause';
import { membersOf } from '../../framework/utils/members';
import type { SavedFilter } from './saved-filter';

/**
 * Finds the conditions about records near the device. Returns the original objects, so that the position can be added.
 */
export function getCurrentLocationFilterDefs(definition: FilterClause[] = []): Record<string, unknown>[] {
  const nearby = definition.map((clause) => membersOf(membersOf(clause).$distance).$in_radius_from_coords);
  return compact(nearby.flat()).map(membersOf);
}

/**
 * Adds the device's position to a filter that needs it. Returns whether the filter can be used: without any position,
 * it finds nothing. The user is told why, unless they have gone on to another screen.
 */
export async function setCurrentLocation(filter: SavedFilter, isOnShow: () => boolean): Promise<boolean> {
  if (!filter.requiresCurrentLocation) return true;
  const conditions = getCurrentLocationFilterDefs(filter.filter_definition);
  try {
    const { coords } = await app.mapsApps.getCurrentLocation();
    const { latitude, longitude } = coords;
    for (const nearby of conditions) Object.assign(nearby, { latitude, longitude });
    return true;
  } catch (error) {
    if (isOnShow()) app.mapsApps.handleGetCurrentLocationError(error);
    return conditions.every(({ latitude }) => latitude !== undefined);
  }
}
