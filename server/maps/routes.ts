import { sumBy } from 'lodash-es';
import { isLand, type Position } from './world-map.ts';

const EARTH_RADIUS = 6_371_000;
/** Meters per second, for the whole route. */
const SPEED = 20;
/** The number of points to check on a route. More than `WIDEST_RIVER` points in a row on water count as a sea. */
const SAMPLES = 60;
const WIDEST_RIVER = 3;

/** A route through all stops; undefined if there is a sea between two of them. */
export function findRoute(stops: Position[]) {
  const legs = stops.slice(1).map((stop, index) => findLeg(stops[index] ?? stop, stop));
  const found = legs.filter((leg) => leg !== undefined);
  if (found.length < legs.length) return undefined;
  return {
    distance: sumBy(found, 'distance'),
    duration: sumBy(found, 'duration'),
    geometry: { type: 'LineString', coordinates: found.flatMap(({ line }) => line) },
    legs: found.map(({ line, ...leg }) => leg),
  };
}

/** The route between two positions, along two roads. */
function findLeg(from: Position, to: Position) {
  const turn: Position = [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2];
  if (isAcrossSea(from, to)) return undefined;
  const east = to[0] >= from[0];
  const north = to[1] >= from[1];
  const middle: Position = [turn[0], from[1]];
  const steps = [
    describeStep('Main road', [from, middle], { type: 'depart', modifier: 'straight' }),
    describeStep('Long street', [middle, turn], {
      type: 'turn',
      modifier: east === north ? 'left' : 'right',
    }),
    describeStep('Short street', [turn, to], { type: 'turn', modifier: east === north ? 'right' : 'left' }),
    describeStep('', [to, to], { type: 'arrive', modifier: 'straight' }),
  ];
  const distance = sumBy(steps, 'distance');
  const summary = 'Main road, Long street';
  return { distance, duration: distance / SPEED, summary, steps, line: [from, middle, turn, to] };
}

function describeStep(
  name: string,
  coordinates: [Position, Position],
  maneuver: { type: string; modifier: string },
) {
  const distance = Math.round(measure(...coordinates));
  const geometry = { type: 'LineString', coordinates };
  return {
    name,
    distance,
    duration: distance / SPEED,
    geometry,
    maneuver: { ...maneuver, location: coordinates[0] },
  };
}

function isAcrossSea(from: Position, to: Position): boolean {
  let inWater = 0;
  for (let index = 1; index < SAMPLES; index++) {
    const part = index / SAMPLES;
    const point: Position = [from[0] + (to[0] - from[0]) * part, from[1] + (to[1] - from[1]) * part];
    inWater = isLand(point) ? 0 : inWater + 1;
    if (inWater > WIDEST_RIVER && measure(from, to) > 20_000) return true;
  }
  return false;
}

/** The distance in meters as the crow flies. */
function measure([x1, y1]: Position, [x2, y2]: Position): number {
  const toAngle = (degrees: number) => (degrees * Math.PI) / 180;
  const width = toAngle(x2 - x1) * Math.cos(toAngle((y1 + y2) / 2));
  return Math.hypot(width, toAngle(y2 - y1)) * EARTH_RADIUS;
}
