import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { Coordinates } from '../../plugins/address-request';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import maps from '.';
import { GeocodingView } from './geocoding-view';
import type { MapProvider, Place } from './map-provider';

/** A map without a picture. Remembers its pins, and what a tap does. */
class PlainMap {
  pins: Coordinates[] = [];
  tap = (_position: Coordinates) => {};

  get pinPosition(): Coordinates | undefined {
    return this.pins[0];
  }
  addPinOnMap(position: Coordinates): void {
    this.pins.push(position);
  }
  removeAllPins(): void {
    this.pins = [];
  }
  center(): void {}
  dispose(): void {}
}

function createProvider(map: PlainMap, search: Partial<MapProvider> = {}): MapProvider {
  const createMap = (_element: HTMLElement, onTap: PlainMap['tap']) => Object.assign(map, { tap: onTap });
  return { createMap, ...search } as unknown as MapProvider;
}

const context = new Context({ module: 'Accounts', skipFetch: true });
const [porto, lisbon] = [
  { latitude: 41.1, longitude: -8.6 },
  { latitude: 38.7, longitude: -9.1, address: 'Lisbon' },
];

test('a late answer to a search does not move a pin that the user has placed', async () => {
  startScreens();
  enterArea(maps);
  const map = new PlainMap();
  let answer = (_places: Place[]) => {};
  const findPlaces = vi.fn(
    () =>
      new Promise<Place[]>((resolve) => {
        answer = resolve;
      }),
  );
  const provider = createProvider(map, { canFindPlaces: true, findPlaces });
  const record = app.data.createBean('Accounts', { id: 'a1', name: 'Bakery' });
  const pins = [{ record, addresses: [{ Office: { city: 'Lisbon' } }] }];
  app.controller.loadScreen({ view: GeocodingView, context, data: { pins, provider }, isDynamic: true });
  await expect.poll(() => findPlaces.mock.calls.length).toBe(1);
  map.tap(porto);
  answer([lisbon]);
  await new Promise((resolve) => setTimeout(resolve));
  expect(map.pins).toEqual([porto]);
});

test.each([
  ['asks again before it replaces the new place of a colleague', lisbon, 2],
  ['saves a place whose answer was lost without another question', porto, 1],
])('%s', async (_name, present, questions) => {
  const network = startScreens();
  enterArea(maps);
  const map = new PlainMap();
  const ask = vi.spyOn(app.dialogs, 'showConfirm').mockResolvedValue(true);
  const version = { id: 'g1', latitude: 1, longitude: 1, date_modified: '2026-01-01T10:00:00Z' };
  const geocode = app.data.createBean('Geocode', version);
  const record = app.data.createBean('Accounts', { id: 'a1', name: 'Bakery' });
  const data = { pins: [{ record, addresses: [], geocode }], provider: createProvider(map) };
  const headerConfig = { enabled: true, save: true };
  app.controller.loadScreen({ view: GeocodingView, context, data, headerConfig, isDynamic: true });
  map.tap(porto);
  await page.getByRole('button', { name: 'Save' }).click();
  const newer = { ...version, ...present, date_modified: '2026-01-01T10:01:00Z' };
  await network.answer('Geocode/g1', { error: 'edit_conflict', record: newer }, 409);
  await network.answer('Geocode/g1', { ...newer, ...porto });
  await expect.poll(() => app.controller.layoutManager.isDynamicLayoutLoaded()).toBe(false);
  expect(ask).toHaveBeenCalledTimes(questions);
  expect(geocode.attributes).toMatchObject(porto);
});

test('saves the place for which the user is still searching, and stays if there is none', async () => {
  const network = startScreens();
  enterArea(maps);
  const answers: ((places: Place[]) => void)[] = [];
  const findPlaces = () => new Promise<Place[]>((resolve) => answers.push(resolve));
  const getAddressFromLocation = async () => lisbon;
  const provider = createProvider(new PlainMap(), {
    canFindPlaces: true,
    findPlaces,
    getAddressFromLocation,
  });
  const record = app.data.createBean('Accounts', { id: 'a1', name: 'Bakery' });
  const data = { pins: [{ record, addresses: [{ Office: { city: 'Lisbon' } }] }], provider };
  const headerConfig = { enabled: true, save: true };
  app.controller.loadScreen({ view: GeocodingView, context, data, headerConfig, isDynamic: true });
  for (const places of [[], [lisbon]]) {
    await expect.poll(() => answers.length).toBe(1);
    await page.getByRole('button', { name: 'Save' }).click();
    answers.pop()?.(places);
    if (!places.length) {
      await expect.element(page.getByText('Can not create geocode')).toBeVisible();
      await page.getByRole('button', { name: 'Office' }).click();
    }
  }
  const request = await network.next('Geocode');
  expect(JSON.parse(String(request.body))).toMatchObject({ parent_id: 'a1', latitude: lisbon.latitude });
});

test.each([
  ['without a pin', undefined],
  ['with a pin elsewhere', porto],
])(
  '%s, shows the place of an address that the user has only typed, before it is saved',
  async (_pin, position) => {
    const network = startScreens();
    enterArea(maps);
    const map = new PlainMap();
    const search = {
      canFindPlaces: true,
      findPlaces: async () => [lisbon],
      getAddressFromLocation: async () => lisbon,
    };
    const record = app.data.createBean('Accounts', { id: 'a1', name: 'Bakery' });
    const data = { pins: [{ record, addresses: [] }], provider: createProvider(map, search) };
    const headerConfig = { enabled: true, save: true };
    app.controller.loadScreen({ view: GeocodingView, context, data, headerConfig, isDynamic: true });
    if (position) map.tap(position);
    await page.getByLabelText('Search for an address').fill('Lisbon');
    const save = page.getByRole('button', { name: 'Save' });
    await save.click();
    await expect.poll(() => map.pins).toEqual([lisbon]);
    expect(network.sent).toEqual([]);
    await save.click();
    const request = await network.next('Geocode');
    expect(JSON.parse(String(request.body))).toMatchObject({ latitude: lisbon.latitude });
  },
);
