/*
 * Runs foreign HTML through cleanHtml in a real browser, because the result depends on how the
 * browser parses and rewrites markup and CSS. One table compares the remaining content, the other
 * the remaining style sheet.
 */
import { expect, test } from 'vitest';
import { cleanHtml } from './clean-html';

test.each([
  ['scripts', 'a<script>x()</script>', 'a'],
  ['handlers', '<img src="x" onerror="x()">', '<img src="x">'],
  ['addresses that run script', '<a href="javascript:x()">a</a>', '<a>a</a>'],
  ['forms, not what stands in them', '<form action="/x">Name <input><b>a</b></form>', 'Name <b>a</b>'],
  ['frames', 'a<iframe src="https://login.example"></iframe>', 'a'],
  [
    'other pages',
    '<meta http-equiv="refresh" content="0;url=//x"><base href="//x"><link rel="stylesheet" href="//x">a',
    'a',
  ],
])('removes %s', (_what, html, body) => {
  expect(cleanHtml(html).body.trim()).toBe(body);
});

test('keeps the blocks, ids and classes of emails', () => {
  const mail =
    '<div id="new_message" class="mail"><table border="1"><tbody><tr><td>a</td></tr></tbody></table></div>';
  expect(cleanHtml(mail)).toEqual({ styles: '', body: mail });
});

// The browser writes the rules anew. A custom property keeps its escape, so the backslash alone
// drops that rule, while \3c in the last case comes back as a plain < and gets its backslash only
// afterwards.
test.each([
  ['a{color:red}', 'a { color: red; }'],
  ['img[src*="token=a"]{background:url(//x/a)}', ''],
  ['img[src*="token=a"]{background:u\\72l(//x/a)}', ''],
  ['img{--a:u\\72l(//x);background:var(--a)}', ''],
  ['@import "//x";@font-face{font-family:a;src:url(//x)}', ''],
  ['@media print{img{background-image:image-set("//x" 1x)}}', ''],
  ['a::after{content:"\\3c/style>"}', 'a::after { content: "<\\/style>"; }'],
])('keeps only rules that load nothing from the style sheet %s', (css, kept) => {
  // Where no rule is left, not even an empty style element may remain.
  expect(cleanHtml(`<style>${css}</style>a`).styles).toBe(kept && `<style>${kept}</style>`);
});
