import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

/** Units of distance with their labels. */
export const DISTANCE_UNITS: Record<string, string> = {
  miles: 'LBL_MAPS_UNIT_MILES',
  km: 'LBL_MAPS_UNIT_KILOMETERS',
};

/** The unit that the administrator has set on the server. */
export function getDefaultUnit(): string {
  return String(membersOf(app.metadata.getConfig().maps).unitType ?? '');
}

/** The label of that unit, for example "Miles". */
export function getDistanceUnitLabel(): string | undefined {
  const label = DISTANCE_UNITS[getDefaultUnit()];
  return label && app.lang.get(label);
}
