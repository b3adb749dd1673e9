import { ApiError } from '../http/api-error.ts';
import { isObject } from '../http/api-request.ts';
import type { Crm } from './crm.ts';
import type { RecordTest } from './filter.ts';
import type { StoredRecord } from './record-store.ts';
import type { Scope } from './scope.ts';

interface Place {
  latitude: number;
  longitude: number;
}

/** A circle on the map, from a filter. */
export interface Area {
  radius: number;
  /** The distance of a record from the center, in the unit of the radius; undefined if its position isn't known. */
  distanceTo(record: StoredRecord): number | undefined;
}

const EARTH_RADIUS = { km: 6371, miles: 3959 };

/** Finds the center of an area, by operator. The position of a postal code is that of any record with this code. */
const CENTRES: Record<string, (crm: Crm, values: Record<string, unknown>) => Place | undefined> = {
  $in_radius_from_record(crm, { recordId, recordModule }) {
    const module = String(recordModule ?? 'Accounts');
    const record = crm.records.find(module, recordId);
    return record && findPlaces(crm, module)(record);
  },
  $in_radius_from_coords: (_crm, values) => toPlace(values),
  $in_radius_from_zip: (crm, { zipCode, countries }) => {
    const isThere = ({ parent_type, parent_id, country }: StoredRecord) => {
      const resident = crm.records.find(String(parent_type), parent_id) ?? {};
      const codes = Object.entries(resident).filter(([name]) => name.endsWith('_postalcode'));
      return codes.some(([, code]) => code === zipCode) && (!countries || country === countries);
    };
    const known = [...crm.records.all('Geocode')].find(isThere);
    return known && toPlace(known);
  },
};

/** Reads `{ $in_radius_from_record: { recordId, radius, unitType } }` and similar conditions. */
export function readArea({ crm, module }: Scope, argument: unknown): Area {
  const [[operator, values] = ['', undefined]] = isObject(argument) ? Object.entries(argument) : [];
  const findCentre = Object.hasOwn(CENTRES, operator) ? CENTRES[operator] : undefined;
  if (!findCentre || !isObject(values)) throw new ApiError('invalid_parameter', 'A distance needs a centre');
  const centre = findCentre(crm, values);
  const findPlace = findPlaces(crm, module);
  const earth = values.unitType === 'miles' ? EARTH_RADIUS.miles : EARTH_RADIUS.km;
  return {
    radius: Number(values.radius) || 0,
    distanceTo(record) {
      const place = findPlace(record);
      return centre && place && earth * angleBetween(centre, place);
    },
  };
}

export function compileDistance(scope: Scope, argument: unknown): RecordTest {
  const { radius, distanceTo } = readArea(scope, argument);
  return (record) => (distanceTo(record) ?? Number.POSITIVE_INFINITY) <= radius;
}

/** Returns a function that finds the position of a module's records. Contacts have the position of their account. */
function findPlaces(crm: Crm, module: string): (record: StoredRecord) => Place | undefined {
  const places = placesOf(crm);
  if (module !== 'Contacts') return ({ id }) => places.get(id);
  const link = crm.schema.link(module, 'accounts');
  return (contact) => {
    const [account] = crm.relations.related(contact, link);
    return account && places.get(account.id);
  };
}

/** The positions of records, by id. */
function placesOf(crm: Crm): Map<string, Place> {
  const places = new Map<string, Place>();
  for (const record of crm.records.all('Geocode')) {
    const place = toPlace(record);
    if (place) places.set(String(record.parent_id), place);
  }
  return places;
}

function toPlace(values: Record<string, unknown>): Place | undefined {
  const [latitude, longitude] = [Number(values.latitude), Number(values.longitude)];
  return latitude || longitude ? { latitude, longitude } : undefined;
}

/** The angle between two positions, seen from the center of the earth. */
function angleBetween(a: Place, b: Place): number {
  const [latitude, otherLatitude] = [toRadians(a.latitude), toRadians(b.latitude)];
  const height = Math.sin((otherLatitude - latitude) / 2) ** 2;
  const width = Math.sin(toRadians(b.longitude - a.longitude) / 2) ** 2;
  return 2 * Math.asin(Math.sqrt(height + Math.cos(latitude) * Math.cos(otherLatitude) * width));
}

function toRadians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}
