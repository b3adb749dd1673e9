import { debounce, minBy } from 'lodash-es';

export interface SliderSettings {
  /** Class of the element that holds the pages. */
  wrapperClass: string;
  /** Class of a page. */
  slideClass: string;
  /** Pixels between two pages. */
  spaceBetween?: number;
}

export interface SliderOptions extends SliderSettings {
  /** Whether a touch that starts now may turn the pages. */
  canSwipe?: () => boolean;
  /** Called with true when a swipe starts, and with false when it ends. */
  onSwipe?: (isSwiping: boolean) => void;
  /** Called when the pages come to rest at this index. */
  onRest?: (index: number) => void;
}

/** Milliseconds without a scroll event after which the pages count as resting. */
const REST = 100;

/** Lays out the pages of an element side by side. The user turns them with the browser's native scrolling. */
export class Slider {
  readonly #el: HTMLElement;
  readonly #options: SliderOptions;
  readonly #listeners = new AbortController();
  readonly #end = debounce(() => {
    this.#options.onSwipe?.(false);
    // Pages that are no longer on screen all report the same position.
    if (this.#el.clientWidth) this.#options.onRest?.(this.activeIndex);
  }, REST);
  #isTouched = false;

  constructor(el: HTMLElement, options: SliderOptions) {
    this.#el = el;
    this.#options = options;
    const wrapper = el.querySelector<HTMLElement>(`.${options.wrapperClass}`);
    wrapper?.classList.add('slider__wrapper');
    wrapper?.style.setProperty('--slide-gap', `${options.spaceBetween ?? 0}px`);
    el.classList.add('slider');
    const { signal } = this.#listeners;
    el.addEventListener('touchstart', () => this.#touch(true), { passive: true, signal });
    el.addEventListener('touchend', () => this.#touch(false), { signal });
    el.addEventListener('touchcancel', () => this.#touch(false), { signal });
    el.addEventListener('scroll', this.#onScroll, { passive: true, signal });
  }

  get #slides(): HTMLElement[] {
    return [...this.#el.querySelectorAll<HTMLElement>(`.${this.#options.slideClass}`)];
  }

  /** The scroll position that shows this page. */
  #getPosition(slide?: HTMLElement): number {
    return (slide?.offsetLeft ?? 0) - (this.#slides[0]?.offsetLeft ?? 0);
  }

  /** Index of the visible page. */
  get activeIndex(): number {
    const slides = this.#slides;
    const nearest = minBy(slides, (slide) => Math.abs(this.#getPosition(slide) - this.#el.scrollLeft));
    return nearest ? slides.indexOf(nearest) : 0;
  }

  slideTo(index: number, isAnimated = true): void {
    const left = this.#getPosition(this.#slides[index]);
    this.#el.scrollTo({ left, behavior: isAnimated ? 'smooth' : 'instant' });
  }

  #touch(isTouched: boolean): void {
    this.#isTouched = isTouched;
    const isLocked = isTouched && this.#options.canSwipe?.() === false;
    this.#el.classList.toggle('slider--locked', isLocked);
  }

  readonly #onScroll = (): void => {
    if (this.#isTouched) this.#options.onSwipe?.(true);
    this.#end();
  };

  destroy(): void {
    this.#listeners.abort();
    this.#end.cancel();
    // The pages can be removed while they still move.
    this.#options.onSwipe?.(false);
    this.#el.classList.remove('slider', 'slider--locked');
  }
}
