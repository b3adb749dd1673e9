import { createRequire } from 'node:module';
import { feature } from 'topojson-client';
import type { GeometryCollection, Topology } from 'topojson-specification';

/** Longitude and latitude, in this order. */
export type Position = [longitude: number, latitude: number];
export type Ring = Position[];

interface Shape {
  /** The outer ring, followed by its holes. */
  rings: Ring[];
  west: number;
  east: number;
  south: number;
  north: number;
}

/** A full turn around the earth, in degrees. */
const TURN = 360;

let shapes: Shape[] | undefined;

/** The outlines of all countries. They are loaded when a map is first requested. */
export function readCountries(): Shape[] {
  shapes ??= loadShapes();
  return shapes;
}

function loadShapes(): Shape[] {
  const atlas: Topology<{ countries: GeometryCollection }> = createRequire(import.meta.url)(
    'world-atlas/countries-50m.json',
  );
  return feature(atlas, atlas.objects.countries).features.flatMap(({ geometry }) => {
    if (geometry.type === 'Polygon') return describeShapes(geometry.coordinates.map(toRing));
    if (geometry.type !== 'MultiPolygon') return [];
    return geometry.coordinates.flatMap((polygon) => describeShapes(polygon.map(toRing)));
  });
}

/** Land that crosses the date line is at both ends of the map. */
function describeShapes(rings: Ring[]): Shape[] {
  const shape = describeShape(rings);
  const shift = shape.east > 180 ? -TURN : shape.west < -180 ? TURN : 0;
  const move = (ring: Ring) => ring.map(([x, y]): Position => [x + shift, y]);
  return shift ? [shape, describeShape(rings.map(move))] : [shape];
}

/**
 * Longitudes jump at the date line. Removes the jump, so that a coast continues across it. Only the coast around the
 * pole stays as it is.
 */
function toRing(positions: number[][]): Ring {
  const ring = positions.map(([longitude = 0, latitude = 0]): Position => [longitude, latitude]);
  let turns = 0;
  const coast = ring.map(([x, y], index): Position => {
    const step = x - (ring[index - 1]?.[0] ?? x);
    if (Math.abs(step) > TURN / 2) turns -= Math.sign(step);
    return [x + turns * TURN, y];
  });
  return turns ? ring : coast;
}

function describeShape(rings: Ring[]): Shape {
  const outline = rings[0] ?? [];
  const [longitudes, latitudes] = [outline.map(([x]) => x), outline.map(([, y]) => y)];
  return {
    rings,
    west: Math.min(...longitudes),
    east: Math.max(...longitudes),
    south: Math.min(...latitudes),
    north: Math.max(...latitudes),
  };
}

export function isLand([longitude, latitude]: Position): boolean {
  return readCountries().some(
    ({ rings, west, east, south, north }) =>
      longitude >= west &&
      longitude <= east &&
      latitude >= south &&
      latitude <= north &&
      // Inside the outline, but not in a lake.
      rings.filter((ring) => isInside(ring, longitude, latitude)).length === 1,
  );
}

/** Counts how often a line from the point to the east crosses the ring. */
function isInside(ring: Ring, longitude: number, latitude: number): boolean {
  let isOdd = false;
  for (const [index, [x, y]] of ring.entries()) {
    const [previousX, previousY] = ring.at(index - 1) ?? [x, y];
    const isCrossed = y > latitude !== previousY > latitude;
    if (isCrossed && longitude < ((previousX - x) * (latitude - y)) / (previousY - y) + x) isOdd = !isOdd;
  }
  return isOdd;
}
