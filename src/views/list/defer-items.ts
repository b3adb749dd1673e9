const DEFERRED = 'list-item--deferred';
/** Up to this number, laying out all items at once isn't noticeable. */
const FEW = 40;

/**
 * Makes the browser lay out the items of a list only when they become visible, because laying out all of them takes
 * long when the list returns to the page. Until then, each item keeps its height, so the list keeps its scroll
 * position.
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
