import { expect, it } from 'vitest';
import { getUrlFromNavScheme, toDestination, toPlace } from './map-address';

it.each([
  [{ city: 'Porto', country: 'Portugal' }, 'Porto,Portugal'],
  [{ street: '5 Long Rd', state: '', postalcode: '4000', city: 'Porto' }, '5 Long Rd,Porto,4000'],
  [{ country: 'Moldova, Republic of' }, 'Republic of Moldova'],
  [{ country: 'Congo , Democratic Republic of the' }, 'Democratic Republic of the Congo'],
  [{ country: 'Bonaire, Saba' }, 'Bonaire Saba'],
  [{ country: 'Isle of' }, 'Isle of'],
])('the search term for the address %o is %s', (address, text) => {
  expect(toDestination(address)).toBe(text);
});

it.each<[latitude: unknown, longitude: unknown, place?: string]>([
  [0, 0, '0,0'],
  [-90, '180.000', '-90,180'],
  ['+45.25', -8.5, '45.25,-8.5'],
  [90.5, 0],
  [0, 180.1],
  ['4x5', 0],
  [undefined, 3],
])('latitude %s and longitude %s are a valid place: %s', (latitude, longitude, place) => {
  expect(toPlace({ latitude, longitude } as Parameters<typeof toPlace>[0])).toBe(place);
});

const web = { name: 'Web', scheme: 'http://', host: 'maps.example' };

it.each([
  [undefined, '12 Main St #4,Boston', false, 'http://maps.example/maps?q=12%20Main%20St%20%234,Boston'],
  ['1,2', '3,4', true, 'http://maps.example/?saddr=1,2&daddr=3,4'],
  [undefined, 'R&D + Co?', true, 'http://maps.example/?saddr=Current%20Location&daddr=R%26D%20%2B%20Co%3F'],
])('from %s to %s, directions %s: %s', (from, to, showDirections, url) => {
  expect(getUrlFromNavScheme(from, to, web, showDirections)).toBe(url);
});
