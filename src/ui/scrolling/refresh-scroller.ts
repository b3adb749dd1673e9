import { PullGesture } from './pull-gesture';
import { HEADER_HEIGHT, RefreshHeader } from './refresh-header';
import { type ScrollerOptions, TouchScroller } from './touch-scroller';

export interface RefreshScrollerOptions extends ScrollerOptions {
  /** Reloads the content. The header stays open until this succeeds or fails. */
  refresh: () => Promise<unknown>;
}

/** A scroller that reloads its content when the user pulls it down. The header is behind the content. */
export class RefreshScroller extends TouchScroller {
  readonly #parent: HTMLElement;
  readonly #gesture: PullGesture;
  readonly #refresh: () => Promise<unknown>;
  /** Created when the user first pulls the content down. */
  #header?: RefreshHeader;
  #isLoading = false;

  constructor(el: HTMLElement, parent: HTMLElement, { refresh, ...options }: RefreshScrollerOptions) {
    super(el, options);
    this.#refresh = refresh;
    this.#parent = parent;
    this.#gesture = new PullGesture(el, {
      canPull: () => !this.#isLoading && this.position <= 0,
      onPull: (distance) => this.#follow(distance),
      onRelease: (distance) => this.#release(distance),
    });
  }

  #follow(distance: number): void {
    this.el.classList.add('easy-scroller-holder--pulled');
    this.#moveContent(distance);
    this.#header ??= new RefreshHeader(this.#parent);
    this.#header.showPull(distance);
  }

  async #release(distance: number): Promise<void> {
    this.el.classList.remove('easy-scroller-holder--pulled');
    if (distance >= HEADER_HEIGHT) {
      this.#isLoading = true;
      this.#moveContent(HEADER_HEIGHT);
      this.#header?.showLoading();
      // The code that loads the content reports errors to the user.
      await this.#refresh().catch(() => {});
      this.#isLoading = false;
    }
    this.#moveContent(0);
    this.#header?.hide();
  }

  #moveContent(distance: number): void {
    this.el.style.transform = distance ? `translateY(${distance}px)` : '';
  }

  override destroy(): void {
    super.destroy();
    this.#gesture.destroy();
  }
}
