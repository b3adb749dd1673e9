import dayjs from 'dayjs';
import { chunk, throttle } from 'lodash-es';
import { calendar } from '../../../app/utils/calendar';
import { untilPainted } from '../../../app/utils/page';
import { app } from '../../../framework/app';
import type { DomEvents } from '../../../framework/components/element-owner';
import { getUserTimeFormat } from '../../../framework/format/date-plugin';
import type { SetOptions } from '../../../framework/records/model';
import { showItem } from '../../list/defer-items';
import { type InnerListOptions, InnerListView } from '../../list/inner-list-view';
import { keepInPlace } from '../../list/keep-in-place';
import { getActivities, loadDays, MIN_DATE } from '../data/load-days';

/** With fewer days than these left in a month, the next one is loaded as well. */
const MIN_DISPLAY_DAYS = 10;
const DAYS_AT_ONCE = 4;
/** While the user scrolls, the day at the top is told so often, in milliseconds. */
const REPORT_INTERVAL = 100;

export interface CalendarListOptions extends InnerListOptions {
  /** Hears which day is at the top when the user scrolls, and when a load has brought another one there. */
  onItemFocus?: (day: number) => void;
}

/**
 * The agenda: one day below the other, each with its activities. It loads whole months, and grows while the user
 * scrolls. A day is known by its first millisecond.
 */
export class CalendarListView extends InnerListView {
  declare options: CalendarListOptions;
  override className = 'view__list calendar-list';
  override listItemTpl = 'calendar-list-item';
  override listItemDataProvider = 'calendar-list';
  override contextMenuDisabled = true;
  override isConfigurableListEnabled = false;
  readonly timeFormat = getUserTimeFormat();
  /** What the activities are searched for. */
  query = '';
  /** What they were searched for when the days on show were loaded. */
  #loadedQuery = '';
  /** The day that belongs at the top, until the user scrolls. */
  #wantedDay?: number;
  #reportedDay?: number;
  readonly #report = throttle(() => this.#reportFocus(), REPORT_INTERVAL);

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'touchmove .items': this.#onUserScroll,
      'wheel .items': this.#onUserScroll,
      ...own,
    });
  }

  override initialize(options: CalendarListOptions): void {
    super.initialize(options);
    this.setOfflineEnabled(false);
  }

  // Loading

  /** Loads the days around the one at the top anew; the first time, this month with today at the top. */
  override async loadData(): Promise<void> {
    const today = dayjs().startOf('day').valueOf();
    const day = this.getFocusedListItem();
    if (day === undefined) await this.#loadFrom(today);
    else await this.#loadMonths(day);
  }

  /** Shows what is found of a text, from the first day that has some. */
  async search(query: string): Promise<void> {
    this.query = query;
    await this.loadData();
    // The user may have given the search up.
    if (!query || this.#loadedQuery !== query) return;
    const found = this.collection.find((day) => getActivities(day).length > 0);
    if (found) this.#bringToTop(Number(found.id));
  }

  /** Brings a day to the top, and loads its month when it isn't there or when it can have changed. */
  async focusDate(day: number, { isRefresh = false } = {}): Promise<void> {
    this.#bringToTop(day, !isRefresh);
    if (isRefresh || !this.#findDay(day)) await this.#loadFrom(day);
  }

  async #loadFrom(day: number): Promise<void> {
    this.#wantedDay = day;
    await this.#loadMonths(day);
    // The load has failed: the user goes on from where the list is.
    if (this.#wantedDay === day && !this.#findDay(day)) this.#wantedDay = undefined;
  }

  /** Loads the month of a day in place of what is there, and the next one when the month is nearly over. */
  #loadMonths(day: number): Promise<void> {
    const date = dayjs(day);
    const count = date.daysInMonth() - date.date() < MIN_DISPLAY_DAYS ? 2 : 1;
    const { query } = this;
    const onLoad = () => {
      this.#loadedQuery = query;
    };
    const endpoint = loadDays({ interval: 'month', startDate: day, count, query, onLoad });
    return super.loadData({ forceFetch: true, endpoint });
  }

  /** What was at the top stays there, unless another day is wanted. */
  override onReset(): void {
    const day = this.getFocusedListItem();
    keepInPlace(
      this,
      () => this.#findDay(day),
      () => this.render(),
    );
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#layOutAll();
  }

  /** The days in sight are laid out first. The others follow a few at a time, so that the user can go on meanwhile. */
  async #layOutAll(): Promise<void> {
    for (const days of chunk(this.findPart('.items').children().get(), DAYS_AT_ONCE)) {
      await untilPainted();
      if (this.disposed) return;
      const top = this.#findDay(this.getFocusedListItem());
      keepInPlace(
        this,
        () => top,
        () => days.forEach(showItem),
      );
    }
    // With their real heights there can be room enough below it.
    if (this.#wantedDay !== undefined) this.#bringToTop(this.#wantedDay);
  }

  override onDataSyncSuccess(...answer: Parameters<InnerListView['onDataSyncSuccess']>): void {
    super.onDataSyncSuccess(...answer);
    // With the next month below it, a day can come up that had too little room before.
    if (answer[0] === this.collection && this.#wantedDay !== undefined) this.#bringToTop(this.#wantedDay);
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

  /** Those further down make way. */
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

  /** The day at which the user looks, also while the list is still on its way there; nothing while there is none. */
  getFocusedListItem(): number | undefined {
    return this.#wantedDay ?? this.#findTopDay();
  }

  #findTopDay(): number | undefined {
    const days = this.findPart('.items').children().get();
    const top = this.scroll?.el.getBoundingClientRect().top ?? 0;
    const day = days.find((item) => item.getBoundingClientRect().bottom > top + 1) ?? days.at(-1);
    return day && Number(day.dataset.id);
  }

  #findDay(day?: number): HTMLElement | undefined {
    return day === undefined ? undefined : this.getListItemEl(String(day)).get(0);
  }

  #bringToTop(day: number, isAnimated = false): void {
    const item = this.#findDay(day);
    const { scroll } = this;
    if (!item || !scroll) return;
    this.#wantedDay = day;
    const distance = item.getBoundingClientRect().top - scroll.el.getBoundingClientRect().top;
    if (distance) scroll.scrollTo(0, scroll.position + Math.round(distance), isAnimated);
    this.#tell(day);
  }

  #onUserScroll(): void {
    this.#wantedDay = undefined;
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
    super._dispose();
  }
}
