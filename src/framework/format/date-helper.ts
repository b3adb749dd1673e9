import dayjs, { type ConfigType, type Dayjs } from 'dayjs';
import customParseFormat from 'dayjs/plugin/customParseFormat';
import duration from 'dayjs/plugin/duration';
import relativeTime from 'dayjs/plugin/relativeTime';
import utc from 'dayjs/plugin/utc';
import { app } from '../app';
import { convertFormat, formatDate, toDatepickerFormat } from './date-formats';
import { setDateLocale } from './date-locales';
import {
  guessFormat,
  isIso,
  isNoDate,
  parseDate,
  parseFormat,
  stripIsoTimeDelimterAndTZ,
} from './date-parsing';
import { getUserDateFormat, getUserTimeFormat, userFormats } from './date-plugin';
import { parseDisplayDefault } from './display-default';
import { phpStrToTime } from './php-str-to-time';
import { getRelativeTimeLabel } from './relative-time';
import { roundTime, toUTC, UTCtoLocalTime, UTCtoTimezone } from './time-zones';

declare module '../app' {
  interface Services {
    date: DateHelper;
  }
}

/** Thrown when a value can't be compared because it isn't a valid date. */
export class InvalidException extends Error {
  override name = 'InvalidException';
  readonly date: unknown;

  constructor(message: string, date: unknown) {
    super(message);
    this.date = date;
  }
}

/**
 * Called with a value, it creates a date of the date library; without one, the current date. Its members are helper
 * functions.
 */
export type DateHelper = ReturnType<typeof createDateHelper>;

/** Creates the date service and adds the app's formats to the date library. */
export function createDateHelper() {
  dayjs.extend(utc);
  dayjs.extend(duration);
  dayjs.extend(relativeTime);
  dayjs.extend(customParseFormat);
  dayjs.extend(userFormats);

  function date(value?: ConfigType, format?: string, locale?: string): Dayjs {
    return dayjs(isNoDate(value) ? '' : value, format, locale);
  }

  return Object.assign(date, {
    utc: dayjs.utc,
    duration: dayjs.duration,
    locale,
    InvalidException,
    compare,
    convertFormat,
    format: formatDate,
    getUserDateFormat,
    getUserTimeFormat,
    phpStrToTime,
    toDatepickerFormat,
    ...olderOperations,
  });
}

/** Sets the language of dates. Without one, returns the current language, as the date library does. */
function locale(): string;
function locale(language: string): Promise<void>;
function locale(language?: string): string | Promise<void> {
  return language ? setDateLocale(language) : dayjs.locale();
}

/** Returns -1 if the first date is before the second, 1 if it's after, otherwise 0. */
function compare(a: ConfigType, b: ConfigType): number {
  const invalid = [a, b].find((value) => !dayjs(value).isValid());
  if (invalid !== undefined) throw new InvalidException('Invalid date passed for comparison.', invalid);
  return Math.sign(dayjs(a).diff(b));
}

/** Kept for extensions; the app's own code imports these functions. */
const olderOperations = {
  parse: deprecated('parse', parseDate),
  guessFormat: deprecated('guessFormat', guessFormat),
  parseFormat: deprecated('parseFormat', parseFormat),
  roundTime: deprecated('roundTime', roundTime),
  UTCtoLocalTime: deprecated('UTCtoLocalTime', UTCtoLocalTime),
  UTCtoTimezone: deprecated('UTCtoTimezone', UTCtoTimezone),
  toUTC: deprecated('toUTC', toUTC),
  getRelativeTimeLabel: deprecated('getRelativeTimeLabel', getRelativeTimeLabel),
  parseDisplayDefault: deprecated('parseDisplayDefault', parseDisplayDefault),
  stripIsoTimeDelimterAndTZ: deprecated('stripIsoTimeDelimterAndTZ', stripIsoTimeDelimterAndTZ),
  isIso: deprecated('isIso', isIso),
};

function deprecated<Args extends unknown[], Result>(name: string, operation: (...args: Args) => Result) {
  return (...args: Args): Result => {
    app.logger.warn(
      `The function \`Utils.Date.${name}()\` is deprecated and will be removed in a future release. Please do not use it`,
    );
    return operation(...args);
  };
}
