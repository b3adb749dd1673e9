import type { TouchScroller } from '../../ui/scrolling/touch-scroller';

/** Changes what stands above an item of a list without moving the item itself. */
export function keepInPlace(
  scroller: TouchScroller | undefined,
  findItem: () => Element | undefined,
  change: () => void,
): void {
  const before = findItem()?.getBoundingClientRect().top;
  change();
  const after = findItem()?.getBoundingClientRect().top;
  if (before === undefined || after === undefined || after === before) return;
  scroller?.scrollTo(0, scroller.position + after - before);
}
