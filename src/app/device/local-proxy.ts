import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

/** Addresses that only the page itself can open. */
const PAGE_OWN = /^(blob|data):/i;

/**
 * Returns the address of the local proxy that an iPhone's web view needs to reach servers. The full server address is
 * appended to it. Empty on devices that need no proxy.
 */
export function getProxyPrefix(): string {
  const { localProxyPort, localProxyCORSPrefix } = app.config;
  const isNeeded = app.platform.ios && hasMessageHandlers() && localProxyPort && localProxyCORSPrefix;
  return isNeeded ? `${getProxyOrigin()}${localProxyCORSPrefix}` : '';
}

/** Routes all requests of the page through the proxy, including those of libraries. */
export function routeRequestsThroughProxy(): void {
  const prefix = getProxyPrefix();
  if (!prefix) return;
  const { open } = XMLHttpRequest.prototype;
  XMLHttpRequest.prototype.open = function (method: string, url: string | URL, ...rest: unknown[]) {
    // `open` has two signatures. Both take the arguments after the address unchanged.
    Reflect.apply(open, this, [method, toProxyAddress(String(url), prefix), ...rest]);
  };
  const { fetch } = window;
  window.fetch = (input, options) =>
    fetch(typeof input === 'string' ? toProxyAddress(input, prefix) : input, options);
}

/**
 * Converts the address of a server, or of a file of the app, to its address behind the proxy. What stands before the last folder
 * of the prefix is a secret between the app and the proxy, so it is part of all addresses.
 */
export function toProxyAddress(url: string, prefix: string): string {
  if (!url || url.startsWith(prefix) || PAGE_OWN.test(url)) return url;
  const [, path] = url.match(/^file:\/\/\/?(.*)/s) ?? [];
  return path === undefined ? `${prefix}${url}` : `${new URL('..', prefix)}${path}`;
}

function getProxyOrigin(): string {
  return `http://localhost:${app.config.localProxyPort}`;
}

function hasMessageHandlers(): boolean {
  return Boolean(membersOf(Reflect.get(globalThis, 'webkit')).messageHandlers);
}
