/*
 * Checks how the user's own changes are merged into a page of the server. Pages are written as
 * short texts, and the star survives parsing as isOwn, so a comparison also shows whether the
 * device's or the server's copy of a record was taken.
 */
import { expect, test } from 'vitest';
import { addOwnChanges } from './own-changes';

/** "a b*" is a page with the records a and b, of which the user has changed b. */
const parse = (text: string) =>
  text.split(' ').flatMap((name) => (name ? { id: name.replace('*', ''), isOwn: name.endsWith('*') } : []));

// The columns are the server's page, the device's page and the expected result. In the row with x,
// the records before n are a and x. Only a is on the server's page, so n follows a.
test.each([
  ['no changes', 'a b', 'b c a', 'a b'],
  ['a change', 'a b c', 'a b* c', 'a b* c'],
  ['a new record after another one', 'a b c', 'a b n* c', 'a b n* c'],
  ['a new record at the beginning', 'a b', 'n* a b', 'n* a b'],
  ['a new record after one that the server has deleted', 'a b', 'a x n* b', 'a n* b'],
  ['two new records', 'a b', 'a n* m* b', 'a n* m* b'],
  ['a new record in an empty list', '', 'n*', 'n*'],
])("merges the server's page with %s", (_what, server, device, expected) => {
  const stored = parse(device);
  const changed = new Set(stored.filter(({ isOwn }) => isOwn).map(({ id }) => id));
  expect(addOwnChanges(parse(server), { stored, changed, moved: changed })).toEqual(parse(expected));
});

// The device finds neither b nor c. Only b is in moved, so b leaves the page and c stays as the
// server sent it.
test('records leave the list when the user deletes them, or changes them so that they no longer match', () => {
  const changes = { stored: parse('a d'), changed: new Set(['b', 'c']), moved: new Set(['b']) };
  expect(addOwnChanges(parse('a b c d'), changes)).toEqual(parse('a c d'));
});

test('a record is in the list as soon as the user has linked it, which changes none of its values', () => {
  const changes = { stored: parse('a b'), changed: new Set<string>(), moved: new Set(['b']) };
  expect(addOwnChanges(parse('a'), changes)).toEqual(parse('a b'));
});
