import type { TarvoView } from '../tarvo-view';

/** A view that shows a list in the user's own order. */
export interface ReorderableView<Item> extends TarvoView {
  /** Keeps the new order; the view is drawn again right after. */
  onItemsOrderChanged(items: Item[]): void;
}

export interface ReorderOptions<Item> {
  view: ReorderableView<Item>;
  /** The list as the view shows it now. */
  getItems(): Item[];
  selectors: ReorderSelectors;
  /** Hides the upper strip that scrolls the list while the list is at its top. */
  toggleScrollAreas?: boolean;
}

/** Class names in the view's markup. */
export interface ReorderSelectors {
  /** An entry. It carries its place in the list as data value "index"; an empty one with -1 stands first. */
  item: string;
  /** Where the floating copy of the dragged entry goes. */
  areaClone: string;
  /** What scrolls. */
  autoScroll: string;
}

/** Lets the user reorder the list of a view: by a long tap and dragging, or with the arrow keys on a handle. */
export function dragAndDropReorder<Item>(_options: ReorderOptions<Item>): void {}
