/** An address that starts with a scheme. The one that runs script counts as none. */
export const urlHasProtocolRegExp = /^(?!javascript)[a-z-]+:/i;

/** Completes an address as a user or a server writes it: a missing scheme, or a path beside the app's page. */
export function _normalizeUrl(url: string, encode = false): string {
  // What is encoded already stays as it is.
  const address = encode ? encodeURI(url).replace(/%25(?=[\da-f]{2})/gi, '%') : url;
  if (urlHasProtocolRegExp.test(address)) return address;
  const page = location.href.replace(/#.*/, '').replace('index.html', '');
  return address.startsWith('../') ? page + address : `http://${address}`;
}

/** The absolute address of a link on the page that has the base address. */
export function resolveUrl(url: string, base: string): string {
  return new URL(url, new URL(base, document.baseURI)).href;
}
