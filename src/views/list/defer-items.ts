const DEFERRED = 'list-item--deferred';
/** Up to this number, laying out all items at once isn't noticeable. */
const FEW = 40;
/** The widths of the lists when their items were measured. */
const widths = new WeakMap<HTMLElement, number>();

/**
 * Makes the browser leave out the items of a long list while they aren't visible. Otherwise whatever concerns the whole page
 * takes long, such as a dialog over it, or the return of the list. Each item keeps its height, so the list keeps its scroll
 * position.
 */
export function deferItems(list: HTMLElement): void {
  const items = [...list.querySelectorAll<HTMLElement>('.list-item')];
  if (items.length <= FEW) return;
  if (!widths.has(list)) new ResizeObserver(() => checkWidth(list)).observe(list);
  widths.set(list, list.clientWidth);
  const heights = items.map((item) => item.getBoundingClientRect().height);
  items.forEach((item, index) => {
    item.style.setProperty('--height', `${heights[index]}px`);
    item.classList.toggle(DEFERRED, Boolean(heights[index]));
  });
}

/**
 * Lays out all items of a list that has another width, because they have other heights than expected: the phone was
 * turned, or a tablet shows a record beside the list.
 */
export function checkWidth(list: HTMLElement): void {
  const width = widths.get(list);
  // A list that isn't on the page has no width.
  if (width === undefined || !list.clientWidth || width === list.clientWidth) return;
  for (const item of list.querySelectorAll(`.${DEFERRED}`)) item.classList.remove(DEFERRED);
}
