/*
 * Checks how an e-mail body is built from message, signature and quote blocks, and how its text is
 * compared. Bodies pass from one helper to the next as HTML strings, starting with startBody, so
 * the tests chain calls as a caller would. Exact markup is compared where block structure matters.
 * Elsewhere readLetters drops tags and white space first, so formatting can't affect the result.
 */
import { expect, test } from 'vitest';
import {
  appendQuote,
  hasText,
  hasVariables,
  isFilledIn,
  moveWrittenText,
  readLetters,
  replaceText,
  setSignature,
  startBody,
} from './email-body';

/**
 * Markup sits in the name, the subject and the HTML because they take different paths: the first
 * two are inserted as text, the last goes through cleanHtml.
 */
const quote = {
  from: [{ parent_name: '<b>Ines</b>', email_address: 'ines@bakery.example' }],
  to: [{ email_address: 'sally@crm.example' }],
  date: '2026-12-01',
  subject: 'Price < 100 <img src=x onerror=alert(1)>',
  html: '<style>body { display: none }</style><p onclick="alert(1)">Hello</p><script>alert(1)</script><div class="signature">Ines</div>',
};

test('quotes an e-mail without its harmful content', () => {
  const body = appendQuote(startBody(), quote);
  expect(body).not.toMatch(/onclick|<script|<img|<b>|<style/);
  expect(body).toContain('&lt;b&gt;Ines&lt;/b&gt; &lt;ines@bakery.example&gt;');
  // Without a parent_name, the address stands alone, with no angle brackets.
  expect(body).toContain('<strong>To:</strong> sally@crm.example<br>');
  expect(body).toContain('Price &lt; 100 &lt;img');
});

test('has a single signature, and keeps the quoted e-mail when a template is chosen', () => {
  const signed = setSignature(setSignature(startBody('Hi'), 'Sally'), 'Sales');
  expect(signed).toBe('<div id="new_message">Hi</div><div class="signature">Sales</div>');
  const [text, ...rest] = new DOMParser().parseFromString(
    replaceText(appendQuote(signed, quote), '<p>Thank you</p>'),
    'text/html',
  ).body.children;
  expect(text?.outerHTML).toBe('<div id="new_message"><p>Thank you</p></div>');
  // The quote block has an id but no class, hence the fallback.
  expect(rest.map(({ className, id }) => className || id)).toEqual(['signature', 'replycontent']);
  // The quoted e-mail's signature isn't the signature of this one.
  expect(rest[0]?.textContent).toBe('Sales');
});

test.each([
  ['nothing', '<p>Kind regards</p> <p>Sally</p>', ''],
  ['text in the last line', '<p>Kind regards</p><p>Sally. Call me!</p>', '.Callme!'],
  ['text in the middle', '<p>Kind regards</p><p>Call <b>me</b></p><p>Sally</p>', 'Callme'],
  ['text instead of a signature', '<p>Call me!</p>', 'Callme!'],
])('moves what the user has written into the signature into the message: %s', (_what, written, moved) => {
  const body = `<div id="new_message">Hi.</div><div class="signature">${written}</div>`;
  const known = ['Sales', '<p>Kind regards</p><p>Sally</p>', ''];
  // In the second case, "KindregardsSally" is known, so only ".Callme!" moves. It lands before the
  // signature, which "Sales" then replaces.
  expect(readLetters(setSignature(moveWrittenText(body, known), 'Sales'))).toBe(`Hi.${moved}Sales`);
});

test('detects an e-mail without text or with placeholders', () => {
  expect([startBody(), startBody('<p> </p>'), startBody('Hi')].map(hasText)).toEqual([false, false, true]);
  // A placeholder needs a letter right after the dollar sign and an underscore later, so "$100"
  // and "$ a_b" don't count.
  expect(['$contact_first_name', 'costs $100', 'US$ a_b'].map((text) => hasVariables(text))).toEqual([
    true,
    false,
    false,
  ]);
});

test.each([
  ['Dear Ann,Kind regards,Sally', true],
  ['Dear ,Kind regards,Sally', true],
  ['Dear Ann,Kind regards,Sally Brandt', false],
  ['Hello Ann,Kind regards,Sally', false],
  ['Dear Ann,Sally', false],
])('recognises a template that the server has filled in: "%s" %s', (text, isOwn) => {
  // Splits into "Dear" and ",Kindregards,Sally". The text must start with the first, end with the
  // last and contain them in order; the gap may be empty, as in "Dear ,".
  const template = '<p>Dear $contact_first_name</p><p>,Kind regards,</p><p>Sally</p>';
  expect(isFilledIn(template, text)).toBe(isOwn);
  // Without placeholders, nothing is filled in.
  expect(isFilledIn('<p>Dear Ann</p>', text)).toBe(false);
});
