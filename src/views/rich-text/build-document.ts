import { app } from '../../framework/app';
import { generateUUID } from '../../framework/utils/uuid';
import { cleanHtml } from './clean-html';

const HEAD = '<!doctype html><meta charset="utf-8"><meta name="referrer" content="no-referrer">';

/** Each paragraph has the direction of its own words, unless its writer has chosen one. Lists stay beside their bullets. */
const DIRECTIONS = `
  :where(body, div, p, li, td, th, blockquote, h1, h2, h3):where(:not([dir], [dir] *)) { unicode-bidi: plaintext }
  :where(li) { text-align: -webkit-match-parent }`;

/** The text has its own font sizes, so the whole frame scales with the font size of the app. */
function writeStyles(css: string): string {
  const size = Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
  const { fontSizes } = app.config.ui;
  return `<style>${css} ${DIRECTIONS} html { zoom: ${size / fontSizes.normal} }</style>`;
}

/** Builds a document for a frame that shows foreign HTML. Its links open outside the frame. */
export function buildDocument(html: string, css: string, policy = ''): string {
  const { styles, body } = cleanHtml(html);
  return `${HEAD}${writePolicy(policy)}<base target="_blank">${writeStyles(css)}${styles}<body>${body}`;
}

/** Builds the document for a text in a form. */
export function buildFormDocument(html: string, css: string): string {
  return buildDocument(html, css, getQuotePolicy(html));
}

/**
 * Blocks the pictures of a quoted email, because loading them would notify its sender. They stay in the text; only
 * the form doesn't show them.
 */
function getQuotePolicy(html: string): string {
  const { origin } = new URL(app.api.serverUrl, document.baseURI);
  return html.includes('replycontent') ? `img-src ${origin} data: blob:; media-src 'none'; ` : '';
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
  return `${HEAD}${writePolicy(policy)}${writeStyles(css + EDITOR_STYLES)}${script.outerHTML}<body>`;
}
