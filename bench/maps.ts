/*
 * Shows the same 50 pins in turn on a map of the app and on one made with Leaflet alone, both in
 * the same page. Geocode requests are answered here with fixed positions, which the bare map gets
 * directly. Both maps are awaited by the same selector, so each must be gone before the next is
 * drawn, or its pins would be counted too.
 */
import { fileURLToPath } from 'node:url';
import type * as Leaflet from 'leaflet';
import type { Page } from 'playwright';
import type { App } from '../src/framework/app.ts';
import { type Figure, median } from './figures.ts';
import { bring, startMeter } from './measure.ts';

const RUNS = 11;
/**
 * Since 7 and 50 have no common divisor, each pin has a latitude of its own. Index 10 gives 38 +
 * 20 / 15, about 39.33, and a longitude of -8.5 + 10 / 30, about -8.17.
 */
const PINS = 50;
const PIN = '.leaflet-marker-icon';
const TILES = '/_maps/tiles/{z}/{x}/{y}.svg';
/**
 * Found from the place of this module, so the working directory doesn't matter.
 */
const LEAFLET = fileURLToPath(new URL('../node_modules/leaflet/dist/leaflet.js', import.meta.url));

/** The maximum number of customers on a map, spread over a country. */
const positions = Array.from({ length: PINS }, (_, index) => ({
  parent_id: `account-${index}`,
  latitude: 38 + ((index * 7) % PINS) / 15,
  longitude: -8.5 + index / 30,
}));

/** Shows them on a map in the app, and on one without the app. */
export async function measureMaps(page: Page): Promise<Figure[]> {
  await page.route(/\/Geocode\b/, (route) =>
    route.fulfill({
      json: { next_offset: -1, records: positions.map((place) => ({ id: place.parent_id, ...place })) },
    }),
  );
  // Defines the global `L` that `drawBareMap` reads.
  await page.addScriptTag({ path: LEAFLET });
  const measure = await startMeter(page);
  const shown: number[] = [];
  const drawn: number[] = [];
  const show = () => bring(page, PIN, PINS, () => page.evaluate(openMap, positions));
  // `page.evaluate` hands over a single argument, hence the pair.
  const draw = () => bring(page, PIN, PINS, () => page.evaluate(drawBareMap, [positions, TILES] as const));
  // The code for maps loads with the first map.
  await show();
  await page.evaluate(closeMap);
  for (let run = 0; run < RUNS; run++) {
    shown.push(await measure(show));
    await page.evaluate(closeMap);
    drawn.push(await measure(draw));
    await page.evaluate(removeBareMap);
  }
  await page.unroute(/\/Geocode\b/);
  return [
    {
      what: 'A map of 50 records',
      value: median(shown),
      unit: 'ms',
      yardstick: { what: 'the pins on a bare map', value: median(drawn) },
      goal: 4,
    },
  ];
}

// These functions run in the page.

function openMap(places: typeof positions): void {
  const app = Reflect.get(window, 'app') as App;
  const address = { billing_address_city: 'Porto' };
  const records = places.map(({ parent_id: id }) => ({ id, name: id, ...address }));
  const collection = app.data.createBeanCollection('Accounts', records);
  app.tarvo.maps?.openMap({ collection }, 'map');
}

function closeMap(): void {
  const app = Reflect.get(window, 'app') as App;
  app.controller.disposeDynamic();
}

function drawBareMap([places, tiles]: readonly [typeof positions, string]): void {
  const L: typeof Leaflet = Reflect.get(window, 'L');
  const element = document.createElement('div');
  element.id = 'bare-map';
  // Leaflet takes the size of a map from its element, so this has to fill the screen before the
  // map is created.
  element.style.cssText = 'position: fixed; inset: 0; z-index: 10000';
  document.body.append(element);
  const map = L.map(element);
  L.tileLayer(tiles).addTo(map);
  const points = places.map(({ latitude, longitude }) => L.latLng(latitude, longitude));
  // The map has no view until now. This picks the center and zoom at which all points fit.
  map.fitBounds(L.latLngBounds(points));
  const icon = L.icon({ iconUrl: 'img/map-pushpin.svg', iconSize: [44, 44] });
  for (const point of points) L.marker(point, { icon }).addTo(map);
  // Lets `removeBareMap` find the map in a later call.
  Object.assign(window, { bareMap: map });
}

function removeBareMap(): void {
  const map: Leaflet.Map = Reflect.get(window, 'bareMap');
  map.remove();
  // Leaflet's `remove` clears the map but leaves its element in the page.
  document.getElementById('bare-map')?.remove();
}
