import { app } from '../../framework/app';

/**
 * Address of the proxy on the phone itself through which an iPhone's web view talks to servers, each with its
 * whole address behind this one; empty where none is needed.
 */
export function getProxyPrefix(): string {
  const { localProxyPort, localProxyCORSPrefix } = app.config;
  const isNeeded = app.platform.ios && hasMessageHandlers() && localProxyPort && localProxyCORSPrefix;
  return isNeeded ? `http://localhost:${localProxyPort}${localProxyCORSPrefix}` : '';
}

function hasMessageHandlers(): boolean {
  return Boolean(Object(Reflect.get(globalThis, 'webkit')).messageHandlers);
}
