import { hasNativeBridge } from './native-bridge';

/** Resolves when the phone's services are available; in a browser, when the page is loaded. */
export function deviceReady(): Promise<void> {
  return new Promise((resolve) => {
    if (hasNativeBridge()) document.addEventListener('deviceready', () => resolve(), { once: true });
    else if (document.readyState === 'complete') resolve();
    else window.addEventListener('load', () => resolve(), { once: true });
  });
}
