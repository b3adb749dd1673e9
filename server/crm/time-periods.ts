import dayjs from 'dayjs';

/** A quarter of a year, the unit for sales forecasts. */
export interface TimePeriod {
  /** For example "2026-q2". */
  id: string;
  name: string;
  /** First day. */
  start: string;
  /** First day of the next period. */
  end: string;
}

/** The periods that clients can choose: from two quarters ago to three quarters ahead. */
const CHOICES = [-2, -1, 0, 1, 2, 3];

/** The period of a day or a moment, in local time; by default the current one. */
export function periodOf(time?: string | number): TimePeriod {
  return toPeriod(numberOf(time));
}

/** The choices of a server without forecasts: this quarter, the next one, and this year. */
const PLAIN_CHOICES: Record<string, () => TimePeriod | undefined> = {
  0: () => periodOf(),
  3: () => listPeriods()[3],
  12() {
    const year = new Date().getFullYear();
    return { id: '12', name: String(year), start: toDay(year, 0), end: toDay(year + 1, 0) };
  },
};

/** Finds a period by its id. */
export function findPeriod(id: string): TimePeriod | undefined {
  if (PLAIN_CHOICES[id]) return PLAIN_CHOICES[id]();
  const [, year, quarter] = /^(\d{4})-q([1-4])$/.exec(id) ?? [];
  return year ? toPeriod(Number(year) * 4 + Number(quarter) - 1) : undefined;
}

export function listPeriods(): TimePeriod[] {
  return CHOICES.map((offset) => toPeriod(numberOf() + offset));
}

/** The first days of the three months in a period, and the first day after them. */
export function monthsOf({ start }: TimePeriod): string[] {
  const [year = 0, month = 0] = start.split('-').map(Number);
  return [0, 1, 2, 3].map((offset) => toDay(year, month - 1 + offset));
}

/** Periods are numbered from year 0. */
function numberOf(time?: string | number): number {
  const date = dayjs(time);
  return date.year() * 4 + Math.floor(date.month() / 3);
}

function toPeriod(number: number): TimePeriod {
  const [year, quarter] = [Math.floor(number / 4), number % 4];
  return {
    id: `${year}-q${quarter + 1}`,
    name: `Q${quarter + 1} ${year}`,
    start: toDay(year, quarter * 3),
    end: toDay(year, quarter * 3 + 3),
  };
}

function toDay(year: number, month: number): string {
  return new Date(Date.UTC(year, month)).toISOString().slice(0, 10);
}
