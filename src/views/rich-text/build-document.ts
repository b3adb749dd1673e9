import { cleanHtml } from './clean-html';

const HEAD = '<!doctype html><meta charset="utf-8"><meta name="referrer" content="no-referrer">';

/** A document for a frame that shows foreign HTML. A link in it opens outside of the frame. */
export function buildDocument(html: string, css: string): string {
  const { styles, body } = cleanHtml(html);
  return `${HEAD}<base target="_blank"><style>${css}</style>${styles}<body>${body}`;
}

/** An empty document for the editor, whose script is the only one that runs in it. */
export function buildEditorDocument(css: string, scriptUrl: string): string {
  const nonce = crypto.randomUUID();
  const policy = `script-src 'nonce-${nonce}'; frame-src 'none'; object-src 'none'; form-action 'none'`;
  const script = document.createElement('script');
  Object.assign(script, { src: new URL(scriptUrl, document.baseURI).href, nonce });
  script.setAttribute('nonce', nonce);
  return `${HEAD}<meta http-equiv="Content-Security-Policy" content="${policy}"><style>${css}</style>${script.outerHTML}<body>`;
}
