import { debounce } from 'lodash-es';

/** What a scroller tells its owner. */
export interface ScrollerOptions {
  onScroll?: (position: number) => void;
  /** The movement has come to rest. */
  onScrollEnd?: (position: number) => void;
  /** The user has come to the beginning or the end of the content. Called once for each arrival. */
  onReachTop?: () => void;
  onReachBottom?: () => void;
}

/** An edge is reached when no more than this is left to scroll, in pixels. */
const NEAR = 4;
/** The movement has come to rest after this time without a step, in milliseconds. */
const REST = 100;

/** Scrolls the content of an element up and down, the browser's own way. */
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

  /** Takes note of a new size: content that has grown has a new end to arrive at. */
  reflow(): void {
    this.#isAtTop = this.position <= NEAR;
    this.#isAtBottom = this.position >= this.maxPosition - NEAR;
  }

  readonly #onScroll = (): void => {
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
