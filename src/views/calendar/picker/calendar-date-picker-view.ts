import type { EventHandler } from 'backbone';
import dayjs from 'dayjs';
import { calendar } from '../../../app/utils/calendar';
import type { BeanCollection } from '../../../framework/records/bean-collection';
import { SwitchContainerView } from '../../../ui/container/switch-container-view';
import type { ViewDefinition } from '../../../ui/container/view-definition';
import type { TarvoView } from '../../../ui/tarvo-view';
import { getActivities } from '../data/load-days';
import { CalendarMonthScrollerView, CalendarWeekScrollerView } from './calendar-scroller-view';
import { getActiveDay, getWeek } from './day-intervals';

/** The value is the index of the view. */
export const DisplayMode = { WEEK: 0, MONTH: 1 } as const;

interface ScrollEnd {
  first: number;
  last: number;
  isAutoScroll: boolean;
}

/**
 * A strip of weeks or a page per month. It fires "selection:change" with the day that the user picks, and
 * "interval:change" with the visible days after the user has scrolled.
 */
export class CalendarDatePickerView extends SwitchContainerView {
  override template = 'calendar-date-picker';
  override className = 'calendar-date-picker';
  override activeIndex: number = DisplayMode.WEEK;
  selectedDate = dayjs().startOf('day').valueOf();
  /** Number of activities per day, for the loaded days. */
  readonly #eventsMap = new Map<number, number>();

  override getViewDefs(): ViewDefinition[] {
    const common = { initialDate: dayjs().startOf('day').valueOf(), eventsMap: this.#eventsMap };
    return [
      { viewId: 'weekView', view: CalendarWeekScrollerView, ...common },
      { viewId: 'monthView', view: CalendarMonthScrollerView, ...common },
    ];
  }

  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    return {
      ...super.getChildViewEvents(child),
      'scroll:finish': ({ first, last, isAutoScroll }: ScrollEnd) => {
        const isManualScroll = !isAutoScroll;
        this.trigger('interval:change', { first, last, active: getActiveDay(first, last), isManualScroll });
      },
      'selection:change': (day: number) => {
        this.#setDate(day);
        this.trigger('selection:change', day);
      },
    };
  }

  /** The weekday names above the dates. */
  get headerItems(): string[] {
    return getWeek(Date.now(), 'current', calendar.getWeekStart()).map(({ id }) => dayjs(id).format('ddd'));
  }

  get #scroller(): CalendarWeekScrollerView | CalendarMonthScrollerView | undefined {
    return this.#scrollers.find((view) => view === this.currentView);
  }

  get #scrollers(): (CalendarWeekScrollerView | CalendarMonthScrollerView)[] {
    return this.getViews().filter(
      (view) => view instanceof CalendarWeekScrollerView || view instanceof CalendarMonthScrollerView,
    );
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#updateFooter();
  }

  switchMode(mode: number): void {
    if (mode !== this.activeIndex) this.switchView({ index: mode, skipLoad: true });
    this.#updateFooter();
  }

  /** Selects a day. Only fires an event if asked to. */
  setSelectedDate(day: number, isNotified = false): void {
    this.#setDate(day);
    this.#scroller?.setSelectedItem(day, isNotified);
  }

  #setDate(day: number): void {
    this.selectedDate = day;
    this.#updateFooter();
  }

  /** The strip of weeks shows the month and year of the selected day. */
  #updateFooter(): void {
    this.$('.calendar-datepicker__footer')
      .toggleClass('hide', this.activeIndex !== DisplayMode.WEEK)
      .text(calendar.writeDay(dayjs(this.selectedDate), 'dddd MMMM D, YYYY', { year: 'numeric' }));
  }

  /** The first day of the week has changed: recreate everything. */
  applySettings(): void {
    this.#eventsMap.clear();
    for (const scroller of this.#scrollers) scroller.dispose();
    if (!this._rendered) return;
    this.render();
    this.setSelectedDate(this.selectedDate);
  }

  /** Marks the days with activities in these collections, now and after each load. */
  trackChanges(collections: BeanCollection[]): void {
    for (const collection of collections) {
      this.stopListening(collection, 'sync');
      this.listenTo(collection, 'sync', () => this.#countEvents(collection));
      this.#countEvents(collection);
    }
  }

  #countEvents(days: BeanCollection): void {
    for (const day of days.models) this.#eventsMap.set(Number(day.id), getActivities(day).length);
    for (const scroller of this.#scrollers) scroller.forceUpdate();
  }
}
