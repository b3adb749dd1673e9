/*
 * Checks the split between shown and hidden actions for places 72 pixels wide.
 */
import { expect, it } from 'vitest';
import { fitActions } from './fit-actions';

// 400 pixels give five places; with eight actions, "More" takes one, leaving four shown.
it.each([
  [400, 5, { shown: 5, hidden: 0 }],
  [400, 8, { shown: 4, hidden: 4 }],
  [400, 2, { shown: 2, hidden: 0 }],
  [60, 2, { shown: 0, hidden: 0 }],
])('fits the actions of an item: %i pixels, %i actions', (itemWidth, count, expected) => {
  const actions = Array.from({ length: count }, (_, index) => ({ name: String(index) }));
  const { shown, hidden } = fitActions(actions, { itemWidth, actionWidth: 72 });
  expect({ shown: shown.length, hidden: hidden.length }).toEqual(expected);
});
