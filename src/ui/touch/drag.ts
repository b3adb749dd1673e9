import type { GestureStart } from './gestures';

/** Class names in the markup of a list whose entries can be dragged. */
export interface DragArea {
  /** An entry. It carries its place in the list as data value "index"; an empty slot with -1 stands first. */
  item: string;
  /** The layer over the list that receives the floating copy of the entry. */
  clone: string;
  /** The element that scrolls. */
  scroll: string;
}

/** Strips over the ends of the list that scroll it while the finger rests on them: class and pixels a step. */
const SCROLL_STRIPS = { 'area--auto-scroll--top': -3, 'area--auto-scroll--bottom': 3 };
const SCROLL_DELAY = 200;
const SCROLL_STEP_TIME = 16;

/** An entry of a list on its way to another place: a copy of it follows the finger. */
export class Drag {
  readonly #root: HTMLElement;
  readonly #item: HTMLElement;
  readonly #area: DragArea;
  readonly #clone: HTMLElement;
  /** From the top of the clone's layer to the finger, when the clone lies over its entry. */
  readonly #grip: number;
  #hovered: HTMLElement | null = null;
  #scrolling?: ReturnType<typeof setTimeout>;

  constructor(root: HTMLElement, item: HTMLElement, area: DragArea, start: GestureStart) {
    this.#root = root;
    this.#item = item;
    this.#area = area;
    this.#clone = item.cloneNode(true) as HTMLElement;
    const box = item.getBoundingClientRect();
    const layer = this.#find(area.clone);
    const origin = layer?.getBoundingClientRect() ?? box;
    this.#grip = start.y - box.top + origin.top;
    // What is under the finger shall be the list, not the copy.
    this.#clone.inert = true;
    this.#clone.style.cssText = `inset: 0 auto auto ${box.left - origin.left}px; position: absolute; width: ${box.width}px`;
    layer?.append(this.#clone);
    this.#mark(true);
    this.move(start.x, start.y);
  }

  move(x: number, y: number): void {
    this.#clone.style.transform = `translate3d(0, ${y - this.#grip}px, 0)`;
    const strips = Object.keys(SCROLL_STRIPS).map((name) => `.${name}`);
    const hovered = document
      .elementFromPoint(x, y)
      ?.closest<HTMLElement>([`.${this.#area.item}`, ...strips].join());
    if (hovered !== this.#hovered) this.#hover(hovered ?? null);
  }

  /** Puts the copy away. Gives the index of the entry behind which the dragged one was dropped, if it was. */
  end(): number | undefined {
    const target = this.#hovered;
    this.#hover(null);
    this.#mark(false);
    this.#clone.remove();
    return target && this.#canDropBehind(target) ? Number(target.dataset.index) : undefined;
  }

  #hover(element: HTMLElement | null): void {
    clearInterval(this.#scrolling);
    const className = `${this.#area.item}--hovered`;
    this.#hovered?.classList.remove(className);
    this.#hovered = element;
    if (!element) return;
    if (this.#canDropBehind(element)) element.classList.add(className);
    const [, step] = Object.entries(SCROLL_STRIPS).find(([name]) => element.classList.contains(name)) ?? [];
    if (step) this.#scrolling = setTimeout(() => this.#scroll(step), SCROLL_DELAY);
  }

  /** Behind the entry before it, the dragged one already is. */
  #canDropBehind(element: HTMLElement): boolean {
    const isItem = element.classList.contains(this.#area.item);
    return isItem && element !== this.#item && element.nextElementSibling !== this.#item;
  }

  #scroll(step: number): void {
    const scroller = this.#find(this.#area.scroll);
    this.#scrolling = setInterval(() => scroller?.scrollBy(0, step), SCROLL_STEP_TIME);
  }

  #mark(isDragged: boolean): void {
    this.#item.classList.toggle(`${this.#area.item}--active`, isDragged);
    this.#find('area--draggable')?.classList.toggle('area--draggable--active', isDragged);
  }

  #find(className: string): HTMLElement | null {
    return this.#root.querySelector<HTMLElement>(`.${className}`);
  }
}
