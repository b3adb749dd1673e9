import { app } from '../../framework/app';
import { generateUUID } from '../../framework/utils/uuid';
import { cleanHtml } from './clean-html';

/** Foreign pictures load, but no sound and video. */
const HEAD = `<!doctype html><meta charset="utf-8"><meta name="referrer" content="no-referrer">
  ${writePolicy("media-src 'none'")}`;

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
export function buildDocument(html: string, css: string): string {
  const { styles, body } = cleanHtml(html);
  return `${HEAD}<base target="_blank">${writeStyles(css)}${styles}<body>${directLinks(body)}`;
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
  return buildDocument(html, css + IN_FLOW);
}

function writePolicy(policy: string): string {
  return `<meta http-equiv="Content-Security-Policy" content="${policy}">`;
}

/** The text fills the editor, so that a tap below it also reaches it. */
const EDITOR_STYLES =
  'html { height: 100% } body { box-sizing: border-box; display: flow-root; min-height: 100% }';

/** Builds an empty document for the editor. Only the editor's own script can run in it. */
export function buildEditorDocument(css: string, scriptUrl: string): string {
  const nonce = generateUUID();
  const policy = `script-src 'nonce-${nonce}'; frame-src 'none'; object-src 'none'; form-action 'none'`;
  const script = document.createElement('script');
  Object.assign(script, { src: new URL(scriptUrl, document.baseURI).href, nonce });
  script.setAttribute('nonce', nonce);
  return `${HEAD}${writePolicy(policy)}${writeStyles(css + EDITOR_STYLES + IN_FLOW)}${script.outerHTML}<body>`;
}
