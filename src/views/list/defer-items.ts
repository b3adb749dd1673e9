const DEFERRED = 'list-item--deferred';
/** Up to this number, laying out all items at once isn't noticeable. */
const FEW = 40;
/** The widths of the lists when their items were measured. */
const widths = new WeakMap<HTMLElement, number>();

/**
 * Makes the browser lay out the items of a list only when they become visible, because laying out all of them takes
 * long when the list returns to the page. Until then, each item keeps its height, so the list keeps its scroll
 * position.
 */
export function deferItems(list: HTMLElement): void {
  const items = [...list.querySelectorAll<HTMLElement>('.list-item')];
  if (items.length <= FEW) return;
  widths.set(list, list.clientWidth);
  const heights = items.map((item) => item.getBoundingClientRect().height);
  items.forEach((item, index) => {
    item.style.setProperty('--height', `${heights[index]}px`);
    item.classList.toggle(DEFERRED, Boolean(heights[index]));
  });
}

/**
 * Lays out all items of a list that returns with another width, because they have other heights than expected. On a
 * tablet, the pane of a list becomes narrower for a record before the list leaves.
 */
export function checkWidth(list: HTMLElement): void {
  const width = widths.get(list);
  if (width === undefined || width === list.clientWidth) return;
  for (const item of list.querySelectorAll(`.${DEFERRED}`)) item.classList.remove(DEFERRED);
}
