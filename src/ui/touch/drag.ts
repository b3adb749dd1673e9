import type { GestureStart } from './gestures';

/**
 * A strip at the edge of a scrolling element. Scrolling continues while the finger rests there. Speed in pixels per
 * step.
 */
interface ScrollStrip {
  strip: string;
  scroller: string;
  left?: number;
  top?: number;
}

/** Defines what can be dragged where. All selectors are relative to the root. */
export interface DragRules {
  /** The layer that contains the floating copy. */
  layer: string;
  /** The elements on which the copy can be dropped ... */
  target: string;
  /** ... unless this returns false for one of them. */
  canDrop?(target: HTMLElement): boolean;
  strips: ScrollStrip[];
  /** Restricts the copy to vertical movement. */
  isVertical?: boolean;
  /** Class of the element while it is dragged, and of the target while the finger is over it. */
  activeClass: string;
  hoveredClass: string;
  /** Called when the user lifts the finger. */
  onDrop(target?: HTMLElement): void;
}

const SCROLL_DELAY = 200;
const SCROLL_STEP_TIME = 16;

/** A drag in progress. A copy of the element follows the finger until the user lifts it. */
export class Drag {
  readonly #root: HTMLElement;
  readonly #item: HTMLElement;
  readonly #rules: DragRules;
  readonly #start: GestureStart;
  readonly #clone: HTMLElement;
  readonly #touch = new AbortController();
  #hovered?: HTMLElement;
  #scrolling?: ReturnType<typeof setTimeout>;

  constructor(root: HTMLElement, item: HTMLElement, start: GestureStart, rules: DragRules) {
    this.#root = root;
    this.#item = item;
    this.#start = start;
    this.#rules = rules;
    this.#clone = item.cloneNode(true) as HTMLElement;
    this.#placeClone();
    this.#mark(true);
    this.#move(start);
    const options = { signal: this.#touch.signal };
    document.addEventListener('pointermove', ({ clientX: x, clientY: y }) => this.#move({ x, y }), options);
    document.addEventListener('pointerup', () => this.#drop(), options);
    document.addEventListener('pointercancel', () => this.#drop(), options);
  }

  /** Places the copy over the original. The copy ignores touches, so that the page below receives them. */
  #placeClone(): void {
    const layer = this.#root.querySelector(this.#rules.layer);
    const box = this.#item.getBoundingClientRect();
    const origin = layer?.getBoundingClientRect() ?? box;
    const place = `${box.top - origin.top}px auto auto ${box.left - origin.left}px`;
    this.#clone.inert = true;
    this.#clone.style.cssText = `inset: ${place}; position: absolute; width: ${box.width}px`;
    layer?.append(this.#clone);
  }

  #move({ x, y }: GestureStart): void {
    const { isVertical, target, strips } = this.#rules;
    const left = isVertical ? 0 : x - this.#start.x;
    this.#clone.style.transform = `translate3d(${left}px, ${y - this.#start.y}px, 0)`;
    const places = [target, ...strips.map(({ strip }) => strip)].join();
    const hovered = document.elementFromPoint(x, y)?.closest<HTMLElement>(places) ?? undefined;
    if (hovered !== this.#hovered) this.#hover(hovered);
  }

  #hover(element?: HTMLElement): void {
    clearInterval(this.#scrolling);
    const { hoveredClass, strips } = this.#rules;
    this.#hovered?.classList.remove(hoveredClass);
    this.#hovered = element;
    if (!element) return;
    if (this.#isTarget(element)) element.classList.add(hoveredClass);
    const found = strips.find(({ strip }) => element.matches(strip));
    if (found) this.#scrolling = setTimeout(() => this.#scroll(found), SCROLL_DELAY);
  }

  #isTarget(element: HTMLElement): boolean {
    const { target, canDrop } = this.#rules;
    return element.matches(target) && canDrop?.(element) !== false;
  }

  #scroll({ scroller, left = 0, top = 0 }: ScrollStrip): void {
    const element = this.#root.querySelector(scroller);
    this.#scrolling = setInterval(() => element?.scrollBy(left, top), SCROLL_STEP_TIME);
  }

  #mark(isDragged: boolean): void {
    this.#item.classList.toggle(this.#rules.activeClass, isDragged);
    this.#root.querySelector('.area--draggable')?.classList.toggle('area--draggable--active', isDragged);
  }

  #drop(): void {
    const target = this.#hovered;
    this.end();
    this.#rules.onDrop(target && this.#isTarget(target) ? target : undefined);
  }

  /** Cancels the drag and restores everything. */
  end(): void {
    this.#touch.abort();
    this.#hover();
    this.#mark(false);
    this.#clone.remove();
  }
}
