/*
 * Checks the angle and corners of the spinner's visible part at a header height of 75.
 */
import { expect, test } from 'vitest';
import { getSpinnerSector } from './spinner-sector';

// A pull of 40 gives 10 / 45 * 360 = 80 degrees, which passes one corner and ends at 50 - 50 /
// tan(80°), cut to 41.
test.each<[pull: number, angle: number, corners: string]>([
  [0, 0, '54 54, 54 0'],
  [30, 0, '54 54, 54 0'],
  [33, 24, '54 54, 54 0, 27 0'],
  [40, 80, '54 54, 54 0, 0 0, 0 41'],
  [52, 176, '54 54, 54 0, 0 0, 0 100, 46 100'],
  [60, 240, '54 54, 54 0, 0 0, 0 100, 100 100, 100 78'],
  [70, 320, '0 0, 0 100, 100 100, 100 0'],
])('a pull of %s pixels turns the spinner by %s degrees and shows %s', (pull, angle, corners) => {
  const sector = getSpinnerSector(pull, 75);
  expect([sector.angle, sector.points.map((point) => point.join(' ')).join(', ')]).toEqual([angle, corners]);
});
