/*
 * Checks the text, markup and file size helpers, mostly with tables of input and expected output.
 * The table of file sizes runs before a later test assigns a language, metadata and user to app,
 * and these are not reset afterwards.
 */
import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { humanFileSize } from './file-size';
import { formatLinks, htmlEntitiesToString, stringToHtmlEntities } from './markup';
import {
  getHashCode,
  getInitials,
  replaceGuid,
  sanitizeFileName,
  stripLastEmptyStrings,
  truncateComment,
} from './plain-text';

// The limit is where the cut starts, not a maximum length: the word, tag or entity at that point
// is completed. With 5, "one t" grows to "one two"; with 7, the cut falls inside "&amp;" and moves
// to its end at 10. A link cut at 21 gets its closing tag back, and a tag that never ends is kept
// whole.
test.each([
  ['<b>Done</b> yesterday', 14, '<b>Done</b> yesterday'],
  ['<b>Done</b> yesterday evening', 14, '<b>Done</b> yesterday'],
  ['<b>Done</b> yesterday', 9, '<b>Done</b>'],
  ['see <a href="x', 8, 'see <a href="x'],
  ['see <a href="#x">Harbour Tools</a>', 21, 'see <a href="#x">Harbour</a>'],
  ['one two three', 5, 'one two'],
  ['one two three', 7, 'one two'],
  ['eins für drei', 6, 'eins für'],
  ['this &amp; that', 7, 'this &amp;'],
  ['short', undefined, 'short'],
])('cuts the comment "%s" at %s to "%s"', (text, limit, expected) => {
  expect(truncateComment(text, limit)).toBe(expected);
});

test.each([
  ['www.example.com.', '<a href="http://www.example.com">www.example.com</a>.'],
  [
    'https://example.com/?a=1&b=2',
    '<a href="https://example.com/?a=1&amp;b=2">https://example.com/?a=1&amp;b=2</a>',
  ],
  ['"http://x.example"', '&quot;<a href="http://x.example">http://x.example</a>&quot;'],
  ['http://x" onclick="alert(1)', '<a href="http://x">http://x</a>&quot; onclick=&quot;alert(1)'],
  [
    '(www.example.com/a.b?c=1&d;)...',
    '(<a href="http://www.example.com/a.b?c=1&amp;d">www.example.com/a.b?c=1&amp;d</a>;)...',
  ],
  ['<img src=x onerror=alert(1)>', '&lt;img src=x onerror=alert(1)&gt;'],
  ['javascript:alert(1)', 'javascript:alert(1)'],
])('converts the comment %s to safe markup with links', (comment, markup) => {
  // Escaping has to come first. In the other order, the tags that formatLinks adds would be
  // escaped as well.
  expect(formatLinks(stringToHtmlEntities({ stringToTransform: comment, allowUrlChars: true }))).toBe(markup);
});

test('shows stored texts as the user wrote them', () => {
  // Entities are decoded once only: "&amp;amp;" becomes "&amp;", not "&". A second pass would
  // change what the user typed.
  const stringToTransform = 'Mia&#039;s &lt;b&gt; &amp;amp; &#39; &#x27;a&#x3D;b&#x27; &amp;#x27;';
  expect(htmlEntitiesToString({ stringToTransform })).toBe("Mia's <b> &amp; ' 'a=b' &#x27;");
});

test.each([
  [500, false, '0.5 KB'],
  [1536, false, '1.6 KB'],
  [10485760, true, '10 MB'],
  [0, false, '0.1 B'],
])('formats %i bytes as %s', (bytes, isWhole, text) => {
  expect(String(humanFileSize(bytes, isWhole))).toBe(text);
});

test("formats file sizes in the user's language and number format, and returns nothing for an unknown size", () => {
  // Only the key for KB has a translation, so the MB size below shows the fallback to the standard
  // unit.
  Object.assign(app, {
    lang: { getAppString: (key: string) => (key.endsWith('_KB') ? 'Ko' : undefined) },
    metadata: { getConfig: () => ({}) },
    user: { getPreference: (name: string) => (name === 'decimal_separator' ? ',' : undefined) },
  });
  expect(humanFileSize(1536)?.toString(true)).toBe('1,6 Ko');
  expect(humanFileSize(5_000_000)?.toString(true)).toBe('4,8 MB');
  expect(humanFileSize(-1)).toBeNull();
});

test('makes small changes to texts', () => {
  // Each step multiplies by 31 and adds the character code: 97, then 97 * 31 + 98 = 3105, then
  // 3105 * 31 + 99 = 96354.
  expect(getHashCode('abc')).toBe(96354);
  expect(getHashCode('')).toBe(0);
  // Without the u flag, \w covers ASCII letters only, so "ö" and "ß" are replaced just like the
  // slash and the colon.
  expect(sanitizeFileName('Größe/a:b 1.pdf')).toBe('Gr__e_a_b 1.pdf');
  expect(stripLastEmptyStrings('a\n\nb\n\r\n')).toBe('a\n\nb');
  expect(replaceGuid('x/01234567-89ab-cdef-0123-456789abcdef/y', ':id')).toBe('x/:id/y');
});

// An apostrophe belongs to its word, which makes "d'Éloïse" one word with the initial D. Markup
// isn't removed: the "b" of the tag counts as the first word.
test.each([
  ['Harbour Bakery Porto', 'HB'],
  ['möller', 'M'],
  ["L'Atelier d'Éloïse", 'LD'],
  ['<b>Studio</b> 9', 'BS'],
  ['مخبز الميناء', 'ما'],
  ['...', ''],
])('returns the initials of "%s" as "%s"', (name, initials) => {
  expect(getInitials(name)).toBe(initials);
});
