import { app } from '../app';

/** Resolves a URL from the server against the site's address. */
export function buildUrl(url: string): string {
  const site = app.config.siteUrl;
  if (!site || /^([a-z][a-z\d+.-]*:)?\/\//i.test(url)) return url;
  return `${site.replace(/\/+$/, '')}/${url.replace(/^\/+/, '')}`;
}

/** The URL without "http://" or "https://". */
export function stripHttpPrefix(url: string): string {
  return url.replace(/^https?:\/\//i, '');
}

/** Whether the URL starts with "http://" or "https://". */
export function isWebAddress(url: string): boolean {
  return /^https?:\/\//i.test(url);
}

/** Matches URLs with a scheme, except "javascript:". */
export const urlHasProtocolRegExp = /^(?!javascript)[a-z-]+:/i;

/**
 * Completes a URL that a user or server has entered: adds a missing scheme, or resolves a path relative to the app's
 * page.
 */
export function _normalizeUrl(url: string, encode = false): string {
  // Don't encode parts that are already encoded.
  const address = encode ? encodeURI(url).replace(/%25(?=[\da-f]{2})/gi, '%') : url;
  if (urlHasProtocolRegExp.test(address)) return address;
  const page = location.href.replace(/#.*/, '').replace('index.html', '');
  return address.startsWith('../') ? page + address : `http://${address}`;
}

/** Reads a complete address. Returns undefined if the text isn't one. */
export function parseUrl(text: string): URL | undefined {
  try {
    return new URL(text);
  } catch {
    return undefined;
  }
}

/** Resolves a link against the base URL of its page. */
export function resolveUrl(url: string, base: string): string {
  return new URL(url, new URL(base, document.baseURI)).href;
}

/** URL of a page in the server's own web client. The site's address can have a query. */
export function buildWebPageUrl(route = '', { isDesktop = true } = {}): string {
  const { siteUrl } = app.config;
  const getPage = () => location.origin + location.pathname;
  const url = new URL(isWebAddress(siteUrl) ? siteUrl : resolveUrl(siteUrl, getPage()));
  // Without this parameter, the server redirects phones to the app.
  if (isDesktop) url.searchParams.set('mobile', '0');
  url.hash = route;
  return url.href;
}

/** Whether a URL is on the user's server. Other servers must not get the user's tokens. */
export function isServerAddress(url: string): boolean {
  // On some phones, requests use another address of the server than links.
  return [app.config.siteUrl, app.api.serverUrl].some((base) => Boolean(base) && liesBelow(url, base));
}

function liesBelow(url: string, base: string): boolean {
  try {
    const [target, folder] = [url, `${base.replace(/\/+$/, '')}/`].map(
      (each) => new URL(each, document.baseURI),
    );
    return target?.origin === folder?.origin && Boolean(target?.pathname.startsWith(folder?.pathname ?? ' '));
  } catch {
    return false;
  }
}
