import type { TarvoView } from '../../ui/tarvo-view';

/**
 * Changes what stands above an item of a list without moving the item itself. A list that can't be scrolled so far up
 * gets room at its beginning instead, until the next change.
 */
export function keepInPlace(
  { el, scroll }: Pick<TarvoView, 'el' | 'scroll'>,
  findItem: () => Element | undefined,
  change: () => void,
): void {
  const before = findItem()?.getBoundingClientRect().top;
  change();
  if (before === undefined || !scroll) return;
  const getShift = () => (findItem()?.getBoundingClientRect().top ?? before) - before;
  const setRoom = (room: string) =>
    el.querySelector<HTMLElement>(':scope > .listing')?.style.setProperty('padding-block-start', room);
  setRoom('');
  const shift = getShift();
  if (!shift) return;
  scroll.scrollTo(0, scroll.position + shift);
  const missing = -getShift();
  if (missing >= 1) setRoom(`${missing}px`);
}
