import { debounce } from 'lodash-es';

/** The callbacks of a scroller. */
export interface ScrollerOptions {
  onScroll?: (position: number) => void;
  /** Called when scrolling stops. */
  onScrollEnd?: (position: number) => void;
  /** Called once each time the user reaches the start or the end of the content. */
  onReachTop?: () => void;
  onReachBottom?: () => void;
}

/** Remaining distance in pixels at which an edge counts as reached. */
const NEAR = 4;
/** Milliseconds without a scroll event after which scrolling counts as stopped. */
const REST = 100;

/** Scrolls the content of an element vertically, with native scrolling. */
export class TouchScroller {
  readonly el: HTMLElement;
  readonly #options: ScrollerOptions;
  readonly #resizes = new ResizeObserver(() => this.reflow());
  readonly #tellEnd = debounce(() => this.#options.onScrollEnd?.(this.position), REST);
  #isAtTop = true;
  #isAtBottom = true;

  constructor(el: HTMLElement, options: ScrollerOptions = {}) {
    this.el = el;
    this.#options = options;
    el.addEventListener('scroll', this.#onScroll, { passive: true });
    for (const part of [el, ...el.children]) this.#resizes.observe(part);
  }

  /** Unlike `position`, this doesn't make the browser lay out the page. */
  get isAtTop(): boolean {
    return this.#isAtTop;
  }

  get position(): number {
    return this.el.scrollTop;
  }

  get maxPosition(): number {
    return this.contentHeight - this.visibleHeight;
  }

  get visibleHeight(): number {
    return this.el.clientHeight;
  }

  get contentHeight(): number {
    return this.el.scrollHeight;
  }

  scrollTo(x: number, y: number, isAnimated = false): void {
    this.el.scrollTo({ left: x, top: y, behavior: isAnimated ? 'smooth' : 'instant' });
  }

  /** Adapts to a new size. Content that has grown has a new end to reach. */
  reflow(): void {
    this.#isAtTop = this.position <= NEAR;
    this.#isAtBottom = this.position >= this.maxPosition - NEAR;
  }

  readonly #onScroll = (): void => {
    // The event may arrive after the content has left the page, where its position is always 0.
    if (!this.visibleHeight) return;
    const [wasAtTop, wasAtBottom] = [this.#isAtTop, this.#isAtBottom];
    this.reflow();
    this.#options.onScroll?.(this.position);
    this.#tellEnd();
    if (this.#isAtTop && !wasAtTop) this.#options.onReachTop?.();
    if (this.#isAtBottom && !wasAtBottom) this.#options.onReachBottom?.();
  };

  destroy(): void {
    this.el.removeEventListener('scroll', this.#onScroll);
    this.#resizes.disconnect();
    this.#tellEnd.cancel();
  }
}
