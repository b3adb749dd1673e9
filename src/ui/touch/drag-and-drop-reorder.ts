import type { DomEvents } from '../../framework/components/element-owner';
import type { TarvoView } from '../tarvo-view';
import { Drag, type DragArea } from './drag';
import type { GestureStart } from './gestures';

/** A view that shows a list in the user's own order. */
export interface ReorderableView<Item> extends TarvoView {
  /** While it is set, nothing can be dragged. */
  isLoading?: boolean;
  /** Keeps the new order; the view is drawn again right after. */
  onItemsOrderChanged(items: Item[]): void;
}

export interface ReorderOptions<Item> extends DragArea {
  view: ReorderableView<Item>;
  /** The list as the view shows it. */
  getItems(): Item[];
  /** Takes the strip that scrolls up away while the list is at its top. */
  toggleScrollAreas?: boolean;
}

/** How far behind its place an entry goes with a key. */
const STEPS: Record<string, number> = { ArrowUp: -2, ArrowDown: 1 };

/**
 * Lets the user put the list of a view in another order: by a long tap on an entry and dragging, or by the button of
 * class "grip" in an entry, which drags at once and moves the entry with the arrow keys. The view makes this with its
 * members and binds its events.
 */
export class DragAndDropReorder<Item> {
  readonly #options: ReorderOptions<Item>;
  #drag?: Drag;
  #touch = new AbortController();
  #scrollTop = 0;

  constructor(options: ReorderOptions<Item>) {
    this.#options = options;
    options.view.on('view:before:render', () => this.#beforeRender());
    options.view.on('view:after:render', () => this.#afterRender());
    options.view.on('view:dispose', () => this.#endDrag());
  }

  /** DOM events for the view. */
  get events(): DomEvents {
    const { item } = this.#options;
    return {
      [`longTap .${item}`]: this.#onLongTap,
      [`pointerdown .${item} .grip`]: this.#onGrip,
      [`keydown .${item} .grip`]: this.#onKeyDown,
      // Else the browser takes the finger's move for scrolling.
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

  #startDrag(item: HTMLElement, start: GestureStart): void {
    if (this.#drag || this.#options.view.isLoading) return;
    const drag = new Drag(this.#options.view.el, item, this.#options, start);
    const touch = new AbortController();
    const drop = () => {
      const target = this.#endDrag();
      if (target !== undefined) this.#moveItem(getIndex(item), target);
    };
    document.addEventListener('pointermove', ({ clientX, clientY }) => drag.move(clientX, clientY), touch);
    document.addEventListener('pointerup', drop, touch);
    document.addEventListener('pointercancel', drop, touch);
    [this.#drag, this.#touch] = [drag, touch];
  }

  /** Gives the index of the entry behind which the dragged one was dropped, if it was. */
  #endDrag(): number | undefined {
    if (!this.#drag) return undefined;
    const target = this.#drag.end();
    this.#drag = undefined;
    this.#touch.abort();
    return target;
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

  /** False when the entry stays where it is. */
  #moveItem(index: number, target: number): boolean {
    const { view, getItems } = this.#options;
    const items = getItems();
    const reordered = moveBehind(items, index, target);
    if (reordered === items) return false;
    view.onItemsOrderChanged(reordered);
    view.render();
    return true;
  }

  get #$scroller(): JQuery {
    return this.#options.view.$(`.${this.#options.scroll}`);
  }

  #beforeRender(): void {
    this.#endDrag();
    this.#scrollTop = this.#$scroller.scrollTop() ?? 0;
  }

  #afterRender(): void {
    const { view, toggleScrollAreas } = this.#options;
    const $scroller = this.#$scroller.scrollTop(this.#scrollTop);
    if (!toggleScrollAreas) return;
    const toggleTopStrip = () =>
      view.$('.area--auto-scroll--top').toggleClass('hide', Number($scroller.scrollTop()) <= 1);
    $scroller.off('scroll.reorder').on('scroll.reorder', toggleTopStrip);
    toggleTopStrip();
  }
}

function getIndex({ dataset }: HTMLElement): number {
  return Number(dataset.index);
}

/** The list with an entry right behind another, or first for the target -1; the same list when nothing changes. */
export function moveBehind<Item>(items: Item[], index: number, target: number): Item[] {
  const isMove = target !== index && target !== index - 1;
  if (!isMove || target < -1 || target >= items.length) return items;
  const others = items.filter((_, each) => each !== index);
  const place = target < index ? target + 1 : target;
  return [...others.slice(0, place), ...items.slice(index, index + 1), ...others.slice(place)];
}
