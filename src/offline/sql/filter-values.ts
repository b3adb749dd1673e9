import dayjs from 'dayjs';
import { isFlagType, isJsonType, isMomentType } from '../../framework/metadata/field-types';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { getTimestamp } from '../../framework/utils/timing';
import type { SqlValue } from '../../plugins/platform-calls';
import { getSqlTypeByMetaType } from './column-types';

/** How to compare the values of a field. Lists and objects can't be compared, except for tags and teams. */
export type ValueKind = 'text' | 'integer' | 'real' | 'flag' | 'date' | 'moment' | 'tags' | 'teams';

export function kindOf({ type = '' }: FieldDefinition): ValueKind | undefined {
  if (type === 'tag') return 'tags';
  if (type === 'team_list') return 'teams';
  if (isJsonType(type)) return undefined;
  if (isFlagType(type)) return 'flag';
  if (type === 'date') return 'date';
  if (isMomentType(type)) return 'moment';
  const column = getSqlTypeByMetaType(type);
  if (column === 'INTEGER') return 'integer';
  return column === 'REAL' ? 'real' : 'text';
}

export type Span = [from: SqlValue, to: SqlValue];

/**
 * Converts a value in a filter to the range of stored values that match it: a day matches all times of that day, from
 * midnight to midnight on the phone.
 */
const SPANS: { [Kind in ValueKind]?: (value: unknown) => Span | undefined } = {
  text: (value) => (isPlain(value) ? just(String(value)) : undefined),
  integer: toNumberSpan,
  real: toNumberSpan,
  flag: (value) => {
    const index = ['false', 'true', '0', '1', ''].indexOf(String(value));
    return index < 0 ? undefined : just(index === 1 || index === 3 ? 1 : 0);
  },
  date: (value) => {
    return toTime(value) === undefined ? undefined : just(dayjs(String(value)).format('YYYY-MM-DD'));
  },
  moment: (value) => {
    const time = toTime(value);
    if (time === undefined) return undefined;
    if (String(value).length > 10) return just(getTimestamp(time));
    const day = dayjs(String(value));
    return [getTimestamp(day), getTimestamp(day.endOf('day'))];
  },
};

export function spanOf(kind: ValueKind, value: unknown): Span | undefined {
  return SPANS[kind]?.(value);
}

function toNumberSpan(value: unknown): Span | undefined {
  const isNumber = typeof value === 'number' || /^-?\d+(\.\d+)?$/.test(String(value));
  return isNumber ? just(Number(value)) : undefined;
}

function toTime(value: unknown): number | undefined {
  const time = /^\d{4}-\d\d-\d\d/.test(String(value)) ? Date.parse(String(value)) : Number.NaN;
  return Number.isNaN(time) ? undefined : time;
}

const just = (value: SqlValue): Span => [value, value];
const isPlain = (value: unknown) => ['string', 'number', 'boolean'].includes(typeof value);

type Unit = 'day' | 'month' | 'year';

/** From the start of one unit to the end of another, relative to the current one on the phone. */
const DATE_RANGES: Record<string, [unit: Unit, from: number, to: number]> = {
  yesterday: ['day', -1, -1],
  today: ['day', 0, 0],
  tomorrow: ['day', 1, 1],
  last_7_days: ['day', -6, 0],
  next_7_days: ['day', 0, 6],
  last_30_days: ['day', -29, 0],
  next_30_days: ['day', 0, 29],
  last_month: ['month', -1, -1],
  this_month: ['month', 0, 0],
  next_month: ['month', 1, 1],
  last_year: ['year', -1, -1],
  this_year: ['year', 0, 0],
  next_year: ['year', 1, 1],
};

/** The first and last day of a named range. */
export function parseRange(name: string): [first: string, last: string] | undefined {
  const range = Object.hasOwn(DATE_RANGES, name) ? DATE_RANGES[name] : undefined;
  if (!range) return undefined;
  const [unit, from, to] = range;
  const days = [dayjs().add(from, unit).startOf(unit), dayjs().add(to, unit).endOf(unit)];
  const [first = '', last = ''] = days.map((day) => day.format('YYYY-MM-DD'));
  return [first, last];
}
