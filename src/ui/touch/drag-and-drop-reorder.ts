import type { DomEvents } from '../../framework/components/element-owner';
import type { TarvoView } from '../tarvo-view';
import { Drag } from './drag';
import type { GestureStart } from './gestures';

/** A view that shows a list in the user's own order. */
export interface ReorderableView<Item> extends TarvoView {
  /** Disables dragging while true. */
  isLoading?: boolean;
  /** Saves the new order. The view renders again right after. */
  onItemsOrderChanged(items: Item[]): void;
}

export interface ReorderOptions<Item> {
  /**
   * Class of an entry. Each entry has its index as data value "index". The list starts with an empty slot, whose
   * index is -1.
   */
  item: string;
  /** Class of the layer over the list that contains the floating copy of the entry. */
  clone: string;
  /** Class of the element that scrolls. */
  scroll: string;
  view: ReorderableView<Item>;
  /** Returns the list in the shown order. */
  getItems(): Item[];
  /** Hides the strip that scrolls up while the list is at its top. */
  toggleScrollAreas?: boolean;
}

/** A key moves an entry right behind the entry at this distance. */
const STEPS: Record<string, number> = { ArrowUp: -2, ArrowDown: 1 };

/**
 * Lets the user reorder the list of a view: with a long tap on an entry and dragging, or with the button of class
 * "grip" in an entry, which drags immediately and moves the entry with the arrow keys. The view creates this object
 * with its properties and binds its events.
 */
export class DragAndDropReorder<Item> {
  readonly #options: ReorderOptions<Item>;
  #drag?: Drag;
  #scrollTop = 0;

  constructor(options: ReorderOptions<Item>) {
    this.#options = options;
    options.view.on('view:before:render', () => this.#endDrag());
    options.view.on('view:after:render', () => this.#afterRender());
    options.view.on('view:dispose', () => this.#endDrag());
  }

  /** DOM events that the view has to bind. */
  get events(): DomEvents {
    const { item } = this.#options;
    return {
      [`longTap .${item}`]: this.#onLongTap,
      [`pointerdown .${item} .grip`]: this.#onGrip,
      [`keydown .${item} .grip`]: this.#onKeyDown,
      // Otherwise the browser treats the movement as scrolling.
      touchmove: (event) => this.#drag && event.preventDefault(),
    };
  }

  readonly #onLongTap = (event: JQuery.TriggeredEvent): void => {
    event.preventDefault();
    this.#startDrag(event.currentTarget, (event.originalEvent as CustomEvent<GestureStart>).detail);
  };

  readonly #onGrip = ({ currentTarget, clientX = 0, clientY = 0 }: JQuery.TriggeredEvent): void => {
    this.#startDrag(currentTarget.closest(`.${this.#options.item}`), { x: clientX, y: clientY });
  };

  #startDrag(entry: HTMLElement, start: GestureStart): void {
    const { view, item, clone, scroll } = this.#options;
    if (this.#drag || view.isLoading) return;
    this.#drag = new Drag(view.el, entry, start, {
      layer: `.${clone}`,
      target: `.${item}`,
      // The dragged entry is already behind the one before it.
      canDrop: (target) => target !== entry && target.nextElementSibling !== entry,
      strips: [
        { strip: '.area--auto-scroll--top', scroller: `.${scroll}`, top: -3 },
        { strip: '.area--auto-scroll--bottom', scroller: `.${scroll}`, top: 3 },
      ],
      isVertical: true,
      activeClass: `${item}--active`,
      hoveredClass: `${item}--hovered`,
      onDrop: (target) => {
        this.#drag = undefined;
        if (target) this.#moveItem(getIndex(entry), getIndex(target));
      },
    });
  }

  #endDrag(): void {
    this.#drag?.end();
    this.#drag = undefined;
  }

  readonly #onKeyDown = (event: JQuery.KeyDownEvent): void => {
    const step = STEPS[event.key];
    if (!step) return;
    event.preventDefault();
    const { view, item } = this.#options;
    const index = getIndex(event.currentTarget.closest(`.${item}`));
    if (!this.#moveItem(index, index + step)) return;
    view.$(`.${item}[data-index="${index + Math.sign(step)}"] .grip`).trigger('focus');
  };

  /** Returns false when the entry stays where it is. */
  #moveItem(index: number, target: number): boolean {
    const { view, getItems } = this.#options;
    const items = getItems();
    const reordered = moveBehind(items, index, target);
    if (reordered === items) return false;
    view.onItemsOrderChanged(reordered);
    view.render();
    return true;
  }

  /** Takes the scroll position from scroll events. Reading it here would force a layout of the whole screen. */
  #afterRender(): void {
    const { view, scroll } = this.#options;
    const $scroller = view.$(`.${scroll}`);
    if (this.#scrollTop) $scroller.scrollTop(this.#scrollTop);
    $scroller.off('scroll.reorder').on('scroll.reorder', () => {
      this.#scrollTop = $scroller.scrollTop() ?? 0;
      this.#toggleTopStrip();
    });
    this.#toggleTopStrip();
  }

  #toggleTopStrip(): void {
    const { view, toggleScrollAreas } = this.#options;
    if (toggleScrollAreas) view.$('.area--auto-scroll--top').toggleClass('hide', this.#scrollTop <= 1);
  }
}

function getIndex({ dataset }: HTMLElement): number {
  return Number(dataset.index);
}

/**
 * Returns the list with an entry moved right behind another one, or to the start for the target -1. Returns the same
 * list when nothing changes.
 */
export function moveBehind<Item>(items: Item[], index: number, target: number): Item[] {
  const isMove = target !== index && target !== index - 1;
  if (!isMove || target < -1 || target >= items.length) return items;
  const others = items.filter((_, each) => each !== index);
  const place = target < index ? target + 1 : target;
  return [...others.slice(0, place), ...items.slice(index, index + 1), ...others.slice(place)];
}
