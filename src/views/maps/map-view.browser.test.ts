import { expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import type { InnerListView } from '../list/inner-list-view';
import { showOnMap } from '../many-records/show-on-map';
import maps from '.';
import { PLACE_ALERT } from './locate-pin';
import type { MapProvider } from './map-provider';
import { MapView } from './map-view';
import { openMap } from './open-map';

const NOT_FOUND = 'Can not create geocode';
const MISSING = 'Some records are missing';
const NO_SEARCH = 'no address search is set up';

test.each([
  [['Porto', 'Atlantis'], true, [NOT_FOUND]],
  [['Porto', ''], true, [MISSING]],
  [['Atlantis', 'Porto', ''], true, [NOT_FOUND, MISSING]],
  [['Porto', ''], false, [NO_SEARCH]],
])(
  'a map of records in "%s" tells which of them are missing (address search: %s)',
  async (cities, canFindPlaces, notices) => {
    startScreens();
    enterArea(maps);
    const map = { addPinOnMap() {}, fitPins() {}, dispose() {} };
    const findPlaces = async (city: string) =>
      city === 'Porto' ? [{ latitude: 41.1, longitude: -8.6 }] : [];
    const provider = { canFindPlaces, createMap: () => map, findPlaces } as unknown as MapProvider;
    const pins = cities.map((city, index) => ({
      record: app.data.createBean('Accounts', { id: `a${index}`, name: 'Bakery' }),
      addresses: city ? [{ Office: { city } }] : [],
    }));
    const context = new Context({ module: 'Accounts', skipFetch: true });
    app.controller.loadScreen({ view: MapView, context, data: { pins, provider }, isDynamic: true });
    const getNotices = () => {
      const text = document.querySelector('#alerts')?.textContent ?? '';
      return [NOT_FOUND, MISSING, NO_SEARCH].filter((notice) => text.includes(notice));
    };
    await expect.poll(getNotices).toEqual(notices);
  },
);

test('records with a known position appear while the address of another one is still being searched', async () => {
  startScreens();
  enterArea(maps);
  const map = { addPinOnMap: vi.fn(), fitPins: vi.fn(), dispose() {} };
  const findPlaces = () => new Promise(() => {});
  const provider = { canFindPlaces: true, createMap: () => map, findPlaces } as unknown as MapProvider;
  const record = app.data.createBean('Accounts', { id: 'a1', name: 'Bakery' });
  const place = { latitude: 41.1, longitude: -8.6 };
  const addresses = [{ Office: { city: 'Porto' } }];
  const pins = [
    { record, addresses },
    { record, addresses, geocode: app.data.createBean('Geocode', place) },
  ];
  const context = new Context({ module: 'Accounts', skipFetch: true });
  app.controller.loadScreen({ view: MapView, context, data: { pins, provider }, isDynamic: true });
  await expect.poll(() => map.fitPins.mock.calls.length).toBe(1);
  expect(map.addPinOnMap).toHaveBeenCalledExactlyOnceWith(place, expect.anything());
});

test('each record can be selected, also if several have the same position', async () => {
  startScreens();
  enterArea(maps);
  const taps: (() => void)[] = [];
  const addPinOnMap = (_position: unknown, { onTap }: { onTap: () => void }) => taps.push(onTap);
  const provider = {
    createMap: () => ({ addPinOnMap, fitPins() {}, dispose() {} }),
  } as unknown as MapProvider;
  const pins = ['Bakery', 'Mill', 'Sails'].map((name, index) => ({
    record: app.data.createBean('Accounts', { id: name, name }),
    addresses: [],
    geocode: app.data.createBean('Geocode', { latitude: 41.1, longitude: index < 2 ? -8.6 : -8.5 }),
  }));
  const context = new Context({ module: 'Accounts', skipFetch: true });
  app.controller.loadScreen({ view: MapView, context, data: { pins, provider }, isDynamic: true });
  await expect.poll(() => taps.length).toBe(3);
  const selected = [1, 1, 1, 2, 2, 1, 0].map((index) => {
    taps[index]?.();
    return document.querySelector('.map-pin-info__title')?.textContent;
  });
  expect(selected).toEqual(['Mill', 'Bakery', 'Mill', 'Sails', 'Sails', 'Mill', 'Bakery']);
});

test('the map shows the route to the place that was selected last, and stays there when another address is found', async () => {
  startScreens();
  enterArea(maps);
  const here = { latitude: 41, longitude: -8 };
  Object.assign(app, { mapsApps: { getCurrentLocation: async () => ({ coords: here }) } });
  app.deviceServices.openAddress = async ({ buildRouteHandler }) => void (await buildRouteHandler?.());
  const taps: (() => void)[] = [];
  const addPinOnMap = (_position: unknown, { onTap }: { onTap: () => void }) => taps.push(onTap);
  const map = { addPinOnMap, drawRoute: vi.fn(), fitPins: vi.fn(), removeAllPins() {}, dispose() {} };
  const answers: ((answer: unknown) => void)[] = [];
  const ask = () => new Promise((resolve) => answers.push(resolve));
  const services = { canFindPlaces: true, findPlaces: ask, canFindRoutes: true, findRoute: ask };
  const provider = { ...services, createMap: () => map } as unknown as MapProvider;
  const pins = [-8.6, -8.5, undefined].map((longitude) => ({
    record: app.data.createBean('Accounts', { id: `a${longitude}`, name: 'Bakery' }),
    addresses: [{ Office: { city: 'Porto' } }],
    geocode: longitude ? app.data.createBean('Geocode', { latitude: 41.1, longitude }) : undefined,
  }));
  const context = new Context({ module: 'Accounts', skipFetch: true });
  app.controller.loadScreen({ view: MapView, context, data: { pins, provider }, isDynamic: true });
  // The address of the third record is still being searched.
  await expect.poll(() => answers.length).toBe(1);
  const button = document.querySelector<HTMLElement>('.map__route-btn');
  const findRoute = async (line: string, meanwhile?: () => void) => {
    const { length } = answers;
    button?.click();
    await expect.poll(() => answers.length).toBe(length + 1);
    meanwhile?.();
    answers.at(-1)?.({ line, steps: [], distance: 1, duration: 1 });
    await expect.poll(() => button?.classList.contains('map__route-btn--loading')).toBe(false);
  };
  taps[0]?.();
  await findRoute('to the first', taps[1]);
  await findRoute('to the second');
  expect(map.drawRoute.mock.calls).toEqual([['to the second']]);

  answers[0]?.([here]);
  await new Promise((resolve) => setTimeout(resolve));
  expect(map.fitPins).toHaveBeenCalledTimes(1);
});

test.each([
  [500, ['Cannot load MapInternal error (500). Please try again later.']],
  // The user has to sign in again.
  [401, ['Your session expired.']],
])('a map that fails to load says why in a single alert, every time (status %d)', async (status, alerts) => {
  const network = startScreens();
  enterArea(maps);
  app.offlineEnabled = true;
  const getAlerts = () =>
    [...document.querySelectorAll('#alerts > *')].map((alert) => alert.textContent?.replace(/\s*\n\s*/g, ''));
  for (const _time of ['first', 'second']) {
    app.alert.dismissAll();
    const opening = openMap({ model: app.data.createBean('Accounts', { id: 'a1' }) }, 'map');
    await network.answer('Geocode', { error: status === 401 ? 'invalid_grant' : 'fatal_error' }, status);
    await opening;
    await expect.poll(getAlerts).toEqual(alerts);
  }
});

test('records stay selected until the map can show them', async () => {
  const network = startScreens();
  enterArea(maps);
  app.tarvo.maps.openMap = openMap;
  const collection = app.data.createBeanCollection('Accounts', [{ id: 'a1' }, { id: 'a2' }]);
  const list = { trigger: vi.fn() };
  for (const [answer, status, ended] of [
    [{ error: 'fatal_error' }, 500, []],
    [
      { records: [{ parent_id: 'a1', latitude: 41.1, longitude: -8.6 }] },
      200,
      [['multiselect:toggle', false]],
    ],
  ] as const) {
    const end = showOnMap(list as unknown as InnerListView, collection);
    await network.answer('Geocode', answer, status);
    if (status === 200) await network.answer('Accounts', { records: [{ id: 'a2' }] });
    await end;
    expect(list.trigger.mock.calls).toEqual(ended);
  }
});

test.each([
  ['a route', 'route_error'],
  ['an address', PLACE_ALERT],
])('a user who has left the map does not hear that %s can not be found', async (_what, alert) => {
  const isRoute = alert !== PLACE_ALERT;
  startScreens();
  enterArea(maps);
  const failures: ((reason: unknown) => void)[] = [];
  const fail = () => new Promise<never>((_resolve, reject) => failures.push(reject));
  const map = { addPinOnMap() {}, fitPins() {}, removeAllPins() {}, dispose() {} };
  const provider = { canFindPlaces: true, createMap: () => map, findPlaces: fail, findRoute: fail };
  const record = app.data.createBean('Accounts', { id: 'a1', name: 'Bakery' });
  const geocode = app.data.createBean('Geocode', { latitude: 41.1, longitude: -8.6 });
  const pin = { record, addresses: [{ Office: { city: 'Porto' } }] };
  const pins = isRoute ? [1, 2].map(() => ({ ...pin, geocode })) : [pin];
  for (const isLeft of [false, true]) {
    const context = new Context({ module: 'Accounts', skipFetch: true });
    app.controller.loadScreen({ view: MapView, context, data: { provider, isRoute, pins }, isDynamic: true });
    await expect.poll(() => failures.length).toBe(1);
    if (isLeft) app.controller.disposeDynamic();
    app.alert.dismissAll();
    failures.pop()?.(new Error('Not found'));
    await new Promise((resolve) => setTimeout(resolve));
    // Only this one: others can come from what was open before.
    expect(Boolean(app.alert.get(alert))).toBe(!isLeft);
    if (!isLeft) app.controller.disposeDynamic();
  }
});
