/*
 * Checks the arithmetic for bar labels and group padding with plain numbers, so nothing has to be
 * drawn.
 */
import { expect, it } from 'vitest';
import { getOuterPadding, type LabelPosition, placeBarLabel } from './bar-layout';

// A label of 30 × 10 on a bar with a length of 100 and a thickness of 40.
it.each<[LabelPosition, 'vertical' | 'horizontal', 'positive' | 'negative', x: number, y: number]>([
  ['start', 'vertical', 'positive', 5, 86],
  ['middle', 'vertical', 'positive', 5, 45],
  ['end', 'vertical', 'positive', 5, 4],
  ['top', 'vertical', 'positive', 5, -10],
  ['end', 'vertical', 'negative', 5, 86],
  ['total', 'vertical', 'negative', 5, 100],
  ['start', 'horizontal', 'positive', 4, 15],
  ['end', 'horizontal', 'positive', 66, 15],
  ['top', 'horizontal', 'positive', 100, 15],
  ['end', 'horizontal', 'negative', 4, 15],
  ['top', 'horizontal', 'negative', -30, 15],
])('puts a label at the %s of a %s bar with a %s value', (position, way, sign, x, y) => {
  const isVertical = way === 'vertical';
  // The text is level, so it runs along a lying bar and across an upright one. For the first row,
  // y is 100 - 4 - 10 = 86 and x is (40 - 30) / 2 = 5.
  const bar = { position, isVertical, isNegative: sign === 'negative', isAlong: !isVertical };
  const size = { length: 100, thickness: 40, width: 30, height: 10 };
  expect(placeBarLabel({ ...bar, ...size })).toEqual({ x, y, width: 30, height: 10, fits: true });
});

it.each([
  ['too short', 37, 40],
  ['too thin', 100, 13],
])('finds no room for a label on a bar that is %s', (_name, length, thickness) => {
  // Both cases miss the limit by one: a length of 30 + 8 = 38 and a thickness of 10 + 4 = 14 would
  // be enough.
  const bar = {
    isVertical: true,
    isNegative: false,
    isAlong: true,
    length,
    thickness,
    width: 30,
    height: 10,
  };
  expect(placeBarLabel({ ...bar, position: 'end' }).fits).toBe(false);
  expect(placeBarLabel({ ...bar, position: 'top' }).fits).toBe(true);
});

it('keeps a few groups together in the middle of a long axis', () => {
  const room = { groups: 2, barsBeside: 1, baseDimension: 60, isStacked: true };
  // The groups need 2 × 60 + 15 = 135, so (1000 - 135) / 120 gives 7.21. With a length of 100 the
  // result would be negative, so the minimum applies.
  expect(getOuterPadding({ ...room, length: 1000 })).toBeCloseTo(7.21, 2);
  expect(getOuterPadding({ ...room, length: 100 })).toBe(0.25);
});
