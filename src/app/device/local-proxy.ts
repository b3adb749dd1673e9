import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

/** What only the page itself can open. */
const PAGE_OWN = /^(blob|data):/i;

/**
 * Address of the proxy on the phone itself through which an iPhone's web view talks to servers, each with its
 * whole address behind this one; empty where none is needed.
 */
export function getProxyPrefix(): string {
  const { localProxyPort, localProxyCORSPrefix } = app.config;
  const isNeeded = app.platform.ios && hasMessageHandlers() && localProxyPort && localProxyCORSPrefix;
  return isNeeded ? `${getProxyOrigin()}${localProxyCORSPrefix}` : '';
}

/** Sends every request of the page through the proxy, whoever makes it. */
export function routeRequestsThroughProxy(): void {
  const prefix = getProxyPrefix();
  if (!prefix) return;
  const { open } = XMLHttpRequest.prototype;
  XMLHttpRequest.prototype.open = function (method: string, url: string | URL, ...rest: unknown[]) {
    // `open` has two forms, and both take what comes after the address as it is.
    Reflect.apply(open, this, [method, toProxyAddress(String(url), prefix), ...rest]);
  };
  const { fetch } = window;
  window.fetch = (input, options) =>
    fetch(typeof input === 'string' ? toProxyAddress(input, prefix) : input, options);
}

/** The address by which the proxy finds a server, or a file of the app. */
export function toProxyAddress(url: string, prefix: string): string {
  if (!url || url.startsWith(prefix) || PAGE_OWN.test(url)) return url;
  const [, path] = url.match(/^file:\/\/\/?(.*)/s) ?? [];
  return path === undefined ? `${prefix}${url}` : `${getProxyOrigin()}/${path}`;
}

function getProxyOrigin(): string {
  return `http://localhost:${app.config.localProxyPort}`;
}

function hasMessageHandlers(): boolean {
  return Boolean(membersOf(Reflect.get(globalThis, 'webkit')).messageHandlers);
}
