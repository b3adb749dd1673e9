import { compact } from 'lodash-es';
import { app } from '../../framework/app';
import type { FilterClause } from '../../framework/records/filter-clause';
import { membersOf } from '../../framework/utils/members';
import type { SavedFilter } from './saved-filter';

/** What a filter says of records near the device: the objects themselves, which need its position. */
export function getCurrentLocationFilterDefs(definition: FilterClause[] = []): Record<string, unknown>[] {
  const nearby = definition.map((clause) => membersOf(membersOf(clause).$distance).$in_radius_from_coords);
  return compact(nearby.flat()).map(membersOf);
}

/** Tells a filter where the device is, when it needs to know. Never fails: the list loads in any case. */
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
