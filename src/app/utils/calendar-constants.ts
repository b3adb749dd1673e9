/** What the parts of the calendar agree on. */
export const calendarConstants = {
  /** The weekday on which weeks start until the user chooses another one: Sunday. */
  WEEK_START: 0,
  /** Days in a week. */
  WEEK_LENGTH: 7,
  /** The periods of a load, as the date library names them. */
  Intervals: { DAY: 'day', WEEK: 'week', MONTH: 'month' },
  CalendarTypes: { MAIN: 'main' },
  CalendarFilters: { MY: 'my_calendars', OTHER: 'other_calendars' },
  /** A task without a start begins so many minutes after it is due: before, that is. */
  TaskStartShift: -15,
} as const;
