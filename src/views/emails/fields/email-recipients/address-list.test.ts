/*
 * Runs readAddressList over texts as a user may paste them and compares the whole result, so the
 * order counts, and so does the spelling kept from the first of two duplicates.
 */
import { expect, test } from 'vitest';
import { readAddressList } from './address-list';

test.each([
  ['a@x.example;', ['a@x.example']],
  ['Ann Small <a@x.example>', ['a@x.example']],
  ['a@x.example, b@x.example c@x.example;A@x.example', ['a@x.example', 'b@x.example', 'c@x.example']],
  [
    '"Small; Ann" <a@x.example>, Lee, Bob <b@x.example>; O\'Hara <c@x.example>',
    ['a@x.example', 'b@x.example', 'c@x.example'],
  ],
  ["a@x.example, 'b@x.example' <b@x.example>", ['a@x.example', 'b@x.example']],
  ['"old@x.example" <a@x.example>', ['a@x.example']],
  [String.raw`"Ann \"Annie\" Small" <a@x.example>`, ['a@x.example']],
  [
    `'a@x.example'; "b@x.example", Jörg "Jo" Müller <c@x.example>`,
    ['a@x.example', 'b@x.example', 'c@x.example'],
  ],
  ['mailto:a@x.example b@x.example<mailto:b@x.example>', ['a@x.example', 'b@x.example']],
  ["O'Hara <a@x.example>, D'Arcy <b@x.example>", ['a@x.example', 'b@x.example']],
  ['Ann <a@x', []],
  ['a@x.example, Bo', []],
  ['Ann <>', []],
  ['', []],
])('%j has the addresses %j', (text, addresses) => {
  expect(readAddressList(text)).toEqual(addresses);
});
