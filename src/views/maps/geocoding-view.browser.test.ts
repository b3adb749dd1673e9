import { expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { Coordinates } from '../../plugins/address-request';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import maps from '.';
import { GeocodingView } from './geocoding-view';
import type { MapProvider, Place } from './map-provider';

test('a late answer to a search does not move a pin that the user has placed, and it returns there after a sync', async () => {
  startScreens();
  enterArea(maps);
  const pins: Coordinates[] = [];
  let answer = (_places: Place[]) => {};
  let tap = (_position: Coordinates) => {};
  const map = {
    addPinOnMap: (position: Coordinates) => pins.push(position),
    removeAllPins: () => pins.splice(0),
    get pinPosition() {
      return pins[0];
    },
    center() {},
    dispose() {},
  };
  const findPlaces = vi.fn(
    () =>
      new Promise<Place[]>((resolve) => {
        answer = resolve;
      }),
  );
  const createMap = (_element: HTMLElement, onTap: typeof tap) => {
    tap = onTap;
    return map;
  };
  const provider = { canFindPlaces: true, createMap, findPlaces } as unknown as MapProvider;
  const record = app.data.createBean('Accounts', { id: 'a1', name: 'Bakery' });
  const data = { pins: [{ record, addresses: [{ Office: { city: 'Lisbon' } }] }], provider };
  const context = new Context({ module: 'Accounts', skipFetch: true });
  const open = () => app.controller.loadScreen({ view: GeocodingView, context, data, isDynamic: true });
  open();
  await expect.poll(() => findPlaces.mock.calls.length).toBe(1);
  const [porto, lisbon] = [
    { latitude: 41.1, longitude: -8.6 },
    { latitude: 38.7, longitude: -9.1, address: 'Lisbon' },
  ];
  tap(porto);
  answer([lisbon]);
  await new Promise((resolve) => setTimeout(resolve));
  expect(pins).toEqual([porto]);
  app.controller.disposeDynamic();
  pins.length = 0;
  open();
  expect(pins).toEqual([porto]);
});
