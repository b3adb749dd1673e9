import { app } from '../../framework/app';

export function isDirectionLTR(): boolean {
  return app.lang.direction !== 'rtl';
}

/** Returns whether the element is visible in the page's layout. */
export function isElVisible(element: HTMLElement | ArrayLike<HTMLElement> | null | undefined): boolean {
  const first = element instanceof HTMLElement ? element : element?.[0];
  return Boolean(first?.offsetParent);
}

/** Adds a script to the page, unless it is already there. Resolves once it has run. */
export function loadScript(src: string): Promise<void> {
  if (Array.from(document.scripts).some((script) => script.getAttribute('src') === src))
    return Promise.resolve();
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.addEventListener('load', () => resolve());
    script.addEventListener('error', (event) => {
      // Otherwise the next attempt would treat the script as loaded.
      script.remove();
      reject(event);
    });
    script.src = src;
    document.head.append(script);
  });
}

/** Waits until the browser has painted the latest changes. Returns at once if the page isn't visible. */
export async function untilPainted(): Promise<void> {
  if (globalThis.document?.visibilityState !== 'visible') return;
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
}

/**
 * Waits until the browser has painted the latest changes and has nothing more urgent to do, or until the timeout in
 * milliseconds after that. Returns at once if the page isn't visible.
 */
export async function untilIdle(options?: IdleRequestOptions): Promise<void> {
  // The browser also counts as idle while it waits for the next frame. Work would delay what the user is waiting for.
  await untilPainted();
  if (globalThis.document?.visibilityState !== 'visible') return;
  await new Promise<unknown>((resolve) => {
    // Safari has no idle callbacks.
    if (window.requestIdleCallback) window.requestIdleCallback(resolve, options);
    else setTimeout(resolve, 200);
  });
}
