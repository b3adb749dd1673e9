import { app } from '../app';

/** An address that the server gave, made absolute against the site's address. */
export function buildUrl(url: string): string {
  const site = app.config.siteUrl;
  if (!site || /^([a-z][a-z\d+.-]*:)?\/\//i.test(url)) return url;
  return `${site.replace(/\/+$/, '')}/${url.replace(/^\/+/, '')}`;
}

/** The address without its "http://" or "https://". */
export function stripHttpPrefix(url: string): string {
  return url.replace(/^https?:\/\//i, '');
}

/** Whether an address says that it is one of the web, and how to connect to it. */
export function isWebAddress(url: string): boolean {
  return /^https?:\/\//i.test(url);
}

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

/** Address of the server's own web pages, with the place to open there. The site's address can have a query. */
export function buildWebPageUrl(route = '', { isDesktop = true } = {}): string {
  const { siteUrl } = app.config;
  const getPage = () => location.origin + location.pathname;
  const url = new URL(isWebAddress(siteUrl) ? siteUrl : resolveUrl(siteUrl, getPage()));
  // Otherwise the server leads phones back to the app.
  if (isDesktop) url.searchParams.set('mobile', '0');
  url.hash = route;
  return url.href;
}

/** Whether an address lies on the server that the user works with. No other one may get the user's tokens. */
export function isServerAddress(url: string): boolean {
  // On some phones requests take another way to the server than links.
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
