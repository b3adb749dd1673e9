import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import type { Coordinates } from '../../plugins/address-request';
import { readSetting, writeSettings } from '../stores/general-settings';

declare module '../../framework/app' {
  interface Services {
    mapsApps: MapsApps;
  }
}

declare module '../stores/settings-store' {
  interface GeneralSettings {
    /** Name of the app that shows addresses and routes. */
    mapsApp?: string;
    /** The apps that the user can choose from: name to label. */
    supportedMapsAppsAvailable?: Record<string, string>;
  }
}

const PERMISSION_DENIED = 1;

/** The device's maps apps, the one that the user prefers, and the user's location. */
export class MapsApps {
  async updateAvailableMapsApps(): Promise<void> {
    const names = (await app.deviceServices._getAvailableNavigators()).map(({ name }) => name);
    const chosen = this.getCurrentApp();
    writeSettings({
      supportedMapsAppsAvailable: Object.fromEntries(names.map((name) => [name, app.lang.get(name)])),
      mapsApp: chosen && names.includes(chosen) ? chosen : names[0],
    });
  }

  setCurrentApp(mapsApp: string): void {
    writeSettings({ mapsApp });
  }

  getCurrentApp(): string | undefined {
    return readSetting('mapsApp');
  }

  getAvailableApps(): Record<string, string> {
    return readSetting('supportedMapsAppsAvailable') ?? {};
  }

  /** The user prefers the app's own map to other apps. */
  get isOwnMapChosen(): boolean {
    return this.getCurrentApp() === app.lang.get('LBL_MAPS_PROVIDER');
  }

  getCurrentLocation(): Promise<{ coords: Coordinates }> {
    return new Promise((resolve, reject) => {
      navigator.geolocation.getCurrentPosition(resolve, reject, { timeout: 10_000, maximumAge: 0 });
    });
  }

  /** Tells the user why their location is unavailable. */
  handleGetCurrentLocationError(error: unknown): void {
    const isForbidden = membersOf(error).code === PERMISSION_DENIED;
    const label = isForbidden ? 'ERR_GEOLOCATION_PERMISSION_DENIED' : 'LBL_MAPS_CURRENT_LOC_ERROR';
    const messages = app.lang.get(label, undefined, { brandName: app.config.brandName });
    app.alert.show('map_location', { level: 'error', messages, autoClose: true });
  }
}
