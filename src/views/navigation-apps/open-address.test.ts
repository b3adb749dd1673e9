import { beforeEach, expect, test, vi } from 'vitest';
import { MapsApps } from '../../app/device/maps-apps';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { getAvailableApps } from './available-apps';
import { openAddress } from './open-address';

const browse = vi.fn();
const draw = vi.fn();
const ask = vi.fn();
const alert = vi.fn();

beforeEach(() => {
  startApp();
  vi.resetAllMocks();
  const _canOpenExternalApplication = async (name: string) => name === 'com.waze';
  const deviceServices = { _browseUrl: browse, _canOpenExternalApplication };
  const dialogs = { showActionSheet: ask, showAlert: alert };
  Object.assign(app, { isNative: true, deviceServices, dialogs, mapsApps: new MapsApps() });
  Object.assign(app.supportedFeatures, { maps: true });
});

const way = {
  location: { latitude: 41.1, longitude: -8.6 },
  locationFrom: { latitude: 0, longitude: 9 },
  showDirections: true,
  useDefaultNavigator: true,
};

test("opens the route in the user's preferred app, and offers the built-in map only where it can help", async () => {
  expect((await getAvailableApps()).map(({ name }) => name)).toEqual(['Korvel Maps', 'Google Maps', 'Waze']);
  app.mapsApps.setCurrentApp('Korvel Maps');
  await openAddress({ ...way, buildRouteHandler: draw });
  expect([draw.mock.calls.length, browse.mock.calls.length]).toEqual([1, 0]);

  ask.mockResolvedValue(1);
  await openAddress(way);
  expect(ask.mock.lastCall?.[0]).toEqual(['Google Maps', 'Waze']);
  expect(browse).toHaveBeenLastCalledWith('http://www.waze.com/ul?q=41.1,-8.6&navigate=yes');

  app.mapsApps.setCurrentApp('Google Maps');
  await openAddress(way);
  expect(browse).toHaveBeenLastCalledWith('http://maps.google.com/?saddr=0,9&daddr=41.1,-8.6');
});

test("rejects invalid places, and opens nothing when the user doesn't choose", async () => {
  await openAddress({ ...way, location: { latitude: 91, longitude: 0 } });
  expect(alert).toHaveBeenCalled();
  ask.mockResolvedValue(undefined);
  await openAddress({ addresses: [{ Home: { city: 'Porto' } }, { Work: { city: 'Lisbon' } }] });
  expect(ask).toHaveBeenCalledTimes(1);
  expect(browse).not.toHaveBeenCalled();
});
