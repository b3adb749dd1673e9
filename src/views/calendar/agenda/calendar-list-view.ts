import dayjs from 'dayjs';
import { sortBy, throttle } from 'lodash-es';
import { calendar } from '../../../app/utils/calendar';
import { untilIdle, untilPainted } from '../../../app/utils/page';
import { app } from '../../../framework/app';
import type { DomEvents } from '../../../framework/components/element-owner';
import { getUserTimeFormat } from '../../../framework/format/date-plugin';
import type { SetOptions } from '../../../framework/records/model';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import { keepFocus } from '../../../ui/keep-focus';
import { type InnerListOptions, InnerListView } from '../../list/inner-list-view';
import type { ItemData } from '../../list/item-data/list-item-data-provider';
import { keepInPlace } from '../../list/keep-in-place';
import { getActivities, loadDays, MIN_DATE } from '../data/load-days';
import { prepareActivities } from './agenda-activities';

/** If fewer days than this remain in a month, the next month is loaded as well. */
const MIN_DISPLAY_DAYS = 10;
const DAYS_AT_ONCE = 4;
/** On a busy phone, drawing them starts after this many milliseconds at the latest. */
const LONGEST_WAIT = 300;
/** Minimum heights in pixels, with the space around. */
const LOWEST_DATE = 44;
const LOWEST_ACTIVITY = 58;
/** Interval for reporting the top day while the user scrolls, in milliseconds. */
const REPORT_INTERVAL = 100;

export interface CalendarListOptions extends InnerListOptions {
  /** Called with the top day when the user scrolls, and when a load has changed it. */
  onItemFocus?: (day: number) => void;
  /** Called after each load with a notice if the search has found nothing, otherwise with an empty text. */
  onSearch?: (notice: string) => void;
}

/**
 * The agenda: a list of days with their activities. It loads whole months and adds more while the user scrolls. Days
 * are identified by their first millisecond.
 */
