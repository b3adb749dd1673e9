import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

/** Returns the modules whose records the server can show on maps. */
export function getMappedModules(): string[] {
  const { enabled_modules } = membersOf(app.metadata.getConfig().maps);
  return Array.isArray(enabled_modules) ? enabled_modules.map(String) : [];
}

/** Returns whether the app can show the module's records on a map. */
export function canModuleBeGeocoded(module: string): boolean {
  const canReadPlaces = app.metadata.getModule('Geocode') && app.acl.hasAccess('read', 'Geocode');
  return Boolean(app.supportedFeatures.maps && canReadPlaces) && getMappedModules().includes(module);
}
