/*
 * Checks the plain text that getReadableText makes of HTML as mail programs write it. The function
 * needs DOMParser and location, so the cases run in a browser.
 */
import { expect, test } from 'vitest';
import { getReadableText } from './readable-text';

// A paragraph with only a no-break space stays an empty line: the filter drops lines of plain
// spaces and tabs only. `#Cases/1` gets no host, because parsed HTML takes the page's own address.
test.each([
  ['Hi Sally,<div>the <b>oven</b>\nfits.</div>Ines', 'Hi Sally,\nthe oven fits.\nInes'],
  ['<style>p { color: red }</style><p>One</p>\n\n\t<p>Two<br>Three</p>', 'One\n\nTwo\nThree'],
  ['<div>One<br></div><div><br></div><div>Two<br><br><br>Three</div>', 'One\n\nTwo\n\nThree'],
  [
    '<p class="MsoNormal">One</p><p class="MsoNormal">Two</p><p class="MsoNormal">&nbsp;</p><p class="MsoNormal">Three</p>',
    'One\nTwo\n\nThree',
  ],
  [
    'Bring:<ul><li>bread</li><li><p>salt</p></li></ul><ol start="2"><li>Eat</li></ol>',
    'Bring:\n• bread\n• salt\n\n2. Eat',
  ],
  [
    '<table><tr><th>Door</th>\n<th>Width</th></tr><tr><td>Back</td><td> </td><td>92 cm</td></tr></table>',
    'Door · Width\nBack · 92 cm',
  ],
  [
    '<a href="https://x.example/a?b">Our shop</a>, <a href="mailto:a@x.example">Ann</a>, <a href="#Cases/1">the case</a>',
    'Our shop (x.example), Ann, the case',
  ],
  ['<pre>92 cm\n\n90 cm</pre>', '92 cm\n\n90 cm'],
  ['Without markup\nnothing changes', 'Without markup\nnothing changes'],
])('%j reads %j', (html, text) => {
  expect(getReadableText(html)).toBe(text);
});
