/*
 * Checks the widths: 3 buttons on 375 pixels get 125 each, while 7 show 5.55 at 68.
 */
import { expect, test } from 'vitest';
import { fitActionButtons } from './fit-action-buttons';

test.each([
  [3, 375, 125],
  [5, 375, 75],
  [7, 375, 68],
  [4, 320, 80],
  [6, 320, 70],
])('fits %i buttons on a card of %i pixels with a width of %i', (count, cardWidth, expected) => {
  expect(fitActionButtons(count, cardWidth)).toBe(expected);
});
