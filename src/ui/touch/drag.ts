import type { GestureStart } from './gestures';

/** A strip at the edge of something that scrolls: it goes on while the finger rests there. Pixels a step. */
interface ScrollStrip {
  strip: string;
  scroller: string;
  left?: number;
  top?: number;
}

/** What decides where things go when they are dragged. All selectors look inside the root. */
export interface DragRules {
  /** The layer that receives the floating copy. */
  layer: string;
  /** What the copy can be dropped on ... */
  target: string;
  /** ... when nothing speaks against this one. */
  canDrop?(target: HTMLElement): boolean;
  strips: ScrollStrip[];
  /** The copy leaves its column for nothing. */
  isVertical?: boolean;
  /** Class of the thing while it is dragged, and of the target while the finger is over it. */
  activeClass: string;
  hoveredClass: string;
  /** The finger is lifted. */
  onDrop(target?: HTMLElement): void;
}

const SCROLL_DELAY = 200;
const SCROLL_STEP_TIME = 16;

/** Something on its way to another place: a copy of it follows the finger until that is lifted. */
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

  /** The copy lies over the original. What is under the finger shall be the page, not the copy. */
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

  /** Gives the drag up: everything is as it was. */
  end(): void {
    this.#touch.abort();
    this.#hover();
    this.#mark(false);
    this.#clone.remove();
  }
}
