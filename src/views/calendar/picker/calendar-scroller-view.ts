import dayjs from 'dayjs';
import { calendar } from '../../../app/utils/calendar';
import type { TarvoViewOptions } from '../../../ui/tarvo-view';
import { type DayItem, getMonth, getWeek } from './day-intervals';
import { type Direction, type SnapItem, SnapScrollerView } from './snap-scroller-view';

export interface CalendarScrollerOptions extends TarvoViewOptions {
  initialDate: number;
  /** Number of activities per day, by the day's id. */
  eventsMap: Map<number, number>;
}

/** A strip of days that marks today and the days with activities. */
abstract class CalendarScrollerView extends SnapScrollerView {
  declare options: CalendarScrollerOptions;
  override minValue = 0;

  override initialize(options: CalendarScrollerOptions): void {
    super.initialize(options);
    this.showInterval(options.initialDate);
  }

  override getAdditionalClass({ id }: SnapItem): string {
    return this.options.eventsMap.get(id) ? 'has_events' : '';
  }

  override isToday({ id }: SnapItem): boolean {
    return dayjs().isSame(id, 'day');
  }
}

/** Weeks next to each other. */
export class CalendarWeekScrollerView extends CalendarScrollerView {
  override className = 'snap-scroller calendar-week-scroller';

  getInterval(id: number, direction: Direction): DayItem[] {
    return getWeek(id, direction, calendar.getWeekStart());
  }
}

/** Months below each other. */
export class CalendarMonthScrollerView extends CalendarScrollerView {
  override className = 'snap-scroller calendar-month-scroller';
  override isVertical = true;

  getInterval(id: number, direction: Direction): DayItem[] {
    return getMonth(id, direction, calendar.getWeekStart());
  }
}
