/*
 * Checks which fields a rule shows, and in which order, for combinations of its type, selector and
 * end.
 */
import { expect, test } from 'vitest';
import { getVisibleRepeatFields } from './visible-repeat-fields';

// A yearly rule with "Each" shows the selector but no fields for days, because its type doesn't
// offer that selector. A daily or weekly rule ignores the selector.
test.each([
  ['', undefined, 'Until', 'type'],
  ['Daily', undefined, 'Until', 'type interval end_type until'],
  ['Weekly', 'On', 'Occurrences', 'type interval dow end_type count'],
  ['Monthly', 'None', 'Until', 'type interval selector end_type until'],
  ['Monthly', 'Each', 'Until', 'type interval selector days end_type until'],
  ['Monthly', 'On', 'Until', 'type interval selector ordinal unit end_type until'],
  ['Yearly', 'Each', 'Until', 'type interval selector end_type until'],
  ['Yearly', 'On', 'Until', 'type interval selector ordinal unit end_type until'],
])('shows the fields for "%s" with days "%s" and end "%s"', (type, selector, end, expected) => {
  const rule = { repeat_type: type, repeat_selector: selector, repeat_end_type: end };
  expect(getVisibleRepeatFields(rule)).toEqual(expected.split(' ').map((name) => `repeat_${name}`));
});
