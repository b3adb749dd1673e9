/*
 * Checks `placeTooltip` with enough space, with too little space on the preferred side, and near
 * the edges of the view.
 */
import { expect, it } from 'vitest';
import { type Gravity, placeTooltip } from './tooltip-place';

// A tooltip of 100 × 40 in a chart of 300 × 200, 5 pixels from the pointer.
it.each<[gravity: Gravity, x: number, y: number, side: string, left: number, top: number, arrow: number]>([
  ['s', 150, 100, 'top', 100, 55, 0],
  ['s', 150, 3, 'bottom', 100, 8, 0],
  ['s', 10, 100, 'top', 0, 55, -40],
  ['s', 295, 100, 'top', 200, 55, 45],
  ['n', 150, 100, 'bottom', 100, 105, 0],
  ['n', 150, 190, 'top', 100, 145, 0],
  ['e', 150, 100, 'left', 45, 80, 0],
  ['e', 50, 195, 'right', 55, 160, 15],
  ['w', 150, 100, 'right', 155, 80, 0],
  ['w', 280, 100, 'left', 175, 80, 0],
])('puts a tooltip with the pointer on its side %s (%d, %d) to the %s', (...row) => {
  // In the third row the left edge would be 10 - 50 = -40. It is kept at 0, and the arrow moves by
  // -40 instead.
  const [gravity, x, y, side, left, top, arrowShift] = row;
  const place = placeTooltip(
    {
      pointer: { x, y },
      size: { width: 100, height: 40 },
      view: { left: 0, top: 0, width: 300, height: 200 },
    },
    gravity,
    5,
  );
  expect(place).toEqual({ side, left, top, arrowShift });
});
