/*
 * Checks how the scales of a point chart get their domains and ranges, using small numbers that
 * can be worked out by hand.
 */
import { expect, it } from 'vitest';
import { findDomain, getRanges, padSinglePoints, widenDomain } from './point-scales';

it.each([
  ['missing', [null, undefined, '', Number.NaN, 'x', Infinity], [0, 0]],
  ['other', [3, '4.5', null, -1], [-1, 4.5]],
])('leaves %s values out of a scale', (_name, values, expected) => {
  expect(findDomain(values)).toEqual(expected);
});

it.each([
  [
    [-10, -10],
    [-11, -9],
  ],
  [
    [0, 0],
    [-1, 1],
  ],
  [
    [2, 5],
    [2, 5],
  ],
] as const)('gives the single value of %j some room', ([least, most], expected) => {
  expect(widenDomain([least, most])).toEqual(expected);
});

// The first row would add 20 / 2 = 10 on both sides, and the last one adds 1000 / 50 = 20.
it.each([
  [[10, 30], 2, [0, 40]],
  [[-30, -10], 2, [-40, 0]],
  [[5, 5], 1, [3, 7]],
  [[0, 90], 3, [-30, 120]],
  [[-1000, -1000], 2, [-1020, -980]],
] as const)('keeps single points of %j inside the plot', ([least, most], series, expected) => {
  expect(padSinglePoints([least, most], series)).toEqual(expected);
});

// A fraction shares the width among four points: 100 * 1.2 / 8 leaves 15 on either side and the
// height unpadded.
it.each([
  ['nothing', false, 0.1, [0, 100], [50, 0]],
  ['the largest point', true, -1, [18, 82], [32, 18]],
  ['a part of the width', true, 0.2, [15, 85], [50, 0]],
  ['some pixels', true, 5, [5, 95], [45, 5]],
])('leaves %s free beside the points', (_name, isPadded, outer, x, y) => {
  const inset = { isPadded, outer, largestRadius: 18, count: 4 };
  expect(getRanges({ width: 100, height: 50 }, inset)).toEqual({ x, y });
});
