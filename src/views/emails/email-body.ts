import type { Attributes } from '../../framework/records/model';
import { cleanHtml } from '../rich-text/clean-html';

/*
 * The text of a mail consists of up to three blocks, one after the other: what is written now, the signature, and the
 * mail that is answered. All of it can come from strangers: it is put together in documents that run and load nothing.
 */

const MESSAGE = '#new_message';
const SIGNATURE = '.signature';
const QUOTE = '#replycontent';

/** A new text; without anything in it there is still a line to write on. */
export function startBody(html = ''): string {
  const body = parse('');
  body.append(createBlock(MESSAGE, html || '<br>'));
  return body.innerHTML;
}

/** Puts the signature in the place of the one before, or at the end. */
export function setSignature(html: string, signature: string): string {
  const body = parse(html);
  const block = createBlock(SIGNATURE, signature);
  const present = findBlock(body, SIGNATURE);
  if (present) present.replaceWith(block);
  else body.append(block);
  return body.innerHTML;
}

/** Puts a template in the place of the text. The signature and the answered mail stay. */
export function replaceText(html: string, template: string): string {
  const before = parse(html);
  const body = parse('');
  body.append(createBlock(MESSAGE, template));
  body.append(findBlock(before, SIGNATURE) ?? createBlock(SIGNATURE, ''));
  const quote = findBlock(before, QUOTE);
  if (quote) body.append(quote);
  return body.innerHTML;
}

/** What stands above a mail that is answered or passed on. */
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
    // Names, addresses and subjects are text, whatever they look like.
    head.append(label, ` ${value ?? ''}`, block.ownerDocument.createElement('br'));
  }
  block.append(head);
  // Its styles would be those of the whole mail.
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

/** Whether there is anything to read. */
export function hasText(html: unknown): boolean {
  return Boolean(readLetters(html));
}

/** What there is to read, without the blanks between it: servers write the same text in different ways. */
export function readLetters(html: unknown): string {
  return (parse(String(html ?? '')).textContent ?? '').replace(/\s+/g, '');
}

/** Placeholders of templates, such as "$contact_first_name". */
export function hasVariables(...texts: unknown[]): boolean {
  return texts.some((text) => /\$[a-zA-Z]+_[a-zA-Z0-9_]+/.test(String(text ?? '')));
}

function parse(html: string): HTMLElement {
  return new DOMParser().parseFromString(html, 'text/html').body;
}

/** The texts themselves can have blocks of such names further inside. */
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
