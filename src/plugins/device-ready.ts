import { hasNativeBridge } from './native-bridge';

/** Waits until the phone's services can be used; in a plain browser, until the page is complete. */
export function deviceReady(): Promise<void> {
  return new Promise((resolve) => {
    if (hasNativeBridge()) document.addEventListener('deviceready', () => resolve(), { once: true });
    else if (document.readyState === 'complete') resolve();
    else window.addEventListener('load', () => resolve(), { once: true });
  });
}
