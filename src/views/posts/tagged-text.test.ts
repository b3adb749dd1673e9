import { expect, test } from 'vitest';
import { findSearchTerm } from './search-term';
import { TaggedText } from './tagged-text';

test.each([
  ['@a', undefined],
  ['Hi @an', { offset: 3, trigger: '@', term: 'an' }],
  ['@ann #har bo', { offset: 5, trigger: '#', term: 'har bo' }],
  ['@ann\nhello', undefined],
  [`@${'x'.repeat(29)}`, { offset: 0, trigger: '@', term: 'x'.repeat(29) }],
  [`@${'x'.repeat(30)}`, undefined],
  ['nobody', undefined],
])('what is searched after %j', (text, term) => {
  expect(findSearchTerm(text, text.length)).toEqual(term);
});

const ann = { module: 'Users', id: 'u1', name: 'Ann & Co' };

/** "Hi Ann & Co", with the name inserted from the results. */
function greet(): TaggedText {
  const text = new TaggedText();
  text.edit('Hi @an');
  text.insert({ offset: 3, trigger: '@', term: 'an' }, ann);
  return text;
}

const MARK = '@[Users:u1:Ann &amp; Co]';

test('a name moves with the text, and is saved with its record', () => {
  const text = greet();
  text.edit('Oh, Hi Ann & Co');
  text.edit('Oh, Hi Ann & Co!');
  text.edit('Oh, Hi Ann & Co! @an\n\n');
  text.insert({ offset: 17, trigger: '@', term: 'an' }, ann);
  expect(text.toPost()).toEqual({ value: `Oh, Hi ${MARK}! ${MARK}`, tags: [ann] });
});

test('an edited name becomes plain text; deleting its last letter removes it completely', () => {
  const changed = greet();
  changed.edit('Hi Anna & Co');
  expect(changed.toPost()).toEqual({ value: 'Hi Anna & Co', tags: [] });
  const cut = greet();
  expect(cut.edit('Hi Ann & C')).toBe(3);
  expect(cut.text).toBe('Hi ');
  expect(cut.toPost().tags).toEqual([]);
});

test.each([
  ['Ann & Co', ann],
  ['Ann & Co Ltd', { ...ann, id: 'u2', name: 'Ann & Co Ltd' }],
])('deleting the first of two names keeps the second, "%s", only once', (name, record) => {
  const text = greet();
  text.edit('Hi Ann & Co @an');
  text.insert({ offset: 12, trigger: '@', term: 'an' }, record);
  text.edit(`Hi ${name}`);
  expect(text.toPost().tags).toEqual([record]);
  expect(text.pieces.map((piece) => piece.text).join('')).toBe(`Hi ${name}`);
});

test('a name is written as other apps look for it', () => {
  const text = new TaggedText();
  text.edit('@ob');
  text.insert({ offset: 0, trigger: '@', term: 'ob' }, { ...ann, name: "O'Brien" });
  expect(text.toPost().value).toBe('@[Users:u1:O&#x27;Brien]');
});
