/*
 * Answers map requests by trying the path against one pattern after another: tile, text search,
 * nearest place, route. Tiles are wrapped in a `ContentAnswer` with their own headers, the others
 * are plain objects. A path that fits no pattern ends in a `not_found` error.
 */
import type { Crm } from '../crm/crm.ts';
import { ContentAnswer } from '../http/answer.ts';
import { ApiError } from '../http/api-error.ts';
import { parseQuery } from '../http/query-string.ts';
import { findNearest, searchPlaces } from './places.ts';
import { findRoute } from './routes.ts';
import { drawTile } from './tiles.ts';
import type { Position } from './world-map.ts';

/**
 * Stands in for the services for map tiles, address search and routes. They aren't part of a CRM server, and need no
 * sign-in.
 */
export function answerMaps(crm: Crm, url: string): unknown {
  const [path = '', search = ''] = url.split('?');
  const query = parseQuery(search);
  // Without a match all three are undefined and the next checks run. Zoom `0` still counts,
  // because the text "0" is truthy.
  const [, zoom, column, row] = /^\/_maps\/tiles\/(\d{1,2})\/(\d+)\/(\d+)\.svg$/.exec(path) ?? [];
  if (zoom) {
    const tile = drawTile(Number(zoom), Number(column), Number(row));
    return new ContentAnswer(tile, { 'content-type': 'image/svg+xml', 'cache-control': 'max-age=3600' });
  }
  // A missing `limit` becomes NaN here, which `searchPlaces` replaces with its default.
  if (path === '/_maps/api') return searchPlaces(crm, String(query.q ?? ''), Number(query.limit));
  if (path === '/_maps/reverse') return findNearest(crm, readPosition([query.lon, query.lat]));
  // Needs text on both sides of a semicolon, so there are at least two stops. Decoding first also
  // accepts `%3B` as the separator.
  const [, places] = /^\/_maps\/route\/v1\/driving\/([^;]+;.+)$/.exec(decodeURIComponent(path)) ?? [];
  if (!places) throw new ApiError('not_found', 'There is no such map service');
  const stops = places.split(';').map((text) => readPosition(text.split(',')));
  const route = findRoute(stops);
  if (!route) throw new ApiError('invalid_request', 'No way leads there', { code: 'NoRoute' });
  return { code: 'Ok', routes: [route], waypoints: stops.map((location) => ({ name: '', location })) };
}

function readPosition([longitude, latitude]: unknown[]): Position {
  const position: Position = [Number(longitude), Number(latitude)];
  if (position.every(Number.isFinite)) return position;
  throw new ApiError('invalid_parameter', 'This is no position');
}
