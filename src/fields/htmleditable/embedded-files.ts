import { app } from '../../framework/app';

/** The stored URL of an embedded file. It has no server, and its API version may be an older one. */
const STORED = /^rest\/v[^/\s]+\/(EmbeddedFiles\/\S*)$/;
/** The same URL as the page shows it, with the token at the end. */
const SHOWN = /rest\/v[^/\s]+\/EmbeddedFiles\/[^\s]*?(?=[?&]download_token=)/;

/**
 * Rewrites the URLs of embedded files so that the page can load them. Adds the token only to attributes that consist
 * entirely of such a URL. Other text that looks like one could send the token to another server.
 */
export function showEmbeddedFiles(html: string): string {
  return rewriteAttributes(html, (value) => {
    const [, path] = value.match(STORED) ?? [];
    if (!path) return value;
    const separator = path.includes('?') ? '&' : '?';
    return `${app.api.serverUrl}/${path}${separator}download_token=${app.api.getDownloadToken()}`;
  });
}

/** Restores the stored URLs of embedded files, because a token must never be saved. */
export function storeEmbeddedFiles(html: string): string {
  return rewriteAttributes(html, (value) => value.match(SHOWN)?.[0] ?? value);
}

/**
 * Parses the HTML without running scripts or loading anything. Returns the original text if there is nothing to
 * rewrite.
 */
function rewriteAttributes(html: string, rewrite: (value: string) => string): string {
  if (!html.includes('EmbeddedFiles')) return html;
  const { documentElement, head, body } = new DOMParser().parseFromString(html, 'text/html');
  for (const { attributes } of documentElement.querySelectorAll('*')) {
    for (const attribute of attributes) attribute.value = rewrite(attribute.value);
  }
  return head.innerHTML + body.innerHTML;
}
