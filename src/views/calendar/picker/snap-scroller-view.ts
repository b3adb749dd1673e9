import { clamp, debounce } from 'lodash-es';
import { app } from '../../../framework/app';
import type { DomEvents } from '../../../framework/components/element-owner';
import { StaticView } from '../../../ui/static-view';

export type Direction = 'current' | 'forward' | 'back';

/** An item of the strip that can be selected. Additional properties are for the template. */
export interface SnapItem {
  /** Increases from one item to the next. */
  id: number;
  label: string;
}

/** Number of intervals in the page. */
const WINDOW = 10;
/** When the user gets this close to an end of the window, it moves ... */
const MARGIN = 2;
/** ... by this number of intervals. */
const STEP = 5;
/** The strip counts as stopped after this time without scrolling, in milliseconds. */
const REST = 200;

/**
 * An endless strip that scrolls one interval at a time. It fires "scroll:finish" with the visible interval, and
 * "selection:change" when the user selects an item. The movement itself uses CSS scroll snapping.
 */
export abstract class SnapScrollerView extends StaticView {
  override template = 'snap-scroller';
  override className = 'snap-scroller';
  /** Scrolls vertically instead of horizontally. */
  isVertical = false;
  /** Intervals that end before this aren't shown. */
  minValue = Number.NEGATIVE_INFINITY;
  /** Empty until the strip is visible. */
  #intervals: SnapItem[][] = [];
  /** The item around which the window of intervals starts. */
  #startId = 0;
  /** Index of the visible interval. */
  #index = 0;
  #selectedId?: number;
  #isDrawn = false;
  /** The strip gets its size when it is shown, and a new one when the phone is rotated. */
  readonly #resizes = new ResizeObserver(() => this.#align());
  readonly #onScroll = debounce(() => this.#finishScroll(), REST);

  /** The items of the interval with this id, or of the next or previous one. */
  abstract getInterval(id: number, direction: Direction): SnapItem[];

  /** CSS classes of an item that can change while it is in the page. */
  getAdditionalClass(_item: SnapItem): string {
    return '';
  }

