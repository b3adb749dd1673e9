/*
 * Checks `moveBehind` on "abcd" with moves in both directions and targets that change nothing.
 */
import { expect, test } from 'vitest';
import { moveBehind } from './drag-and-drop-reorder';

// For [0, 2], "bcd" remains without "a", which then goes in at place 2, behind "c".
test.each<[index: number, target: number, expected: string]>([
  [2, 0, 'acbd'],
  [2, -1, 'cabd'],
  [0, 2, 'bcad'],
  [0, 3, 'bcda'],
  // Its current position, and positions that don't exist
  [2, 2, 'abcd'],
  [2, 1, 'abcd'],
  [0, -1, 'abcd'],
  [0, -2, 'abcd'],
  [3, 4, 'abcd'],
])('moves entry %i behind entry %i', (index, target, expected) => {
  expect(moveBehind([...'abcd'], index, target).join('')).toBe(expected);
});
