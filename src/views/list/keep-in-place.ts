import type { TarvoView } from '../../ui/tarvo-view';

/**
 * Changes the content above a list item without moving the item. If the list can't scroll up far enough, it gets extra
 * space at the top until the next change, unless `canAddRoom` is false.
 */
export function keepInPlace(
  { el, scroll }: Pick<TarvoView, 'el' | 'scroll'>,
  findItem: () => Element | undefined,
  change: () => void,
  { canAddRoom = true } = {},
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
  if (canAddRoom && missing >= 1) setRoom(`${missing}px`);
}
