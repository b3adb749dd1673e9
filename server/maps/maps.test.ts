/*
 * Checks the map services over HTTP, against one server that is started before the tests and
 * closed after them. The tests only read from it, so they can share it and don't depend on their
 * order.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServer, type TestServer } from '../test-client.ts';

let server: TestServer;
beforeAll(async () => {
  server = await startServer();
});
afterAll(() => server.close());

const get = (path: string) => fetch(`${server.url}/_maps/${path}`);
const read = async (path: string) => (await get(path)).json();

it('map tiles show the world, with towns and streets at the right zoom levels', async () => {
  // Europe, Porto, and the middle of the Atlantic.
  const [wide, close, sea] = await Promise.all(
    ['4/7/6', '13/3900/3067', '13/3000/3069'].map(async (tile) => (await get(`tiles/${tile}.svg`)).text()),
  );
  expect(wide).toMatch(/<path d="M[\d.]/);
  expect(close).toContain('>Porto</text>');
  expect(close).toContain('stroke="#fff" stroke-width');
  // An empty path means that no outline was left on the tile after clipping.
  expect(sea).toMatch(/<path d="" /);
});

it('places are found by text and by position', async () => {
  const { features } = await read('api?q=porto%20portugal&limit=3');
  expect(features[0]).toMatchObject({ properties: { name: 'Porto', country: 'Portugal' } });
  // GeoJSON puts the longitude first. The position that the search found goes back into the
  // reverse lookup, so both have to agree on this order.
  const [longitude, latitude] = features[0].geometry.coordinates;
  expect((await read(`reverse?lat=${latitude}&lon=${longitude}`)).features[0].properties.city).toBe('Porto');
  // `x` becomes NaN, which `readPosition` refuses before any place is compared.
  expect((await get('reverse?lat=x&lon=1')).status).toBe(422);
});

it('a route stays on land, and never crosses the sea', async () => {
  const [porto, lisbon, london, lyon] = [
    '-8.6132,41.1409',
    '-9.1366,38.7078',
    '-0.0865,51.5055',
    '4.8357,45.764',
  ];
  const { routes } = await read(`route/v1/driving/${porto};${lisbon}?steps=true&geometries=geojson`);
  // The latitudes differ by 2.4331 degrees, about 270.5 km, so even a straight line is longer than
  // this bound.
  expect(routes[0].distance).toBeGreaterThan(270_000);
  expect(
    routes[0].legs[0].steps.map(({ maneuver }: { maneuver: { type: string } }) => maneuver.type),
  ).toEqual(['depart', 'turn', 'turn', 'arrive']);
  const roundTrip = await read(`route/v1/driving/${porto};${lisbon};${porto}`);
  // Arrays must have the same length to match: exactly two legs, the first as in the single trip,
  // the second again with four steps.
  expect(roundTrip.routes[0]).toMatchObject({ legs: [routes[0].legs[0], { steps: [{}, {}, {}, {}] }] });
  expect(await read(`route/v1/driving/${london};${lyon}`)).toMatchObject({ code: 'NoRoute' });
});
