import dayjs, { type ConfigType, type Dayjs } from 'dayjs';
import { calendar } from '../../../app/utils/calendar';
import { calendarConstants } from '../../../app/utils/calendar-constants';
import type { Period } from './calendar-activity';

const { WEEK_LENGTH } = calendarConstants;

/** A number of days, weeks or months, starting with the one that contains the date. */
export interface PeriodRequest {
  interval: 'day' | 'week' | 'month';
  startDate?: ConfigType;
  count?: number;
}

/**
 * The first day of the week that contains the date. The user's settings determine the first weekday, not the language.
 */
export function getStartOfWeek(date: ConfigType, weekStart: number): Dayjs {
  const day = dayjs(date);
  return calendar.addDays(day, -((day.day() - weekStart + WEEK_LENGTH) % WEEK_LENGTH));
}

/** Calculates the period in local time. Days with a clock change are shorter or longer. */
export function calculateDateRange(
  { interval, startDate, count = 1 }: PeriodRequest,
  weekStart: number,
): Period {
  const start =
    interval === 'week' ? getStartOfWeek(startDate, weekStart) : dayjs(startDate).startOf(interval);
  const end =
    interval === 'month'
      ? start.add(count - 1, 'month').endOf('month')
      : calendar.addDays(start, count * (interval === 'week' ? WEEK_LENGTH : 1) - 1).endOf('day');
  return { startDate: start, endDate: end };
}
