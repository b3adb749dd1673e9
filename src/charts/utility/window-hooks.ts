/**
 * Measures the window and manages callbacks for resizing and printing. `printing` maps each print
 * callback to the listener that wraps it, because `unResizeOnPrint` can only remove the very
 * function that was added.
 */
const printing = new Map<() => void, (event: MediaQueryListEvent) => void>();

/** Returns the size of the window, as far as the page knows it. */
export function windowSize(): { width: number; height: number } {
  const { innerWidth: width, innerHeight: height } = window;
  if (width && height) return { width, height };
  const isStandard = document.compatMode === 'CSS1Compat';
  const measured = [document.body, ...(isStandard ? [document.documentElement] : [])].find(
    ({ offsetWidth }) => offsetWidth,
  );
  return { width: measured?.offsetWidth ?? 640, height: measured?.offsetHeight ?? 480 };
}

export const windowResize = (callback: () => void) => window.addEventListener('resize', callback, true);

/**
 * The capture flag must match the one in `windowResize`, or the listener stays.
 */
export const windowUnResize = (callback: () => void) => window.removeEventListener('resize', callback, true);

/** Calls back before the page is printed. */
export function resizeOnPrint(callback: () => void): void {
  if (printing.has(callback)) return;
  // The query also changes when printing ends. `matches` is false then, so the callback doesn't
  // run.
  const listener = ({ matches }: MediaQueryListEvent) => matches && callback();
  printing.set(callback, listener);
  window.matchMedia('print').addEventListener('change', listener);
}

export function unResizeOnPrint(callback: () => void): void {
  const listener = printing.get(callback);
  if (listener) window.matchMedia('print').removeEventListener('change', listener);
  printing.delete(callback);
}
