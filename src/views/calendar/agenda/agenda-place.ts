import { throttle } from 'lodash-es';
import { LatestLoad } from '../../../framework/utils/latest-load';
import { keepFocus } from '../../../ui/keep-focus';
import { keepInPlace } from '../../list/keep-in-place';
import { getActivities } from '../data/load-days';
import type { CalendarListView } from './calendar-list-view';

/** What this class needs from the agenda. */
type PlacedList = Pick<
  CalendarListView,
  | '$el'
  | 'collection'
  | 'disposed'
  | 'draw'
  | 'drawInSight'
  | 'el'
  | 'findPart'
  | 'getListItemEl'
  | 'getModel'
  | 'options'
  | 'scroll'
>;

/** Minimum heights in pixels, with the space around. Most names have one line. */
export const LOWEST_DATE = 44;
export const LOWEST_ACTIVITY = 58;
/** Interval for reporting the top day while the user scrolls, in milliseconds. */
const REPORT_INTERVAL = 100;

/**
 * The agenda's place: the day at the top. A day that was asked for stays there until the user scrolls, also while it still
 * loads, while the days above it are drawn, and when the phone is turned. When the list is loaded again, the day at the top stays
 * where it is. `onItemFocus` is told about each new day at the top.
 */
export class AgendaPlace {
  readonly #list: PlacedList;
  /** The day to keep at the top until the user scrolls. */
  #wantedDay?: number;
  #reportedDay?: number;
  readonly #wait = new LatestLoad();
  /** The list's width when it was last visible. */
  #width = 0;
  readonly #resizes = new ResizeObserver(() => this.#followWidth());
  readonly #report = throttle(() => this.#reportTopDay(), REPORT_INTERVAL);

  constructor(list: PlacedList) {
    this.#list = list;
  }

  /** The day that the user is looking at, or that the list is scrolling to. Undefined while the list has no days. */
  get day(): number | undefined {
    return this.#wantedDay ?? this.#findTopDay();
  }

  /** Follows the list's width. */
  watch(): void {
    this.#resizes.observe(this.#list.el);
  }

  dispose(): void {
    this.#report.cancel();
    this.#resizes.disconnect();
  }

  // Going to a day

  bringToTop(day: number, isAnimated = false): void {
    const item = this.findDay(day);
    const { scroll } = this.#list;
    if (!item || !scroll) return;
    this.#wantedDay = day;
    this.#list.drawInSight(day);
    const distance = this.getDistance(item);
    if (distance) scroll.scrollTo(0, scroll.position + Math.round(distance), isAnimated);
    this.#tell(day);
  }

  /** Goes to a day that has to be loaded. */
  async awaitDay(day: number, load: () => Promise<void>): Promise<void> {
    this.#wantedDay = day;
    // The screen already names the new day.
    if (!this.findDay(day)) this.#reportedDay = undefined;
    const isLatest = await this.#wait.run(async () => {
      await load();
      return true;
    });
    // The load has failed: stay at the current position.
    if (!isLatest || this.#wantedDay !== day || this.findDay(day)) return;
    this.#wantedDay = undefined;
    this.#reportTopDay();
  }

  /** Brings the wanted day to the top if there was too little below it until now. */
  settle(): void {
    if (this.#wantedDay !== undefined) this.bringToTop(this.#wantedDay);
  }

  /** The user scrolls, or asks for other days. */
  release(): void {
    this.#wantedDay = undefined;
  }

  /** When the phone is turned, also while another screen is open, all activities get other heights. */
  #followWidth(): void {
    const { clientWidth } = this.#list.el;
    if (!clientWidth) return;
    const isTurned = this.#width > 0 && this.#width !== clientWidth;
    this.#width = clientWidth;
    const day = this.#reportedDay;
    if (!isTurned || day === undefined) return;
    // The user may have scrolled to the middle of the day.
    if (this.#wantedDay !== undefined || this.#findTopDay() !== day) this.bringToTop(day);
  }

  /**
   * Tab enters the list at the day that the user is looking at, not at the first one of the month. Shift and Tab lead
   * to the days before it.
   */
  onFocusIn({ target, relatedTarget }: JQuery.FocusInEvent): void {
    const { el } = this.#list;
    const origin = relatedTarget instanceof Node ? el.compareDocumentPosition(relatedTarget) : 0;
    const isEntering = origin === Node.DOCUMENT_POSITION_PRECEDING && target.matches(':focus-visible');
    // The browser has already scrolled to the target.
    const day = this.#reportedDay;
    if (!isEntering || day === undefined) return;
    const first = findBars(el).find(
      (each) => Number(each.closest<HTMLElement>('.list-item')?.dataset.id) >= day,
    );
    if (!first || first === target) return;
    this.bringToTop(day);
    this.release();
    first.focus();
  }

  // Telling the day at the top

  onScroll(): void {
    if (this.#wantedDay === undefined) this.#report();
  }

  #reportTopDay(): void {
    const day = this.#list.disposed || this.#wantedDay !== undefined ? undefined : this.#findTopDay();
    if (day !== undefined) this.#tell(day);
  }

  #tell(day: number): void {
    if (day === this.#reportedDay) return;
    this.#reportedDay = day;
    this.#list.options.onItemFocus?.(day);
  }

  // Loading again

  /**
   * Keeps what is at the top in place while the list draws the days that it has got, unless these were loaded for another
   * day. `draw` gets the day that will be at the top, and how many pixels of it at least are above the list.
   */
  keep(draw: (top: number | undefined, hiddenHeight: number) => void, comingDay?: number): void {
    // The user may have touched the former days while a day that wasn't there was loading.
    const isNew = comingDay !== undefined && !this.findDay(comingDay);
    if (isNew || !this.#list.getModel(String(this.day))) this.#wantedDay = comingDay;
    const top = this.day;
    const hiddenHeight = Math.max(0, -this.getDistance(this.findDay(top)));
    const findAgain = (former: Element) => this.#findAgain(former);
    const drawAgain = () => keepFocus(this.#list.$el, () => draw(top, hiddenHeight), findAgain);
    keepInPlace(this.#list, () => this.findDay(top), drawAgain);
  }

  /** The same activity, which may not be drawn yet. */
  #findAgain(former: Element): HTMLElement | undefined {
    const day = this.#list.getModel(String(former.closest<HTMLElement>('.list-item')?.dataset.id));
    const index = getActivities(day).findIndex(({ id }) => id === former.getAttribute('data-id'));
    if (!day || index < 0) return undefined;
    this.#list.draw(day, index + 1);
    return findBars(this.findDay(Number(day.id)))[index];
  }

  // Measuring

  findDay(day?: number): HTMLElement | undefined {
    return day === undefined ? undefined : this.#list.getListItemEl(String(day)).get(0);
  }

  /** How many pixels the user has to scroll down until the day is at the top. */
  getDistance(item?: HTMLElement): number {
    const { scroll } = this.#list;
    if (!item || !scroll) return 0;
    return item.getBoundingClientRect().top - scroll.el.getBoundingClientRect().top;
  }

  #findTopDay(): number | undefined {
    const days = this.#list.findPart('.items').children().get();
    if (!days.length) return undefined;
    const top = this.#list.scroll?.el.getBoundingClientRect().top ?? 0;
    const day = days.find((item) => item.getBoundingClientRect().bottom > top + 1) ?? days.at(-1);
    return Number(day?.dataset.id);
  }
}

function findBars(place?: Element): HTMLElement[] {
  return [...(place?.querySelectorAll<HTMLElement>('.calendar-activity-bar') ?? [])];
}
