/*
 * Checks how both menu layouts place the same three cells as the available width shrinks.
 */
import { expect, it } from 'vitest';
import { layOutColumns, layOutLines } from './menu-layout';

const CELLS = [67, 87, 77];

// In 200 pixels, two columns of 77 and 87 minus the gutter of 10 make 154.
it.each([
  ['columns', layOutColumns, 400, 1, 221, [0, 67, 154]],
  ['columns', layOutColumns, 200, 2, 154, [0, 77, 0]],
  ['columns', layOutColumns, 50, 3, 77, [0, 0, 0]],
  ['lines', layOutLines, 200, 2, 144, [0, 67, 0]],
])('lays entries out in %s', (_name, layOut, available, rows, width, starts) => {
  const layout = layOut(CELLS, 10, available);
  expect([layout.rows, layout.width]).toEqual([rows, width]);
  expect(layout.places.map(({ start }) => start)).toEqual(starts);
});
