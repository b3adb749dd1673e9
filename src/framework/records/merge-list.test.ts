/*
 * Checks mergeList with a table that gives the three versions of a value and the expected result,
 * including the order of its entries.
 */
import { expect, test } from 'vitest';
import { mergeList } from './merge-list';

const address = (email_address: string, primary_address = false, opt_out = false) => ({
  email_address,
  primary_address,
  opt_out,
});
/**
 * The arrow function passes on the address alone, as map would otherwise hand over the index as
 * `primary_address`.
 */
const [a, b, c] = ['a@x', 'b@x', 'c@x'].map((each) => address(each));

// Where both have removed an entry, a is untouched but gone from theirs, so it is dropped, and c
// isn't added because it was in before. With two primary addresses, the user's b stays primary as
// the first flagged entry, and c joins with its flag set to false.
test.each<[what: string, versions: Parameters<typeof mergeList>[0], merged: unknown]>([
  ['both users have added an entry', { before: [a], own: [a, b], theirs: [a, c] }, [a, b, c]],
  ['both users have removed an entry', { before: [a, b, c], own: [a, b], theirs: [b, c] }, [b]],
  [
    'entries that the user has not changed get the other user’s changes',
    { before: [a], own: [a, b], theirs: [address('a@x', true, true)] },
    [address('a@x', true, true), b],
  ],
  [
    'the user has chosen another primary address',
    { before: [a, b], own: [a, address('b@x', true)], theirs: [a, b, address('c@x', true)] },
    [a, address('b@x', true), c],
  ],
  [
    'the first attempt has already saved a new tag',
    {
      before: null,
      own: [{ name: 'VIP' }],
      theirs: [
        { id: 't1', name: 'VIP' },
        { id: 't2', name: 'Fair' },
      ],
    },
    [{ name: 'VIP' }, { id: 't2', name: 'Fair' }],
  ],
  [
    'entries are conditions of a filter',
    {
      before: [{ city: 'Porto' }, { tag: 'VIP' }],
      own: [{ city: 'Faro' }, { tag: 'VIP' }],
      theirs: [{ city: 'Porto' }, { type: 'Bar' }],
    },
    [{ city: 'Faro' }, { type: 'Bar' }],
  ],
  ['entries are texts', { before: ['en'], own: ['en', 'de'], theirs: ['en', 'fr'] }, ['en', 'de', 'fr']],
  ['no list', { before: 'a', own: 'b', theirs: 'c' }, 'b'],
])('%s', (_what, versions, merged) => {
  expect(mergeList(versions)).toEqual(merged);
});