export class CalendarListView extends InnerListView {
  declare options: CalendarListOptions;
  override className = 'view__list calendar-list';
  override listItemTpl = 'calendar-list-item';
  override listItemDataProvider = 'calendar-list';
  override contextMenuDisabled = true;
  override isConfigurableListEnabled = false;
  readonly #timeFormat = getUserTimeFormat();
  /** The search text for the activities. */
  query = '';
  /** The search text that the visible days were loaded with. */
  #loadedQuery = '';
  /** The day whose month has been loaded and is about to be shown. */
  #comingDay?: number;
  /** The day to keep at the top until the user scrolls. */
  #wantedDay?: number;
  #reportedDay?: number;
  /** How many activities of each day are drawn. At first, days and activities out of sight are only an empty space. */
  #drawn = new WeakMap<TarvoBean, number>();
  #isDrawing = false;
  /** The list's width when it was last visible. */
  #width = 0;
  readonly #resizes = new ResizeObserver(() => this.#followWidth());
  readonly #report = throttle(() => this.#reportFocus(), REPORT_INTERVAL);

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'touchstart .items': this.#onUserScroll,
      'wheel .items': this.#onUserScroll,
      'keydown .items': this.#onUserScroll,
      focusin: this.#onFocusIn,
      ...own,
    });
  }

  override initialize(options: CalendarListOptions): void {
    super.initialize(options);
    this.setOfflineEnabled(false);
  }

  // Loading

  /** Reloads the days around the top one. The first time, loads this month with today at the top. */
  override async loadData(): Promise<void> {
    const today = dayjs().startOf('day').valueOf();
    const day = this.getFocusedListItem();
    if (day === undefined) await this.#loadFrom(today);
    else await this.#loadMonths(day);
  }

  /** Searches for a text and scrolls to the first day with a match. */
  async search(query: string): Promise<void> {
    this.query = query;
    await this.loadData();
    // The user may have canceled the search.
    if (!query || this.#loadedQuery !== query) return;
    const found = this.collection.find((day) => getActivities(day).length > 0);
    if (found) this.#bringToTop(Number(found.id));
  }

  #getNotice(): string {
    const text = this.#loadedQuery;
    const known = this.collection.filter((day) => !day.get('isUnknown'));
    const isMissed = text && known.length && known.every((day) => !getActivities(day).length);
    return isMissed ? app.lang.get('LBL_MOBILE_NOTHING_FOUND', undefined, { text }) : '';
  }

  /** Scrolls to a day. Loads its month if it is missing or may be outdated, or if another load may remove it. */
  async focusDate(day: number, { isRefresh = false } = {}): Promise<void> {
    this.#bringToTop(day, !isRefresh);
    this.#drawRest();
    if (isRefresh || this.loads.isRunning || !this.#findDay(day)) await this.#loadFrom(day);
  }

  async #loadFrom(day: number): Promise<void> {
    this.#wantedDay = day;
    await this.#loadMonths(day);
    // The load has failed: stay at the current position.
    if (this.#wantedDay === day && !this.#findDay(day)) this.#wantedDay = undefined;
  }

  /** Replaces the list with the month of a day, plus the next month if this one is nearly over. */
  #loadMonths(day: number): Promise<void> {
    const date = dayjs(day);
    const count = date.daysInMonth() - date.date() < MIN_DISPLAY_DAYS ? 2 : 1;
    const { query } = this;
    const onLoad = () => {
      this.#loadedQuery = query;
      this.#comingDay = day;
    };
    const endpoint = loadDays({ interval: 'month', startDate: day, count, query, onLoad });
    return super.loadData({ forceFetch: true, endpoint });
  }

  /** Keeps what is at the top in place, unless another day was requested. */
  override onReset(): void {
    const comingDay = this.#comingDay;
    this.#comingDay = undefined;
    // The user may have touched the former days while a day that wasn't there was loading.
    const isNew = comingDay !== undefined && !this.#findDay(comingDay);
    if (isNew || !this.getModel(String(this.getFocusedListItem()))) this.#wantedDay = comingDay;
    const top = this.getFocusedListItem();
    const item = this.#findDay(top);
    const bar = this.#findTopBar(item);
    const place = bar && this.#locate(bar);
    const findTop = () => {
      if (!bar || !place) return this.#findDay(top);
      return bar.isConnected ? bar : this.#findAgain(bar);
    };
    const day = place ? Number(place.day.id) : top;
    const hiddenHeight = place
      ? LOWEST_DATE + LOWEST_ACTIVITY * (place.index + 1)
      : Math.max(0, -this.#getDistance(item));
    this.#drawn = new WeakMap(this.#findInSight(day, hiddenHeight));
    const findAgain = (former: Element) => this.#findAgain(former);
    const draw = () => keepFocus(this.$el, () => this.render(), findAgain);
    keepInPlace(this, findTop, draw);
  }

  /** The first visible activity of a day whose date is out of sight. */
  #findTopBar(day?: HTMLElement): HTMLElement | undefined {
    if (this.#getDistance(day) > -LOWEST_DATE) return undefined;
    return findBars(day).find((bar) => this.#getDistance(bar) + bar.offsetHeight > 0);
  }

  /**
   * The place of a former activity among those that have been loaded. If it has gone, the place of the next one in its
   * day, or of the first one after that.
   */
  #locate(former: Element): { day: TarvoBean; index: number } | undefined {
    const item = former.closest<HTMLElement>('.list-item');
    const formerDay = Number(item?.dataset.id);
    const day = this.collection.find(
      (each) => Number(each.id) >= formerDay && getActivities(each).length > 0,
    );
    if (!item || !day) return undefined;
    const activities = getActivities(day);
    const bars: Element[] = Number(day.id) === formerDay ? findBars(item) : [former];
    const same = activities.findIndex(({ id }) => id === former.getAttribute('data-id'));
    return { day, index: same < 0 ? Math.min(bars.indexOf(former), activities.length - 1) : same };
  }

  #findAgain(former: Element): HTMLElement | undefined {
    const place = this.#locate(former);
    if (!place) return undefined;
    this.#draw(place.day, place.index + 1);
    return findBars(this.#findDay(Number(place.day.id)))[place.index];
  }

  // Drawing

  /** The data for a day's template: the number of its activities, and those that are drawn. */
  describeDay(day: TarvoBean): ItemData {
    const activities = getActivities(day);
    const drawn = this.#drawn.get(day);
    const { length } = activities;
    if (drawn === undefined) return { length };
    return {
      length,
      isDrawn: true,
      dateLabel: day.get('dateLabel'),
      isUnknown: day.get('isUnknown'),
      isToday: Number(day.id) === dayjs().startOf('day').valueOf(),
      activities: this.#describeActivities(day, 0, drawn),
    };
  }

  /** An activity's data also depends on the next one. */
  #describeActivities(day: TarvoBean, start: number, end: number): object[] {
    const activities = getActivities(day).slice(start, end + 1);
    return prepareActivities(activities, this.#timeFormat).slice(0, end - start);
  }

  /**
   * The days that can be visible, with the number of their first activities that can be. The top one may begin this many
   * pixels above the list.
   */
  #findInSight(top = 0, hiddenHeight = 0): [TarvoBean, number][] {
    let room = (this.scroll?.visibleHeight ?? window.innerHeight) + hiddenHeight;
    const days = this.collection.filter(({ id }) => Number(id) >= top);
    return days.flatMap((day): [TarvoBean, number][] => {
      if (room <= 0) return [];
      room -= LOWEST_DATE;
      const count = Math.ceil(Math.max(0, room) / LOWEST_ACTIVITY);
      room -= LOWEST_ACTIVITY * getActivities(day).length;
      return [[day, count]];
    });
  }

  /** Whether the day, or one of its first activities, isn't drawn yet. */
  #isMissing(day: TarvoBean, count = Number.POSITIVE_INFINITY): boolean {
    return (this.#drawn.get(day) ?? -1) < Math.min(count, getActivities(day).length);
  }

  #findMissing(): TarvoBean[] {
    return this.collection.filter((day) => this.#isMissing(day));
  }

  /** Leaves what is already drawn: the user may be touching it, and it can have the focus. */
  #draw(day: TarvoBean, count = Number.POSITIVE_INFINITY): void {
    if (!this.#isMissing(day, count)) return;
    const drawn = this.#drawn.get(day);
    this.#drawn.set(day, count);
    if (drawn === undefined) {
      this.onItemChanged(day);
      return;
    }
    const more = this.#describeActivities(day, drawn, count);
    const markup = more.map((activity) => app.template.render('calendar-list-activity', activity));
    this.#findDay(Number(day.id))?.insertAdjacentHTML('beforeend', markup.join(''));
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#resizes.observe(this.el);
    this.#drawRest();
  }

  /**
   * Draws the other days in small batches, the nearest first, so that the screen stays responsive. Starts when the
   * visible days have been painted and the browser has nothing more urgent to do.
   */
  async #drawRest(): Promise<void> {
    if (this.#isDrawing || !this.#findMissing().length) return;
    this.#isDrawing = true;
    await untilIdle({ timeout: LONGEST_WAIT });
    // Out of sight, what is above the top day would push it down.
    while (this.scroll?.visibleHeight) {
      const top = this.getFocusedListItem();
      const missing = this.#findMissing();
      if (!missing.length) break;
      const nearest = sortBy(missing, ({ id }) => Math.abs(Number(id) - Number(top)));
      const item = this.#findSeenDay(top);
      keepInPlace(
        this,
        () => item,
        () => {
          for (const day of nearest.slice(0, DAYS_AT_ONCE)) this.#draw(day);
        },
      );
      await untilPainted();
    }
    this.#isDrawing = false;
    if (!this.scroll?.visibleHeight) return;
    // Now that the real heights are known, there may be enough room below the day.
    if (this.#wantedDay !== undefined) this.#bringToTop(this.#wantedDay);
  }

  override onAfterShow(): void {
    super.onAfterShow();
    this.#drawRest();
  }

  override onDataSyncSuccess(...answer: Parameters<InnerListView['onDataSyncSuccess']>): void {
    super.onDataSyncSuccess(...answer);
    if (answer[0] === this.collection) {
      this.options.onSearch?.(this.#getNotice());
      // With the next month loaded, there may be enough room below the day to scroll it to the top.
      if (this.#wantedDay !== undefined) this.#bringToTop(this.#wantedDay);
    }
    this.#drawRest();
  }

  // Earlier and later months

  override needShowMoreTopButton(): boolean {
    const first = this.collection.first()?.id;
    return this.collection.length > 0 && dayjs(Number(first)).isAfter(MIN_DATE);
  }

  override paginateBottom(): void {
    const last = Number(this.collection.last()?.id);
    this.#fetchMore(calendar.addDays(last, 1).valueOf(), 1, { reset: false, remove: false });
  }

  /** Later months are removed. */
  override paginateTop(): void {
    const first = Number(this.collection.first()?.id);
    this.#wantedDay = undefined;
    this.#fetchMore(dayjs(first).subtract(1, 'month').valueOf(), 2);
  }

  #fetchMore(startDate: number, count: number, options?: SetOptions): void {
    const endpoint = loadDays({ interval: 'month', startDate, count, query: this.query });
    this.collection.fetch({ ...options, endpoint, message: null });
  }

  // The day at the top

  /** The day that the user is looking at, or that the list is scrolling to. Undefined while the list has no days. */
  getFocusedListItem(): number | undefined {
    return this.#wantedDay ?? this.#findTopDay();
  }

  #findTopDay(): number | undefined {
    const days = this.findPart('.items').children().get();
    if (!days.length) return undefined;
    const top = this.scroll?.el.getBoundingClientRect().top ?? 0;
    const day = days.find((item) => item.getBoundingClientRect().bottom > top + 1) ?? days.at(-1);
    return Number(day?.dataset.id);
  }

  #findDay(day?: number): HTMLElement | undefined {
    return day === undefined ? undefined : this.getListItemEl(String(day)).get(0);
  }

  /** The first visible day that is complete, and so keeps its height. Without one, the top day. */
  #findSeenDay(top = 0): HTMLElement | undefined {
    const height = this.scroll?.visibleHeight ?? 0;
    const complete = this.collection.filter((day) => Number(day.id) >= top && !this.#isMissing(day));
    const item = this.#findDay(Number(complete[0]?.id));
    return item && this.#getDistance(item) < height ? item : this.#findDay(top);
  }

  /** How many pixels the user has to scroll down until the day is at the top. */
  #getDistance(item?: HTMLElement): number {
    if (!item || !this.scroll) return 0;
    return item.getBoundingClientRect().top - this.scroll.el.getBoundingClientRect().top;
  }

  #bringToTop(day: number, isAnimated = false): void {
    const item = this.#findDay(day);
    const { scroll } = this;
    if (!item || !scroll) return;
    this.#wantedDay = day;
    for (const visible of this.#findInSight(day)) this.#draw(...visible);
    const distance = this.#getDistance(item);
    if (distance) scroll.scrollTo(0, scroll.position + Math.round(distance), isAnimated);
    this.#tell(day);
  }

  /** When the phone is turned, also while another screen is open, all activities get other heights. */
  #followWidth(): void {
    const { clientWidth } = this.el;
    if (!clientWidth) return;
    const isTurned = this.#width > 0 && this.#width !== clientWidth;
    this.#width = clientWidth;
    const day = this.#reportedDay;
    if (!isTurned || day === undefined) return;
    // The user may have scrolled to the middle of the day.
    if (this.#wantedDay !== undefined || this.#findTopDay() !== day) this.#bringToTop(day);
  }

  #onUserScroll(): void {
    this.#wantedDay = undefined;
  }

  /**
   * Tab enters the list at the day that the user is looking at, not at the first one of the month. Shift and Tab lead
   * to the days before it.
   */
  #onFocusIn({ target, relatedTarget }: JQuery.FocusInEvent): void {
    const { el } = this;
    const origin = relatedTarget instanceof Node ? el.compareDocumentPosition(relatedTarget) : 0;
    const isEntering = origin === Node.DOCUMENT_POSITION_PRECEDING && target.matches(':focus-visible');
    // The browser has already scrolled to the target.
    const day = this.#reportedDay;
    if (!isEntering || day === undefined) return;
    const first = findBars(el).find(
      (each) => Number(each.closest<HTMLElement>('.list-item')?.dataset.id) >= day,
    );
    if (!first || first === target) return;
    this.#bringToTop(day);
    this.#wantedDay = undefined;
    first.focus();
  }

  override onScrollerScroll(): void {
    super.onScrollerScroll();
    if (this.#wantedDay === undefined) this.#report();
  }

  #reportFocus(): void {
    const day = this.disposed || this.#wantedDay !== undefined ? undefined : this.#findTopDay();
    if (day !== undefined) this.#tell(day);
  }

  #tell(day: number): void {
    if (day === this.#reportedDay) return;
    this.#reportedDay = day;
    this.options.onItemFocus?.(day);
  }

  // Opening an activity

  override onItemElementClick(event: JQuery.ClickEvent): void {
    const id = event.target.closest('.calendar-activity-bar')?.dataset.id;
    const day = this.getModel(event.currentTarget.dataset.id);
    const activity = getActivities(day).find((each) => each.id === id);
    if (!activity) return;
    this.trigger('list:item:clicked');
    this.onItemClick(app.data.createBean(activity._module, { id: activity.id, name: activity.name }), event);
  }

  protected override _dispose(): void {
    this.#report.cancel();
    this.#resizes.disconnect();
    super._dispose();
  }
}

function findBars(place?: Element): HTMLElement[] {
  return [...(place?.querySelectorAll<HTMLElement>('.calendar-activity-bar') ?? [])];
}
