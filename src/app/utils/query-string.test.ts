/*
 * Checks how names with brackets become nested records, and which names are changed or dropped.
 */
import { expect, test } from 'vitest';
import { parseQueryString } from './query-string';

// Empty brackets take the next index after the highest one, so 6 follows 5. A nested value
// replaces an earlier plain one.
test.each([
  ['a[]=1&a[]=2&b[c]=x+y', { a: { 0: '1', 1: '2' }, b: { c: 'x y' } }],
  ['&x=1&', { x: '1' }],
  ['a.b=1&c d=2', { a_b: '1', c_d: '2' }],
  ['a=1=2&b', { a: '1', b: '' }],
  ['a=1&a[b]=2', { a: { b: '2' } }],
  ['a[5]=x&a[]=y', { a: { 5: 'x', 6: 'y' } }],
  ['a%5B%22b%22%5D=1', { a: { b: '1' } }],
  ['[a]=1&=2&%00b=3', {}],
  ['a=100%', { a: '100%' }],
])('%s', (query, expected) => {
  // The round trip through JSON turns the records, which have no prototype, into plain objects.
  expect(JSON.parse(JSON.stringify(parseQueryString(query)))).toEqual(expected);
});

test('prevents names in a query from changing object prototypes', () => {
  const parsed = parseQueryString('a[__proto__][x]=1&__proto__[x]=1&constructor[prototype][x]=1');
  // Without a prototype, "__proto__" is an ordinary key and gets listed like the others.
  expect(Object.keys(parsed)).toEqual(['a', '__proto__', 'constructor']);
  expect({}).not.toHaveProperty('x');
});