  /** Whether an item stands for the present day. */
  isToday(_item: SnapItem): boolean {
    return false;
  }

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .snap-scroller__item': ({ currentTarget }: JQuery.ClickEvent) =>
        this.setSelectedItem(Number(currentTarget.dataset.id), true),
      ...own,
    });
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#resizes.disconnect();
    const container = this.#container;
    if (!container) return;
    this.#isDrawn = false;
    container.addEventListener('scroll', this.#onScroll, { passive: true });
    this.#resizes.observe(container);
  }

  /**
   * While another screen is shown, the browser forgets how far the strip was scrolled. If that was only for a moment, it reports
   * no new size afterwards.
   */
  override onAfterShow(): void {
    super.onAfterShow();
    if (this.#isDrawn) this.#align();
  }

  protected override _dispose(): void {
    this.#resizes.disconnect();
    this.#onScroll.cancel();
    super._dispose();
  }

  // The window of intervals

  /** Resets the strip to the interval of an item, with more intervals on both sides. */
  showInterval(id: number): void {
    this.#startId = id;
    this.#intervals = [];
    this.#draw();
  }

  #fillWindow(): void {
    const before = this.#generate(this.#startId, 'back', WINDOW / 2);
    this.#intervals = [...before, ...this.#generate(this.#startId, 'current', WINDOW - before.length)];
    this.#index = before.length;
  }

  #generate(id: number, direction: Direction, count: number): SnapItem[][] {
    const intervals: SnapItem[][] = [];
    let anchor = id;
    let way = direction;
    while (intervals.length < count) {
      const items = this.getInterval(anchor, way);
      const [first, last] = [items[0], items.at(-1)];
      if (!first || !last || last.id < this.minValue) break;
      intervals.push(items);
      if (way === 'current') way = 'forward';
      anchor = way === 'back' ? first.id : last.id;
    }
    return way === 'back' ? intervals.reverse() : intervals;
  }

  /** Adds intervals when the user gets close to an end, and removes them at the other end. */
  #extend(): void {
    const first = this.#intervals[0]?.[0];
    const last = this.#intervals.at(-1)?.at(-1);
    if (!first || !last) return;
    if (this.#index >= WINDOW - MARGIN) {
      this.#intervals = [...this.#intervals.slice(STEP), ...this.#generate(last.id, 'forward', STEP)];
      this.#index -= STEP;
    } else if (this.#index <= MARGIN) {
      const before = this.#generate(first.id, 'back', STEP);
      if (!before.length) return;
      this.#intervals = [...before, ...this.#intervals].slice(0, WINDOW);
      this.#index += before.length;
    } else {
      return;
    }
    this.#draw();
  }

  // On the page

  get #container(): HTMLElement | null {
    return this.el.querySelector('.snap-scroller__container');
  }

  /** Length of an interval; 0 while the strip is hidden. */
  get #size(): number {
    const container = this.#container;
    return (this.isVertical ? container?.clientHeight : container?.clientWidth) ?? 0;
  }

  #draw(): void {
    const container = this.#container;
    this.#isDrawn = Boolean(container && this.#size);
    if (!container || !this.#isDrawn) return;
    if (!this.#intervals.length) this.#fillWindow();
    const hadFocus = container.contains(document.activeElement);
    container.innerHTML = app.template.render('snap-scroller-intervals', { intervals: this.#intervals });
    this.forceUpdate();
    this.#updateTabOrder();
    this.#align();
    if (hadFocus) container.querySelector<HTMLElement>('[tabindex="0"]')?.focus({ preventScroll: true });
  }

  /** The Tab key only goes through the visible interval. Any other one would scroll into view, and so on forever. */
  #updateTabOrder(): void {
    for (const [index, interval] of [...(this.#container?.children ?? [])].entries()) {
      for (const item of interval.querySelectorAll('button')) item.tabIndex = index === this.#index ? 0 : -1;
    }
  }

  /** Scrolls exactly to the current interval. */
  #align(): void {
    if (!this.#size) return;
    if (!this.#isDrawn) {
      this.#draw();
      return;
    }
    const offset = this.#index * this.#size;
    // In right-to-left layouts, scroll positions are negative.
    const left = getComputedStyle(this.el).direction === 'rtl' ? -offset : offset;
    this.#container?.scrollTo({ ...(this.isVertical ? { top: offset } : { left }), behavior: 'instant' });
  }

  /** Updates how the items are marked. */
  forceUpdate(): void {
    const items = new Map(this.#intervals.flat().map((item) => [item.id, item]));
    for (const element of this.el.querySelectorAll<HTMLElement>('.snap-scroller__item')) {
      const item = items.get(Number(element.dataset.id));
      const isSelected = item?.id === this.#selectedId;
      const selected = isSelected ? 'snap-scroller__item_selected' : '';
      element.className = `snap-scroller__item ${selected} ${item ? this.getAdditionalClass(item) : ''}`;
      element.ariaPressed = String(isSelected);
      element.ariaCurrent = item && this.isToday(item) ? 'date' : null;
    }
  }

  // Scrolling

  #finishScroll(): void {
    const container = this.#container;
    if (!container || !this.#size) return;
    const offset = Math.abs(this.isVertical ? container.scrollTop : container.scrollLeft);
    this.#goTo(Math.round(offset / this.#size), false);
  }

  #goTo(index: number, isAutoScroll: boolean): void {
    const target = clamp(index, 0, this.#intervals.length - 1);
    if (target === this.#index) return;
    this.#index = target;
    if (isAutoScroll) this.#align();
    this.#updateTabOrder();
    this.#extend();
    const interval = this.#intervals[this.#index] ?? [];
    this.trigger('scroll:finish', { first: interval[0]?.id, last: interval.at(-1)?.id, isAutoScroll });
  }

  // Selecting

  /** Selects an item and scrolls to it, however far away it is. */
  setSelectedItem(id: number, isNotified = false): void {
    this.#selectedId = id;
    const index = this.#intervals.findIndex((items) => items.some((item) => item.id === id));
    if (index < 0) this.showInterval(id);
    else this.#goTo(index, true);
    this.forceUpdate();
    if (isNotified) this.trigger('selection:change', id);
  }

  // For extensions

  getSelectedItem(): number | undefined {
    return this.#selectedId;
  }
}
