/*
 * Draws one square tile of a map as SVG text. `drawTile` converts positions to pixels, counted
 * from the upper left corner of the tile, and the other functions work with these pixels. The
 * clipped outlines are joined into one path, which is both the visible land and the mask for the
 * streets. Later elements cover earlier ones, so the order is water, land, streets, towns.
 */
import { escape as escapeMarkup } from 'lodash-es';
import { allTowns } from '../data/words/towns.ts';
import { type Position, type Ring, readCountries } from './world-map.ts';

const SIZE = 256;
/** Clipped outlines continue a little beyond the edge of the tile, so that the cut isn't visible. */
const EDGE = 8;

/** The zoom levels at which the names of towns, and streets, appear. */
const TOWNS_FROM = 5;
const STREETS_FROM = 12;

type Point = [x: number, y: number];

/** Draws a tile of the world map in the Mercator projection. */
export function drawTile(zoom: number, column: number, row: number): string {
  // The width of the whole world in pixels: 256 at zoom 0, and 4096 at zoom 4, which makes 16
  // columns.
  const scale = SIZE * 2 ** zoom;
  const toPoint = ([longitude, latitude]: Position): Point => {
    // The projection moves the poles to infinity, so latitudes stop at 85 degrees.
    const angle = (Math.max(-85, Math.min(85, latitude)) * Math.PI) / 180;
    return [
      ((longitude + 180) / 360) * scale - column * SIZE,
      ((1 - Math.asinh(Math.tan(angle)) / Math.PI) / 2) * scale - row * SIZE,
    ];
  };
  const land = readCountries().flatMap(({ rings, west, east, south, north }) => {
    const [[left, top], [right, bottom]] = [toPoint([west, north]), toPoint([east, south])];
    // Comparing the bounding box first saves converting and clipping all points of countries that
    // are elsewhere.
    const isSeen = right > 0 && left < SIZE && bottom > 0 && top < SIZE;
    return isSeen ? rings.map((ring) => drawRing(ring, toPoint)) : [];
  });
  const towns = allTowns.flatMap(({ name, longitude, latitude }) => {
    const [x, y] = toPoint([longitude, latitude]);
    // A name is centered on its town and can reach into the next tile. Towns up to half a tile
    // outside are therefore drawn too, so that each tile shows its part of the name.
    const isNear = x > -SIZE / 2 && x < SIZE * 1.5 && y > -20 && y < SIZE + 20;
    return zoom >= TOWNS_FROM && isNear ? [drawTown(name, x, y)] : [];
  });
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${SIZE} ${SIZE}" width="${SIZE}" height="${SIZE}" font-family="sans-serif" font-size="13">
<rect width="${SIZE}" height="${SIZE}" fill="#cfe3ee"/>
<path d="${land.join('')}" fill="#f5f2ea" stroke="#b7ae9d" fill-rule="evenodd"/>
${zoom >= STREETS_FROM ? drawStreets(zoom, column, row, land.join('')) : ''}${towns.join('')}</svg>`;
}

function drawRing(ring: Ring, toPoint: (position: Position) => Point): string {
  const points = cutToTile(ring.map(toPoint));
  // Nothing is left of a ring outside the tile, and a path of just `MZ` would be invalid.
  if (points.length === 0) return '';
  return `M${points.map((point) => point.map((value) => value.toFixed(1)).join(' ')).join('L')}Z`;
}

/** Clips a ring at the four sides of the tile, one after the other. */
function cutToTile(ring: Point[]): Point[] {
  let points = ring;
  for (const axis of [0, 1] as const) {
    for (const [limit, sign] of [
      [-EDGE, 1],
      [SIZE + EDGE, -1],
    ] as const) {
      // The sign lets one comparison serve opposite sides. At the right edge, x = 270 gives (270 -
      // 264) * -1 = -6, which is outside.
      const isIn = (point: Point) => (point[axis] - limit) * sign >= 0;
      points = points.flatMap((point, index): Point[] => {
        // For the first point this is the last one, which closes the ring.
        const previous = points.at(index - 1) ?? point;
        if (isIn(point) === isIn(previous)) return isIn(point) ? [point] : [];
        // The two points are on different sides of the limit, so the divisor isn't zero. From x =
        // 250 to 278 with the limit 264, the part is 14 / 28 = 0.5.
        const part = (limit - previous[axis]) / (point[axis] - previous[axis]);
        const meeting: Point = [
          previous[0] + (point[0] - previous[0]) * part,
          previous[1] + (point[1] - previous[1]) * part,
        ];
        // On the way in, the crossing comes before the point; on the way out, only the crossing
        // remains.
        return isIn(point) ? [meeting, point] : [meeting];
      });
    }
  }
  return points;
}

function drawTown(name: string, x: number, y: number): string {
  const [left, top] = [x.toFixed(0), y.toFixed(0)];
  return `<circle cx="${left}" cy="${top}" r="3" fill="#5b5346"/><text x="${left}" y="${Number(top) - 7}" text-anchor="middle" fill="#3b352b" stroke="#fff" stroke-width="3" paint-order="stroke">${escapeMarkup(name)}</text>`;
}

/** A plain grid on the land, so that users can see how far they have moved the map. */
function drawStreets(zoom: number, column: number, row: number, land: string): string {
  // The gap doubles with each zoom level, like the map itself: 16 pixels at zoom 12, 64 at zoom
  // 14.
  const gap = 64 * 2 ** (zoom - 14);
  const lines = (offset: number) => {
    // Lines are counted from the edge of the world, so that they continue across tiles. At zoom 17
    // the gap is 512: column 3 starts at 768, which is 256 past a line, so the next one is at 256.
    const first = gap - ((((offset * SIZE) % gap) + gap) % gap);
    // Starts one gap earlier, to include a line exactly on the left or upper edge.
    return Array.from({ length: Math.ceil(SIZE / gap) + 1 }, (_, index) => first + (index - 1) * gap);
  };
  const path = [
    ...lines(column).map((x) => `M${x} 0V${SIZE}`),
    ...lines(row).map((y) => `M0 ${y}H${SIZE}`),
  ].join('');
  return `<clipPath id="land"><path d="${land}" clip-rule="evenodd"/></clipPath>
<path d="${path}" stroke="#fff" stroke-width="${Math.min(gap / 8, 14)}" clip-path="url(#land)"/>`;
}
