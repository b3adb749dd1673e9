import { compact } from 'lodash-es';
import type { AddressParts } from '../../framework/records/record-addresses';
import type { Coordinates } from '../../plugins/address-request';

/** An external app that shows places and routes. */
export interface NavigationApp {
  name: string;
  /** The URL scheme of the app. */
  scheme: string;
  /** The host of a map on the web. */
  host?: string;
  getUrl?(destination: string, showDirections: boolean): string;
}

const PARTS = ['street', 'city', 'state', 'postalcode'];
const LATITUDE = /^[+-]?([1-8]?\d(\.\d+)?|90(\.0+)?)$/;
const LONGITUDE = /^[+-]?((1[0-7]\d|[1-9]?\d)(\.\d+)?|180(\.0+)?)$/;

export function toDestination(address: AddressParts): string {
  return compact([...PARTS.map((part) => address[part]), toCountry(address.country)]).join(',');
}

/** Maps find "Republic of Moldova", but not "Moldova, Republic of". */
function toCountry(country: unknown): unknown {
  if (typeof country !== 'string') return country;
  const pieces = country.split(/\s?,\s?/);
  const isTurned = pieces.length > 1 && / of( the)?$/.test(country);
  return isTurned ? [pieces.at(-1), ...pieces.slice(0, -1)].join(' ') : country.replaceAll(',', '');
}

/** Returns nothing when the coordinates are invalid. */
export function toPlace({ latitude, longitude }: Partial<Coordinates> = {}): string | undefined {
  const isValid = LATITUDE.test(String(latitude)) && LONGITUDE.test(String(longitude));
  return isValid ? `${Number(latitude)},${Number(longitude)}` : undefined;
}

/** The URL that opens an app with a place or a route. */
export function getUrlFromNavScheme(
  from: string | undefined,
  to: string,
  { scheme, host, getUrl }: NavigationApp,
  showDirections = false,
): string {
  if (getUrl) return getUrl(to, showDirections);
  const base = scheme + (host ? `${host}/` : '');
  if (!showDirections) return `${base}maps?q=${encode(to)}`;
  return `${base}?saddr=${encode(from ?? 'Current Location')}&daddr=${encode(to)}`;
}

/** Keeps commas readable, but encodes characters that would end the value: "12 Main St #4, Boston". */
export function encode(text: string): string {
  return encodeURI(text).replace(/[#&+?]/g, encodeURIComponent);
}
