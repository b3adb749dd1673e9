/*
 * Checks the pure rules for which options a dropdown offers, in which order, and which key a new
 * record starts with. One small list and one role filter serve nearly all cases.
 */
import { expect, it } from 'vitest';
import { arrangeChoices, type Choice, type ChoiceRules, getDefaultKey, type RoleFilter } from './choices';

const CHOICES: Choice[] = [
  ['food', 'Food'],
  ['art', 'Art'],
  ['car', 'Cars'],
];
/**
 * The order differs from the list on purpose, and 'gone' isn't in the list at all, so the cases
 * also show that a role can't add an option.
 */
const ROLE: RoleFilter = [
  ['car', true],
  ['food', false],
  ['art', true],
  ['gone', true],
];

it.each<[string, Partial<ChoiceRules>, string[]]>([
  ['keeps the order of the list', { value: 'art' }, ['food', 'art', 'car']],
  ['takes order and keys from the role', { value: 'art', roleFilter: ROLE }, ['car', 'art']],
  [
    'keeps the current value even if the role does not allow it',
    { value: 'food', roleFilter: ROLE },
    ['car', 'food', 'art'],
  ],
  ['leaves out unavailable options', { value: 'food', withheld: ['art'] }, ['food', 'car']],
  ['sorts by text', { value: 'food', isSortedByText: true }, ['art', 'car', 'food']],
  ['starts with an empty option', { value: '' }, ['', 'food', 'art', 'car']],
  ['shows a value that is no longer listed', { value: 'toys' }, ['toys', 'food', 'art', 'car']],
])('%s', (_case, rules, keys) => {
  const arranged = arrangeChoices(CHOICES, { value: '', roleFilter: [], ...rules });
  expect(arranged.map(([key]) => key)).toEqual(keys);
});

it('offers nothing without a list', () => {
  expect(arrangeChoices([], { value: 'food', roleFilter: [] })).toEqual([]);
});

it.each<[wanted: string, RoleFilter, string]>([
  ['art', [], 'art'],
  ['toys', [], 'food'],
  ['food', ROLE, 'car'],
])('a new record that wants "%s" with the role %j starts with "%s"', (wanted, role, key) => {
  // With the role, 'food' isn't offered, so the first allowed key in the role's order wins: 'car',
  // not 'art'.
  expect(getDefaultKey(wanted, CHOICES, role)).toBe(key);
});
