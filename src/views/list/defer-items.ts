import { membersOf } from '../../framework/utils/members';

const DEFERRED = 'list-item--deferred';
/** So many items are laid out at once without anybody noticing. */
const FEW = 40;

/**
 * Has the browser lay out the items of a list that returns to the page only as they come into sight: all at once take
 * long. Until then each keeps its height, and so the list its place.
 */
export function deferItems(list: HTMLElement): void {
  const items = [...list.querySelectorAll<HTMLElement>('.list-item')];
  if (items.length <= FEW) return;
  const heights = items.map((item) => item.getBoundingClientRect().height);
  items.forEach((item, index) => {
    item.style.setProperty('--height', `${heights[index]}px`);
    item.classList.toggle(DEFERRED, Boolean(heights[index]));
  });
}

/** An item in sight is one like any other again: a deferred one would cut off its menu. */
export function showDeferredItem({ originalEvent, target }: JQuery.TriggeredEvent): void {
  const { skipped } = membersOf(originalEvent);
  if (!skipped) showItem(target);
}

/** Has the browser lay the item out, in sight or not. */
export function showItem(item: Element): void {
  item.classList.remove(DEFERRED);
}
