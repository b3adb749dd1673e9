import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

/** Units in which distances are measured, with their labels. */
export const DISTANCE_UNITS: Record<string, string> = {
  miles: 'LBL_MAPS_UNIT_MILES',
  km: 'LBL_MAPS_UNIT_KILOMETERS',
};

/** The unit that the server's administrator has chosen. */
export function getDefaultUnit(): string {
  return String(membersOf(app.metadata.getConfig().maps).unitType ?? '');
}

/** What that unit is called: "Miles" for example. */
export function getDistanceUnitLabel(): string | undefined {
  const label = DISTANCE_UNITS[getDefaultUnit()];
  return label && app.lang.get(label);
}
