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

/** Index of the view that shows it. */
export const DisplayMode = { WEEK: 0, MONTH: 1 } as const;

interface ScrollEnd {
  first: number;
  last: number;
  isAutoScroll: boolean;
}

/**
 * A strip of weeks or a sheet for each month. It says "selection:change" with the day that the user picks, and
 * "interval:change" with the days between which the user has scrolled it to.
 */
export class CalendarDatePickerView extends SwitchContainerView {
  override template = 'calendar-date-picker';
  override className = 'calendar-date-picker';
  override activeIndex: number = DisplayMode.WEEK;
  selectedDate = dayjs().startOf('day').valueOf();
  /** How many activities there are on a day, as far as it was loaded. */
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

  /** The days of a week, for the line above the dates. */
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

  /** Selects a day. The picker says so only when it is asked to. */
  setSelectedDate(day: number, isNotified = false): void {
    this.#setDate(day);
    this.#scroller?.setSelectedItem(day, isNotified);
  }

  #setDate(day: number): void {
    this.selectedDate = day;
    this.#updateFooter();
  }

  /** A strip of weeks says in which month and year its day lies. */
  #updateFooter(): void {
    this.$('.calendar-datepicker__footer')
      .toggleClass('hide', this.activeIndex !== DisplayMode.WEEK)
      .text(calendar.writeDay(dayjs(this.selectedDate), 'dddd MMMM D, YYYY', { year: 'numeric' }));
  }

  /** Weeks start on another day: everything is made anew. */
  applySettings(): void {
    this.#eventsMap.clear();
    for (const scroller of this.#scrollers) scroller.dispose();
    if (!this._rendered) return;
    this.render();
    this.setSelectedDate(this.selectedDate);
  }

  /** Marks the days of these collections that have activities, now and whenever they have been loaded. */
  trackChanges(collections: BeanCollection[]): void {
    for (const collection of collections) {
      this.stopListening(collection, 'sync');
      this.listenTo(collection, 'sync', () => this.#countEvents(collection));
    }
  }

  #countEvents(days: BeanCollection): void {
    for (const day of days.models) this.#eventsMap.set(Number(day.id), getActivities(day).length);
    for (const scroller of this.#scrollers) scroller.forceUpdate();
  }
}
