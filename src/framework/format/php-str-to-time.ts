import dayjs, { type Dayjs, type ManipulateType } from 'dayjs';
import utc from 'dayjs/plugin/utc';

dayjs.extend(utc);

type Step = (date: Dayjs, match: RegExpExecArray) => Dayjs;

const OFFSETS: Record<string, number> = { next: 1, last: -1, this: 0 };

/** The expressions that a text can contain, in the order in which they're tried. Each one changes the date. */
const PARTS: [pattern: RegExp, step: Step][] = [
  [/^now/, (date) => date],
  [/^(?:today|midnight)/, (date) => date.startOf('day')],
  [/^noon/, (date) => date.startOf('day').hour(12)],
  [/^yesterday/, (date) => date.startOf('day').subtract(1, 'day')],
  [/^tomorrow/, (date) => date.startOf('day').add(1, 'day')],
  [/^(first|last) day of(?: (next|last|this) month)?/, moveToMonthEnd],
  [
    /^([+-]?\s?\d{1,6}) ?(sec(?:ond)?|min(?:ute)?|hour|day|week|month|year)s?( ago)?/,
    (date, [, count = '', unit, ago]) => move(date, Number(count.replace(/\s/g, '')) * (ago ? -1 : 1), unit),
  ],
  [
    /^(next|last|this) (day|week|month|year)/,
    (date, [, which = '', unit]) => move(date, OFFSETS[which], unit),
  ],
];

const UNITS: Record<string, ManipulateType> = { sec: 'second', min: 'minute' };

function move(date: Dayjs, count = 0, unit = 'day'): Dayjs {
  return date.add(count, UNITS[unit] ?? (unit as ManipulateType));
}

function moveToMonthEnd(date: Dayjs, [, end, which = 'this']: RegExpExecArray): Dayjs {
  const month = move(date, OFFSETS[which], 'month');
  return end === 'first' ? month.startOf('month') : month.endOf('month');
}

/**
 * Parses a date as servers write it, including relative ones such as "-7 DAY" or "first day of next month". Returns
 * seconds since 1970, or false if the text can't be parsed. Relative days are the phone's own; a date that names no time
 * zone is in UTC.
 */
export function phpStrToTime(text: string): number | false {
  const time = /^\s*\d{4}-\d\d-\d\d/.test(text) ? dayjs.utc(text).valueOf() : readRelative(text);
  return time === undefined || Number.isNaN(time) ? false : Math.floor(time / 1000);
}

function readRelative(text: string): number | undefined {
  let rest = text.trim().toLowerCase();
  if (!rest) return undefined;
  let date = dayjs();
  while (rest) {
    const found = PARTS.map(([pattern, step]) => ({ match: pattern.exec(rest), step })).find(
      ({ match }) => match,
    );
    if (!found?.match) return undefined;
    date = found.step(date, found.match);
    rest = rest.slice(found.match[0].length).trim();
  }
  return date.valueOf();
}
