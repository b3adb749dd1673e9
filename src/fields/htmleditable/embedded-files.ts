import { app } from '../../framework/app';

/** An embedded file as the server keeps it: an address without a server, which may be of an older version. */
const STORED = /^rest\/v[^/\s]+\/(EmbeddedFiles\/\S*)$/;
/** The same as it was shown, with the token behind it. */
const SHOWN = /rest\/v[^/\s]+\/EmbeddedFiles\/[^\s]*?(?=[?&]download_token=)/;

/**
 * Gives embedded files addresses that a page can load. Only an attribute that is such an address as a whole gets the
 * token: any other text that looks like one could lead elsewhere.
 */
export function showEmbeddedFiles(html: string): string {
  return rewriteAttributes(html, (value) => {
    const [, path] = value.match(STORED) ?? [];
    if (!path) return value;
    const separator = path.includes('?') ? '&' : '?';
    return `${app.api.serverUrl}/${path}${separator}download_token=${app.api.getDownloadToken()}`;
  });
}

/** Gives embedded files their own addresses again: a token must never be stored. */
export function storeEmbeddedFiles(html: string): string {
  return rewriteAttributes(html, (value) => value.match(SHOWN)?.[0] ?? value);
}

/** Reads the HTML without running or loading anything of it. What has nothing to rewrite stays as it was written. */
function rewriteAttributes(html: string, rewrite: (value: string) => string): string {
  if (!html.includes('EmbeddedFiles')) return html;
  const { documentElement, head, body } = new DOMParser().parseFromString(html, 'text/html');
  for (const { attributes } of documentElement.querySelectorAll('*')) {
    for (const attribute of attributes) attribute.value = rewrite(attribute.value);
  }
  return head.innerHTML + body.innerHTML;
}
