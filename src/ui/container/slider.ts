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
  /** Whether a finger that comes down now may turn the pages. */
  canSwipe?: () => boolean;
  /** A finger turns the pages, and then no longer. */
  onSwipe?: (isSwiping: boolean) => void;
  /** The pages have come to rest at this one. */
  onRest?: (index: number) => void;
}

/** The movement has come to rest after this time without a step, in milliseconds. */
const REST = 100;

/** Lays the pages of an element side by side, to be turned with the browser's own scrolling. */
export class Slider {
  readonly #el: HTMLElement;
  readonly #options: SliderOptions;
  readonly #listeners = new AbortController();
  readonly #end = debounce(() => {
    this.#options.onSwipe?.(false);
    // Pages that have left the screen meanwhile all lie at the same place.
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

  /** How far the pages are turned to have this one in sight; leftwards that is a negative number. */
  #getPosition(slide?: HTMLElement): number {
    return (slide?.offsetLeft ?? 0) - (this.#slides[0]?.offsetLeft ?? 0);
  }

  /** The page in sight. */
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
    // The pages can go while they still move.
    this.#options.onSwipe?.(false);
    this.#el.classList.remove('slider', 'slider--locked');
  }
}
