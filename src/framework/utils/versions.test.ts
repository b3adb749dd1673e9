import { expect, test } from 'vitest';
import { type VersionOperator, versionCompare } from './versions';

test.each<[string | undefined, VersionOperator, string]>([
  ['11_8', '<', '11_20'],
  ['11_20', '>=', '11_20'],
  ['60', '<', '61.0'],
  ['12.3.0', '==', '12.3'],
  ['12.3.0', '=', '12.3'],
  ['7.6.0.0RC1', '<', '7.6.0'],
  ['7.6.0.0RC2', '>', '7.6.0.0RC1'],
  ['8.0beta', '<', '8.0RC1'],
  [undefined, '<', '6.7.1'],
])('version %s %s %s', (a, operator, b) => {
  expect(versionCompare(a, b, operator)).toBe(true);
});

test('sorts versions from the highest down', () => {
  const versions = ['11_4', '11_20', '10', '11_19'];
  // Swapping the arguments reverses the order.
  expect(versions.sort((a, b) => versionCompare(b, a))).toEqual(['11_20', '11_19', '11_4', '10']);
});
