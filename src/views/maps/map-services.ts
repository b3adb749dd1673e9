import { compact } from 'lodash-es';
import { listOf, membersOf } from '../../framework/utils/members';
import type { Coordinates } from '../../plugins/address-request';
import type { Place, Route, RouteStep } from './map-provider';

/** GeoJSON lists the longitude first. */
function toCoordinates(value: unknown): Coordinates | undefined {
  const [longitude, latitude] = Array.isArray(value) ? value.map(Number) : [];
  const isPosition = Number.isFinite(latitude) && Number.isFinite(longitude);
  return isPosition ? { latitude: Number(latitude), longitude: Number(longitude) } : undefined;
}

/** Reads the results of a geocoder: GeoJSON with the properties that Photon uses. */
export function readPlaces({ features }: Record<string, unknown>): Place[] {
  return listOf(features).flatMap(({ geometry, properties }) => {
    const position = toCoordinates(membersOf(geometry).coordinates);
    const { name, street, housenumber, postcode, city, state, country } = membersOf(properties);
    const line = compact([street, housenumber]).join(' ');
    const town = compact([postcode, city]).join(' ');
    const parts = new Set(compact([name, line, town === name ? '' : town, state, country]).map(String));
    const place = { address: [...parts].join(', '), country: toText(country), postalcode: toText(postcode) };
    return position ? { ...position, ...place } : [];
  });
}

const toText = (value: unknown) => (value ? String(value) : undefined);

/** Label keys of the turns, by the router's names. */
const TURNS: [pattern: RegExp, label: string][] = [
  [/^depart/, 'LBL_ROUTE_DEPART'],
  [/^arrive/, 'LBL_ROUTE_ARRIVE'],
  [/^(roundabout|rotary)/, 'LBL_ROUTE_ROUNDABOUT'],
  [/uturn$/, 'LBL_ROUTE_BACK'],
  [/left$/, 'LBL_ROUTE_LEFT'],
  [/right$/, 'LBL_ROUTE_RIGHT'],
];

function readStep({ name, distance, maneuver }: Record<string, unknown>): RouteStep {
  const { type, modifier } = membersOf(maneuver);
  const turn = `${type} ${modifier ?? ''}`;
  const [, label = 'LBL_ROUTE_STRAIGHT'] = TURNS.find(([pattern]) => pattern.test(turn)) ?? [];
  return { label, street: String(name ?? ''), distance: Number(distance) };
}

/** Reads the first route from a router's response in OSRM format. */
export function readRoute({ routes }: Record<string, unknown>): Route | undefined {
  const [route] = listOf(routes);
  if (!route) return undefined;
  const { coordinates } = membersOf(route.geometry);
  return {
    line: Array.isArray(coordinates) ? compact(coordinates.map(toCoordinates)) : [],
    steps: listOf(route.legs).flatMap(({ steps }) => listOf(steps).map(readStep)),
    distance: Number(route.distance),
    duration: Number(route.duration),
  };
}
