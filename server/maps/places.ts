/*
 * Looks up places in a list that is put together anew for each call, from the towns and the
 * billing addresses of records with a position. Both lookups narrow this list down and pass the
 * rest to `toGeoJson`, so their answers have the same form, and changed records count at once.
 */
import type { Crm } from '../crm/crm.ts';
import { fold } from '../crm/fold.ts';
import { allTowns } from '../data/words/towns.ts';
import type { Position } from './world-map.ts';

interface Place {
  at: Position;
  properties: {
    name: string;
    street?: string;
    postcode?: string;
    city: string;
    state: string;
    country: string;
  };
}

const MOST_RESULTS = 15;

/** Finds towns and addresses that contain every word, as GeoJSON. */
export function searchPlaces(crm: Crm, text: string, limit: number) {
  // The query and the places go through the same `fold`, so that they are comparable. A comma at
  // the end leaves an empty piece, which the filter drops.
  const words = fold(text)
    .split(/[\s,]+/)
    .filter(Boolean);
  const found = listPlaces(crm).filter(({ properties }) => {
    const all = fold(Object.values(properties).join(' '));
    // `every` is true for an empty list, so without the check of the length a blank query would
    // find all places. Parts of words match too.
    return words.length > 0 && words.every((word) => all.includes(word));
  });
  // Towns come first in the list, so they are kept before addresses when the limit cuts it. A
  // limit of 0 or NaN means 15.
  return toGeoJson(found.slice(0, limit || MOST_RESULTS));
}

/** The place nearest to a position. */
export function findNearest(crm: Crm, [longitude, latitude]: Position) {
  // Squared degrees, not meters: enough to compare places, and no root is needed. In a tie the
  // earlier place stays, so a town wins over an address at the same point.
  const distanceTo = ({ at: [x, y] }: Place) => (x - longitude) ** 2 + (y - latitude) ** 2;
  const [first, ...others] = listPlaces(crm);
  const nearest = others.reduce(
    (best, place) => (best && distanceTo(best) <= distanceTo(place) ? best : place),
    first,
  );
  return toGeoJson(nearest ? [nearest] : []);
}

/** The towns, and the addresses of all customers that have a position. */
function listPlaces(crm: Crm): Place[] {
  const towns = allTowns.map(
    ({ name, region, country, longitude, latitude }): Place => ({
      at: [longitude, latitude],
      properties: { name, city: name, state: region, country: country.name },
    }),
  );
  const addresses = [...crm.records.all('Geocode')].flatMap((position): Place[] => {
    // A position names its owner by type and ID. It is left out if the owner isn't found or has no
    // street.
    const owner = crm.records.find(String(position.parent_type), position.parent_id);
    if (!owner?.billing_address_street) return [];
    const read = (name: string) => String(owner[`billing_address_${name}`] ?? '');
    const properties = {
      name: read('street'),
      street: read('street'),
      postcode: read('postalcode'),
      city: read('city'),
      state: read('state'),
      country: read('country'),
    };
    return [{ at: [Number(position.longitude), Number(position.latitude)], properties }];
  });
  return [...towns, ...addresses];
}

function toGeoJson(places: Place[]) {
  return {
    type: 'FeatureCollection',
    features: places.map(({ at, properties }) => ({
      type: 'Feature',
      geometry: { type: 'Point', coordinates: at },
      properties,
    })),
  };
}
