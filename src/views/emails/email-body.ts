import type { Attributes } from '../../framework/records/model';
import { cleanHtml } from '../rich-text/clean-html';
import { findWrittenText } from './written-text';

/* The body of an e-mail has up to three blocks: the new text, the signature, and the quoted e-mail. Any of them may
   contain untrusted content, so they are assembled in documents that run no scripts and load nothing. */

const MESSAGE = '#new_message';
const SIGNATURE = '.signature';
const QUOTE = '#replycontent';

const VARIABLE = /\$[a-zA-Z]+_[a-zA-Z0-9_]+/;
/** Stands for a placeholder where two texts are compared. */
const GAP = '\uFFFC';

/** Creates a new body. Even an empty one has a line to write on. */
export function startBody(html = ''): string {
  const body = parse('');
  body.append(createBlock(MESSAGE, html || '<br>'));
  return body.innerHTML;
}

/** Replaces the signature, or adds it at the end. */
export function setSignature(html: string, signature: string): string {
  const body = parse(html);
  const block = createBlock(SIGNATURE, signature);
  const present = findBlock(body, SIGNATURE);
  if (present) present.replaceWith(block);
  else body.append(block);
  return body.innerHTML;
}

/** Moves what the user has written into the signature into the message. The user's signatures tell it apart. */
export function moveWrittenText(html: string, signatures: string[]): string {
  const body = parse(html);
  const signature = findBlock(body, SIGNATURE);
  if (!signature) return html;
  for (const sheet of signature.querySelectorAll('style')) sheet.remove();
  const texts = signatures.map((each) => readLetters(cleanHtml(each).body));
  const written = findWrittenText(signature, texts);
  if (!written) return html;
  const part = createBlock(MESSAGE, '');
  part.append(written.extractContents());
  signature.before(part);
  return body.innerHTML;
}

/** Replaces the text with a template. Keeps the signature and the quoted e-mail. */
export function replaceText(html: string, template: string): string {
  const before = parse(html);
  const body = parse('');
  body.append(createBlock(MESSAGE, template));
  body.append(findBlock(before, SIGNATURE) ?? createBlock(SIGNATURE, ''));
  const quote = findBlock(before, QUOTE);
  if (quote) body.append(quote);
  return body.innerHTML;
}

/** The details above a quoted e-mail. */
export interface QuotedMail {
  from: Attributes[];
  to: Attributes[];
  date: unknown;
  subject: unknown;
  html: unknown;
}

export function appendQuote(html: string, { from, to, date, subject, html: text }: QuotedMail): string {
  const body = parse(html);
  const block = createBlock(QUOTE, '<br><hr>');
  const head = block.ownerDocument.createElement('p');
  const lines = { From: describe(from), Date: date, To: describe(to), Subject: subject };
  for (const [name, value] of Object.entries(lines)) {
    const label = block.ownerDocument.createElement('strong');
    label.textContent = `${name}:`;
    // Insert names, addresses and subjects as text, even if they look like markup.
    head.append(label, ` ${value ?? ''}`, block.ownerDocument.createElement('br'));
  }
  block.append(head);
  // Leave out the quoted e-mail's styles, which would apply to the whole e-mail.
  block.insertAdjacentHTML('beforeend', cleanHtml(String(text ?? '')).body);
  body.append(block);
  return body.innerHTML;
}

function describe(people: Attributes[]): string {
  return people
    .map(({ parent_name: name, email_address: address }) =>
      name ? `${name} <${address}>` : String(address ?? ''),
    )
    .filter(Boolean)
    .join(', ');
}

/** True if the body contains any text. */
export function hasText(html: unknown): boolean {
  return Boolean(readLetters(html));
}

/** The text without white space, for comparisons: servers format the same text in different ways. */
export function readLetters(html: unknown): string {
  return (parse(String(html ?? '')).textContent ?? '').replace(/\s+/g, '');
}

/** Template placeholders, for example "$contact_first_name". */
export function hasVariables(...texts: unknown[]): boolean {
  return texts.some((text) => VARIABLE.test(String(text ?? '')));
}

/** Tells whether a text is what the server has made of a template by filling in its placeholders. */
export function isFilledIn(template: unknown, text: unknown): boolean {
  const parts = readLetters(
    String(template ?? '')
      .split(VARIABLE)
      .join(GAP),
  ).split(GAP);
  const letters = readLetters(text);
  let end = 0;
  const isInOrder = parts.every((part) => {
    const start = letters.indexOf(part, end);
    end = start + part.length;
    return start >= 0;
  });
  const [first = '', last = ''] = [parts[0], parts.at(-1)];
  return parts.length > 1 && isInOrder && letters.startsWith(first) && letters.endsWith(last);
}

function parse(html: string): HTMLElement {
  return new DOMParser().parseFromString(html, 'text/html').body;
}

/** Only searches the top level, because the texts can contain blocks with the same names. */
function findBlock(body: HTMLElement, selector: string): Element | undefined {
  return [...body.children].find((child) => child.matches(selector));
}

function createBlock(selector: string, html: string): HTMLElement {
  const block = parse('').ownerDocument.createElement('div');
  if (selector.startsWith('#')) block.id = selector.slice(1);
  else block.className = selector.slice(1);
  block.innerHTML = clean(html);
  return block;
}

function clean(html: string): string {
  const { styles, body } = cleanHtml(html);
  return styles + body;
}
