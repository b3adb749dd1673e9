type Unit = 'day' | 'month' | 'quarter' | 'year';

/** From the start of one unit to the end of another, counted from the current one. */
const RANGES: Record<string, [unit: Unit, from: number, to: number]> = {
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
  last_quarter: ['quarter', -1, -1],
  this_quarter: ['quarter', 0, 0],
  next_quarter: ['quarter', 1, 1],
  last_year: ['year', -1, -1],
  this_year: ['year', 0, 0],
  next_year: ['year', 1, 1],
  previous_fiscal_quarter: ['quarter', -1, -1],
  current_fiscal_quarter: ['quarter', 0, 0],
  next_fiscal_quarter: ['quarter', 1, 1],
  previous_fiscal_year: ['year', -1, -1],
  current_fiscal_year: ['year', 0, 0],
  next_fiscal_year: ['year', 1, 1],
};

/** The first and last day of a named range, as `2024-05-31`. Ignores the prefix of ranges in reports. */
export function dateRange(name: string, now = new Date()): [first: string, last: string] | undefined {
  const key = name.replace(/^tp_/, '');
  const range = Object.hasOwn(RANGES, key) ? RANGES[key] : undefined;
  if (!range) return undefined;
  const [unit, from, to] = range;
  return [toDay(startOf(unit, from, now)), toDay(startOf(unit, to + 1, now) - 1)];
}

function startOf(unit: Unit, offset: number, now: Date): number {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()];
  if (unit === 'day') return Date.UTC(year, month, day + offset);
  if (unit === 'month') return Date.UTC(year, month + offset);
  if (unit === 'quarter') return Date.UTC(year, (Math.floor(month / 3) + offset) * 3);
  return Date.UTC(year + offset, 0);
}

function toDay(milliseconds: number): string {
  return new Date(milliseconds).toISOString().slice(0, 10);
}

const SPANS: Record<string, number> = { HOUR: 1 / 24, DAY: 1, WEEK: 7, MONTH: 30, YEAR: 365 };

/** Converts a relative time such as `-7 DAY` to a timestamp in milliseconds. */
export function relativeTime(text: string, now = Date.now()): number | undefined {
  const [, count, unit = ''] = /^([+-]?\d{1,4}) (HOUR|DAY|WEEK|MONTH|YEAR)S?$/i.exec(text) ?? [];
  const days = SPANS[unit.toUpperCase()];
  return days === undefined ? undefined : now + Number(count) * days * 86_400_000;
}
