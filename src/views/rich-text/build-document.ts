import { getProxyPrefix } from '../../app/device/local-proxy';
import { app } from '../../framework/app';
import { resolveUrl } from '../../framework/utils/urls';
import { generateUUID } from '../../framework/utils/uuid';
import { cleanHtml } from './clean-html';

const HEAD = '<!doctype html><meta charset="utf-8"><meta name="referrer" content="no-referrer">';

/** Each paragraph has the direction of its own words, unless its writer has chosen one. Lists stay beside their bullets. */
const DIRECTIONS = `
  :where(body, div, p, li, td, th, blockquote, h1, h2, h3):where(:not([dir], [dir] *)) { unicode-bidi: plaintext }
  :where(li) { text-align: -webkit-match-parent }
  @supports (text-align: match-parent) { :where(li) { text-align: match-parent } }`;

/** The text has its own font sizes, so the whole frame scales with the font size of the app. */
function writeStyles(css: string): string {
  const size = Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
  const { fontSizes } = app.config.ui;
  return `<style>${css} ${DIRECTIONS} html { zoom: ${size / fontSizes.normal} }</style>`;
}

/** Builds a document for a frame that shows foreign HTML. Its links open outside the frame. */
export function buildDocument(html: string, css: string, policy = ''): string {
  const { styles, body } = cleanHtml(html);
  return `${HEAD}${writePolicy(policy)}<base target="_blank">${writeStyles(css)}${styles}<body>${directLinks(body)}`;
}

/** All links open in the same way, except those to another part of the text. */
function directLinks(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  for (const link of body.querySelectorAll('a, area')) {
    link.removeAttribute('target');
    const address = link.getAttribute('href') ?? '';
    if (!address.startsWith('#')) continue;
    // Without the address of the frame's document, the browser would take the app's.
    link.setAttribute('href', `about:srcdoc${address}`);
    link.setAttribute('target', '_self');
  }
  return body.innerHTML;
}

/**
 * Where the user writes, nothing of a quoted email may lie above their own text. A layer comes before the email's own
 * styles, but not before those of an element. With a transform, the quote is all that these can cover.
 */
const IN_FLOW = `@layer form {
  body * { position: static !important }
  #replycontent { transform: translate(0) !important }
}`;

/** Builds the document for a text in a form. */
export function buildFormDocument(html: string, css: string): string {
  return buildDocument(html, css + IN_FLOW, getQuotePolicy(html));
}

/** Builds the document for a received email. Until the user wants them, it only shows the pictures that came with it. */
export function buildMailDocument(html: string, css: string): string {
  return buildDocument(html, css, getPicturePolicy());
}

/** The pictures of a quoted email stay in the text; only the form doesn't show them. */
function getQuotePolicy(html: string): string {
  return html.includes('replycontent') ? getPicturePolicy() : '';
}

/** Blocks the pictures of other servers, because loading them would tell the sender of an email that it is being read. */
function getPicturePolicy(): string {
  return `img-src ${listPictureSources().join(' ')} data: blob:; media-src 'none'; `;
}

/** The user's own server. Behind the proxy of an iPhone, all servers have the same origin. */
function listPictureSources(): string[] {
  const prefix = getProxyPrefix();
  const { origin } = new URL(app.api.serverUrl.replace(prefix, ''), document.baseURI);
  return prefix ? [`${origin}/`, `${prefix}${origin}/`] : [`${origin}/`];
}

/** Attributes that can load a picture. */
const LOADING = ['src', 'srcset', 'poster', 'background', 'style'];

/** Whether the policy for emails hides something of a text. */
export function hasForeignPictures(html: string): boolean {
  const page = new DOMParser().parseFromString(cleanHtml(html).body, 'text/html');
  const sources = listPictureSources();
  return [...page.querySelectorAll(LOADING.map((name) => `[${name}]`).join())]
    .flatMap((element) => LOADING.map((name) => element.getAttribute(name)))
    .flatMap((value) => value?.replace(/data:[^\s"')]*/gi, '').match(/(https?:)?\/\/[^\s"')]+/gi) ?? [])
    .some((url) => !sources.some((source) => resolveUrl(url, '').startsWith(source)));
}

function writePolicy(policy: string): string {
  return policy && `<meta http-equiv="Content-Security-Policy" content="${policy}">`;
}

/** The text fills the editor, so that a tap below it also reaches it. */
const EDITOR_STYLES =
  'html { height: 100% } body { box-sizing: border-box; display: flow-root; min-height: 100% }';

/** Builds an empty document for the editor. Only the editor's own script can run in it. */
export function buildEditorDocument(html: string, css: string, scriptUrl: string): string {
  const nonce = generateUUID();
  const policy = `${getQuotePolicy(html)}script-src 'nonce-${nonce}'; frame-src 'none'; object-src 'none'; form-action 'none'`;
  const script = document.createElement('script');
  Object.assign(script, { src: new URL(scriptUrl, document.baseURI).href, nonce });
  script.setAttribute('nonce', nonce);
  return `${HEAD}${writePolicy(policy)}${writeStyles(css + EDITOR_STYLES + IN_FLOW)}${script.outerHTML}<body>`;
}
