import dayjs, { type ConfigType, type Dayjs, type PluginFunc } from 'dayjs';
import type { Duration } from 'dayjs/plugin/duration';
import type { User } from '../access/user';
import { app } from '../app';
import { convertFormat } from './date-formats';

declare module 'dayjs' {
  interface Dayjs {
    /** The date in the user's format. Includes the time unless `dateOnly` is set. */
    formatUser(dateOnly?: boolean, user?: User): string;
    /** The date in the server's format. Includes the time unless `dateOnly` is set. */
    formatServer(dateOnly?: boolean): string;
    /** Whether the date is between two others. The two dates are included by default. */
    isBetween(start: ConfigType, end: ConfigType, inclusive?: boolean): boolean;
  }
}

const SERVER_DATE_FORMAT = 'YYYY-MM-DD';

/**
 * The units in which a duration is shown, with their singular and plural labels. They count from the whole duration,
 * because `hours()` and `minutes()` are what is left after whole months.
 */
const DURATION_PARTS: { count: (duration: Duration) => number; one: string; several: string }[] = [
  { count: (span) => Math.floor(span.asDays()), one: 'LBL_DURATION_DAY', several: 'LBL_DURATION_DAYS' },
  {
    count: (span) => Math.floor(span.asHours()) % 24,
    one: 'LBL_DURATION_HOUR',
    several: 'LBL_DURATION_HOURS',
  },
  {
    count: (span) => Math.floor(span.asMinutes()) % 60,
    one: 'LBL_DURATION_MINUTE',
    several: 'LBL_DURATION_MINUTES',
  },
];

export function getUserDateFormat(user = app.user): string {
  return convertFormat(user.getPreference('datepref') || 'Y-m-d');
}

export function getUserTimeFormat(user = app.user): string {
  return convertFormat(user.getPreference('timepref') || 'H:i');
}

/** Adds the user's and the server's formats to the date library, and describes durations in words. */
export const userFormats: PluginFunc = (_options, DayjsClass) => {
  Object.assign(DayjsClass.prototype, { formatUser, formatServer, isBetween });
  const durations: Duration = Object.getPrototypeOf(dayjs.duration(0));
  const formatByTokens = durations.format;
  durations.format = function (this: Duration, tokens) {
    return tokens ? formatByTokens.call(this, tokens) : describeDuration(this);
  };
};

function formatUser(this: Dayjs, dateOnly = false, user = app.user): string {
  const dateFormat = getUserDateFormat(user);
  return this.format(dateOnly ? dateFormat : `${dateFormat} ${getUserTimeFormat(user)}`);
}

function formatServer(this: Dayjs, dateOnly = false): string {
  return this.locale('en').format(dateOnly ? SERVER_DATE_FORMAT : undefined);
}

function isBetween(this: Dayjs, start: ConfigType, end: ConfigType, inclusive = true): boolean {
  if (inclusive && (this.isSame(start) || this.isSame(end))) return true;
  return this.isAfter(start) && this.isBefore(end);
}

/** "1 day 2 hours" in the user's language. Less than a minute gives an empty string. */
function describeDuration(duration: Duration): string {
  return DURATION_PARTS.map((part) => ({ ...part, count: part.count(duration) }))
    .filter(({ count }) => count > 0)
    .map(({ count, one, several }) => `${count} ${app.lang.get(count === 1 ? one : several)}`)
    .join(' ');
}
