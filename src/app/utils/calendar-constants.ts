/** Constants shared by the parts of the calendar. */
export const calendarConstants = {
  /** Default first day of the week: Sunday. */
  WEEK_START: 0,
  /** Days in a week. */
  WEEK_LENGTH: 7,
  /** Periods that can be loaded, by their name in the date library. */
  Intervals: { DAY: 'day', WEEK: 'week', MONTH: 'month' },
  CalendarTypes: { MAIN: 'main' },
  CalendarFilters: { MY: 'my_calendars', OTHER: 'other_calendars' },
  /**
   * Tasks without a start time begin this many minutes after their due date. The value is negative, so they begin
   * before it.
   */
  TaskStartShift: -15,
} as const;
