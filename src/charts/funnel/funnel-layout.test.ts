/*
 * Checks the heights that slices get from their amounts, and the way labels move beside the funnel
 * when their slices are too thin.
 */
import { expect, it } from 'vitest';
import { getShape, layOutFunnel, stackSlices } from './funnel-layout';

/**
 * This gives a base of 400 and a length of 440, as 440 / 1.1 is 400.
 */
const ROOM = { width: 400, height: 440, leastLabel: 75 };

it.each([
  ['one slice', [5], [440]],
  ['two equal ones', [5, 5], [271.2, 168.8]],
  ['a tiny one below a large one', [1, 999], [4, 433.9]],
])('gives %s areas in proportion to their shares', (_name, amounts, heights) => {
  // In the last case, the tiny slice is raised from about 0.9 to 4, and the large one gives up the
  // difference.
  const total = amounts.reduce((sum, amount) => sum + amount);
  const slices = stackSlices(amounts, total, getShape(ROOM, 0));
  expect(slices.map(({ top, bottom }) => Math.round(10 * (bottom - top)) / 10)).toEqual(heights);
});

it('moves long labels to the side of the funnel, without overlaps, and makes room for them', () => {
  const write = () => ({ lines: ['Long'], width: 150, height: 60 });
  const { labels, shape } = layOutFunnel([5, 5, 5, 485], 500, ROOM, write);
  expect(labels.map(({ isSide }) => isSide)).toEqual([true, true, true, false]);
  const tops = labels.slice(0, 3).map(({ top }) => top);
  expect(tops).toEqual([...tops].sort((a, b) => b - a));
  for (const [index, top] of tops.slice(1).entries())
    expect((tops[index] ?? 0) - top).toBeGreaterThanOrEqual(60);
  expect(shape.left).toBeGreaterThan(0);
  // The base is rounded to a whole number, so the right edge can pass the room by up to half a
  // pixel.
  expect(shape.left + shape.base).toBeLessThanOrEqual(400.5);
});
