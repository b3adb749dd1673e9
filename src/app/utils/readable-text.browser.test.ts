import { expect, test } from 'vitest';
import { getReadableText } from './readable-text';

test.each([
  ['Hi Sally,<div>the <b>oven</b>\nfits.</div>Ines', 'Hi Sally,\nthe oven fits.\nInes'],
  ['<style>p { color: red }</style><p>One</p>\n\n<p>Two<br>Three</p>', 'One\nTwo\nThree'],
  ['<pre>92 cm\n90 cm</pre>', '92 cm\n90 cm'],
  ['Without markup\nnothing changes', 'Without markup\nnothing changes'],
])('%j reads %j', (html, text) => {
  expect(getReadableText(html)).toBe(text);
});
