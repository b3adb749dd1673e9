import { app } from '../../framework/app';

export function isDirectionLTR(): boolean {
  return app.lang.direction !== 'rtl';
}

/** Whether the element takes part in the page's layout. */
export function isElVisible(element: HTMLElement | ArrayLike<HTMLElement> | null | undefined): boolean {
  const first = element instanceof HTMLElement ? element : element?.[0];
  return Boolean(first?.offsetParent);
}

/** Adds a script to the page unless it is there, and waits until it has run. */
export function loadScript(src: string): Promise<void> {
  if (Array.from(document.scripts).some((script) => script.getAttribute('src') === src))
    return Promise.resolve();
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.addEventListener('load', () => resolve());
    script.addEventListener('error', (event) => {
      // Left on the page, it would pass for loaded at the next try.
      script.remove();
      reject(event);
    });
    script.src = src;
    document.head.append(script);
  });
}

/** Waits until the browser has shown what was just drawn. Where nobody looks, there is nothing to wait for. */
export async function untilPainted(): Promise<void> {
  if (globalThis.document?.visibilityState !== 'visible') return;
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
}
