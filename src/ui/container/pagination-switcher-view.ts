/*
 * Keeps the bullets, the arrows and a native scrolling `Slider` on the same page. Arrows and
 * finished swipes both end in `#turnTo`, which stores the index, marks it and triggers
 * `view:switch`. The container reports its own changes through `syncActive`, which also scrolls
 * the pages but triggers nothing. The slider exists only after the first render, and the pages get
 * their position in `onAfterShow`.
 */
import { clamp } from 'lodash-es';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../static-view';
import { Slider, type SliderSettings } from './slider';
import type { Switcher, SwitcherEntry, SwitcherOptions, SwitchOptions } from './switcher';

declare module '../../app/start-up/tarvo' {
  interface Tarvo {
    /** A finger is swiping the pages, so the views on them ignore the touch. */
    isSwiping?: boolean;
  }
}

export interface PaginationSwitcherOptions extends SwitcherOptions {
  /** The element that contains the pages. */
  $parentEl?: JQuery;
  /** Selector of the element that contains the pages. */
  containerSelector?: string;
  settings?: SliderSettings;
}

/**
 * Switches between pages of a carousel by swipe or with arrows. One bullet for each page shows the current position. The
 * pages follow each other from left to right in every language.
 */
export class PaginationSwitcherView extends StaticView implements Switcher {
  declare options: PaginationSwitcherOptions;
  override template = 'pagination-switcher';
  override className = 'pagination__bar';
  parentCss = 'pagination__switcher';
  /**
   * The page last announced or set. During a swipe the scroll position may differ from it until
   * the pages rest.
   */
  #activeIndex = 0;
  #slider?: Slider;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .next': () => this.#step(1),
      'click .prev': () => this.#step(-1),
      swipeLeft: () => this.#step(1),
      swipeRight: () => this.#step(-1),
      ...own,
    });
  }

  override initialize(options: PaginationSwitcherOptions): void {
    super.initialize(options);
    this.#activeIndex = options.activeIndex ?? 0;
  }

  get pages(): SwitcherEntry[] {
    return this.options.views ?? [];
  }

  get bulletClass(): string {
    return app.config.ui.icons.swiper.bullet;
  }

  override onAfterRender(): void {
    super.onAfterRender();
    // One slider serves all renders, so its listeners aren't added twice. If the pages weren't
    // found, the next render tries again.
    this.#slider ??= this.#createSlider();
    this.#markPage();
  }

  #createSlider(): Slider | undefined {
    const { $parentEl, containerSelector = '', settings } = this.options;
    const el = $parentEl?.find(containerSelector).get(0);
    if (!el || !settings) return undefined;
    return new Slider(el, {
      ...settings,
      // Asked at every touch, so a menu opened later still blocks the swipe.
      canSwipe: () => !app.activeComponents.hasActiveComponents(),
      onSwipe: (isSwiping) => {
        app.tarvo.isSwiping = isSwiping;
      },
      // Scrolling started by code comes to rest here too. `#turnTo` ignores it, as the index is
      // already the current one.
      onRest: (index) => this.#turnTo(index),
    });
  }

  #step(step: number): void {
    const index = this.#activeIndex + step;
    // Steps past either end are dropped. On the last of three pages, 2 + 1 = 3 is clamped to 2,
    // differs, and does nothing.
    if (index === clamp(index, 0, this.pages.length - 1)) this.#turnTo(index);
  }

  #turnTo(index: number): void {
    if (index === this.#activeIndex) return;
    this.#activeIndex = index;
    this.#markPage();
    this.trigger('view:switch', { index });
  }

  syncActive({ index, disableAnimation }: SwitchOptions): void {
    this.#activeIndex = index;
    this.#markPage();
    // After a swipe the pages are already in place, so they aren't scrolled again.
    if (this.#slider && this.#slider.activeIndex !== index) this.#slider.slideTo(index, !disableAnimation);
  }

  #markPage(): void {
    const { bulletActive } = app.config.ui.icons.swiper;
    for (const [index, bullet] of this.$('.pagination > span').get().entries()) {
      bullet.classList.toggle(bulletActive, index === this.#activeIndex);
    }
    // A single page is both first and last, which disables both arrows.
    const ends = { '.prev': 0, '.next': this.pages.length - 1 };
    for (const [arrow, end] of Object.entries(ends)) {
      const isAtEnd = this.#activeIndex === end;
      this.$(arrow).toggleClass('disabled', isAtEnd).attr('aria-disabled', String(isAtEnd));
    }
  }

  updateSubtext(): void {}

  /** Adapts to a new size of the pages. */
  update(): void {
    // Positions are in pixels and change with the width: page 2 with a gap of 2 moves from 604 to
    // 804 when pages grow from 300 to 400. It jumps there without animation.
    this.#slider?.slideTo(this.#activeIndex, false);
  }

  override onAfterShow(): void {
    super.onAfterShow();
    this.update();
    const isBar = this.pages.length > 1 && !this.options.isRecordDashboard;
    // The class is on the body, outside this view's element, so removing the element doesn't clear
    // it. Both detaching and disposal have to.
    document.body.classList.toggle('has-pagination', isBar);
  }

  override onDetachFromDom(): void {
    document.body.classList.remove('has-pagination');
    super.onDetachFromDom();
  }

  protected override _dispose(): void {
    document.body.classList.remove('has-pagination');
    // Also resets `isSwiping`, which would otherwise stay true if the view goes away in mid-swipe,
    // and views would keep ignoring touches.
    this.#slider?.destroy();
    super._dispose();
  }
}
