import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

/** The modules whose records the server puts on maps. */
export function getMappedModules(): string[] {
  const { enabled_modules } = membersOf(app.metadata.getConfig().maps);
  return Array.isArray(enabled_modules) ? enabled_modules.map(String) : [];
}

/** Whether the app can show records of the module on a map. */
export function canModuleBeGeocoded(module: string): boolean {
  const canReadPlaces = app.metadata.getModule('Geocode') && app.acl.hasAccess('read', 'Geocode');
  return Boolean(app.supportedFeatures.maps && canReadPlaces) && getMappedModules().includes(module);
}
