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

/** Adds the device's position to a filter that needs it. Never rejects, because the list loads in any case. */
export async function setCurrentLocation(filter: SavedFilter): Promise<void> {
  if (!filter.requiresCurrentLocation) return;
  try {
    const { coords } = await app.mapsApps.getCurrentLocation();
    const { latitude, longitude } = coords;
    for (const nearby of getCurrentLocationFilterDefs(filter.filter_definition)) {
      Object.assign(nearby, { latitude, longitude });
    }
  } catch (error) {
    app.mapsApps.handleGetCurrentLocationError(error);
  }
}
