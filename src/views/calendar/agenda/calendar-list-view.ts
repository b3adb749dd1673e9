import dayjs from 'dayjs';
import { sortBy } from 'lodash-es';
import { calendar } from '../../../app/utils/calendar';
import { untilIdle, untilPainted } from '../../../app/utils/page';
import { app } from '../../../framework/app';
import type { DomEvents } from '../../../framework/components/element-owner';
import { getUserTimeFormat } from '../../../framework/format/date-plugin';
import type { SetOptions } from '../../../framework/records/model';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import { type InnerListOptions, InnerListView } from '../../list/inner-list-view';
import type { ItemData } from '../../list/item-data/list-item-data-provider';
import { keepInPlace } from '../../list/keep-in-place';
import { getActivities, loadDays, MIN_DATE } from '../data/load-days';
import { prepareActivities } from './agenda-activities';
import { AgendaPlace, LOWEST_ACTIVITY, LOWEST_DATE } from './agenda-place';

/** If fewer days than this remain in a month, the next month is loaded as well. */
const MIN_DISPLAY_DAYS = 10;
const DAYS_AT_ONCE = 4;
/** On a busy phone, drawing them starts after this many milliseconds at the latest. */
const LONGEST_WAIT = 300;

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
  /** How many activities of each day are drawn. At first, days and activities out of sight are only an empty space. */
  #drawn = new WeakMap<TarvoBean, number>();
  #isDrawing = false;
  readonly #place = new AgendaPlace(this);

  override events(own?: DomEvents): DomEvents {
    const release = () => this.#place.release();
    return super.events({
      'touchstart .items': release,
      'wheel .items': release,
      'keydown .items': release,
      focusin: (event: JQuery.FocusInEvent) => this.#place.onFocusIn(event),
      ...own,
    });
  }

  override initialize(options: CalendarListOptions): void {
    super.initialize(options);
    this.setOfflineEnabled(false);
  }

  /** The day at the top. Undefined while the list has no days. */
  getFocusedListItem(): number | undefined {
    return this.#place.day;
  }

  // Loading

  /** Reloads the days around the top one. The first time, loads this month with today at the top. */
  override async loadData(): Promise<void> {
    const day = this.getFocusedListItem() ?? dayjs().startOf('day').valueOf();
    // The user may also be waiting for a day that isn't there yet.
    if (this.#place.findDay(day)) await this.#loadMonths(day);
    else await this.#loadFrom(day);
  }

  /** Searches for a text and scrolls to the first day with a match. */
  async search(query: string): Promise<void> {
    this.query = query;
    await this.loadData();
    // The user may have canceled the search.
    if (!query || this.#loadedQuery !== query) return;
    const found = this.collection.find((day) => getActivities(day).length > 0);
    if (found) this.#place.bringToTop(Number(found.id));
  }

  #getNotice(): string {
    const text = this.#loadedQuery;
    const known = this.collection.filter((day) => !day.get('isUnknown'));
    const isMissed = text && known.length && known.every((day) => !getActivities(day).length);
    return isMissed ? app.lang.get('LBL_MOBILE_NOTHING_FOUND', undefined, { text }) : '';
  }

  /** Scrolls to a day. Loads its month if it is missing or may be outdated, or if another load may remove it. */
  async focusDate(day: number, { isRefresh = false } = {}): Promise<void> {
    this.#place.bringToTop(day, !isRefresh);
    this.#drawRest();
    if (isRefresh || this.loads.isRunning || !this.#place.findDay(day)) await this.#loadFrom(day);
  }

  #loadFrom(day: number): Promise<void> {
    return this.#place.awaitDay(day, () => this.#loadMonths(day));
  }

  /** Replaces the list with the month of a day, plus the next month if this one is nearly over. */
  async #loadMonths(day: number): Promise<void> {
    // Without the right, no day is drawn, and the list would load one month after the other to fill the screen.
    if (!app.acl.hasAccessToModel(this.action, this.model)) return;
    const date = dayjs(day);
    const count = date.daysInMonth() - date.date() < MIN_DISPLAY_DAYS ? 2 : 1;
    const { query } = this;
    const onLoad = () => {
      this.#loadedQuery = query;
      this.#comingDay = day;
    };
    const endpoint = loadDays({ interval: 'month', startDate: day, count, query, onLoad });
    await super.loadData({ forceFetch: true, endpoint });
  }

  override onReset(): void {
    const comingDay = this.#comingDay;
    this.#comingDay = undefined;
    this.#place.keep((top, hiddenHeight) => {
      this.#drawn = new WeakMap(this.#findInSight(top, hiddenHeight));
      this.render();
    }, comingDay);
  }

  // Drawing

  /** The data for a day's template: its height at least, and the activities that are drawn. */
  describeDay(day: TarvoBean): ItemData {
    const activities = getActivities(day);
    const drawn = this.#drawn.get(day);
    const height = LOWEST_DATE + LOWEST_ACTIVITY * activities.length;
    if (drawn === undefined) return { height };
    return {
      height,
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
  draw(day: TarvoBean, count = Number.POSITIVE_INFINITY): void {
    if (!this.#isMissing(day, count)) return;
    const drawn = this.#drawn.get(day);
    this.#drawn.set(day, count);
    if (drawn === undefined) {
      this.onItemChanged(day);
      return;
    }
    const more = this.#describeActivities(day, drawn, count);
    const markup = more.map((activity) => app.template.render('calendar-list-activity', activity));
    this.#place.findDay(Number(day.id))?.insertAdjacentHTML('beforeend', markup.join(''));
  }

  /** Draws what can be visible while this day is at the top. */
  drawInSight(top: number): void {
    for (const visible of this.#findInSight(top)) this.draw(...visible);
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#place.watch();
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
          for (const day of nearest.slice(0, DAYS_AT_ONCE)) this.draw(day);
        },
      );
      await untilPainted();
    }
    this.#isDrawing = false;
    if (!this.scroll?.visibleHeight) return;
    // Now that the real heights are known, there may be enough room below the day.
    this.#place.settle();
  }

  /** The first visible day that is complete, and so keeps its height. Without one, the top day. */
  #findSeenDay(top = 0): HTMLElement | undefined {
    const height = this.scroll?.visibleHeight ?? 0;
    const complete = this.collection.filter((day) => Number(day.id) >= top && !this.#isMissing(day));
    const item = this.#place.findDay(Number(complete[0]?.id));
    return item && this.#place.getDistance(item) < height ? item : this.#place.findDay(top);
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
      this.#place.settle();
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
    this.#place.release();
    this.#fetchMore(dayjs(first).subtract(1, 'month').valueOf(), 2);
  }

  #fetchMore(startDate: number, count: number, options?: SetOptions): void {
    const endpoint = loadDays({ interval: 'month', startDate, count, query: this.query });
    this.collection.fetch({ ...options, endpoint, message: null });
  }

  override onScrollerScroll(): void {
    super.onScrollerScroll();
    this.#place.onScroll();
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
    this.#place.dispose();
    super._dispose();
  }
}
