import { omit } from 'lodash-es';
import { ApiError } from '../http/api-error.ts';
import type { Crm } from './crm.ts';
import { isEmpty } from './field-kinds.ts';
import type { StoredRecord } from './record-store.ts';
import type { Scope } from './scope.ts';
import type { CrmUser } from './users.ts';
import { toWallTime } from './wall-time.ts';

type Values = Record<string, unknown>;

const DAY = 24 * 60 * 60 * 1000;
const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const ORDINALS = ['first', 'second', 'third', 'fourth'];

/** The limit for a series without an end. */
const MOST_APPOINTMENTS = 200;
const LONGEST_SERIES = 10 * 366;

/** Whether an appointment repeats on a day. Days are written as midnight in UTC, whatever the time zone. */
const RULES: Record<string, (rule: Values, first: Date, day: Date) => boolean> = {
  Daily: (rule, first, day) => isTurn(rule, (day.getTime() - first.getTime()) / DAY),
  Weekly: (rule, first, day) => {
    const weekdays = String(rule.repeat_dow || first.getUTCDay());
    const weeks = Math.floor(((day.getTime() - first.getTime()) / DAY + first.getUTCDay()) / 7);
    return isTurn(rule, weeks) && weekdays.includes(String(day.getUTCDay()));
  },
  Monthly: (rule, first, day) =>
    isTurn(rule, monthOf(day) - monthOf(first)) && isDayOfMonth(rule, first, day),
  Yearly: (rule, first, day) => {
    const months = monthOf(day) - monthOf(first);
    return months % 12 === 0 && isTurn(rule, months / 12) && isDayOfMonth(rule, first, day);
  },
};

function isTurn({ repeat_interval }: Values, distance: number): boolean {
  return distance % Math.max(1, Number(repeat_interval) || 1) === 0;
}

function monthOf(day: Date): number {
  return day.getUTCFullYear() * 12 + day.getUTCMonth();
}

function isDayOfMonth(rule: Values, first: Date, day: Date): boolean {
  const date = day.getUTCDate();
  if (rule.repeat_selector === 'Each') return String(rule.repeat_days).split(',').map(Number).includes(date);
  if (rule.repeat_selector !== 'On') return date === first.getUTCDate();
  const { repeat_unit: unit, repeat_ordinal: ordinal } = rule;
  if (unit !== 'Day' && unit !== WEEKDAYS[day.getUTCDay()]) return false;
  const step = unit === 'Day' ? 1 : 7;
  if (ordinal === 'last') return new Date(day.getTime() + step * DAY).getUTCMonth() !== day.getUTCMonth();
  return Math.ceil(date / step) === ORDINALS.indexOf(String(ordinal)) + 1;
}

/** The time zone in the user's profile. A series repeats on its days, wherever the user's phone is. */
export function zoneOf({ preferences: { timezone } }: CrmUser): string | undefined {
  return typeof timezone === 'string' ? timezone : undefined;
}

function toDay(moment: unknown, zone?: string): Date {
  const start = toWallTime(new Date(String(moment)), zone).getTime();
  return new Date(start - (start % DAY));
}

/** The days on which an appointment repeats, counted from its first day. */
export function repeatedDays(rule: Values, zone?: string): number[] {
  const fits = RULES[String(rule.repeat_type)];
  if (!fits) return [];
  const first = toDay(rule.date_start, zone);
  const last = isEmpty(rule.repeat_until)
    ? LONGEST_SERIES
    : (Date.parse(String(rule.repeat_until)) - first.getTime()) / DAY;
  const count = isEmpty(rule.repeat_until)
    ? Number(rule.repeat_count) || MOST_APPOINTMENTS
    : MOST_APPOINTMENTS;
  if (last < 0) throw new ApiError('invalid_parameter', 'Recurrence rules do not result in an event');
  const days: number[] = [];
  for (let day = 1; day <= last && days.length < Math.min(count, MOST_APPOINTMENTS) - 1; day++) {
    if (fits(rule, first, new Date(first.getTime() + day * DAY))) days.push(day);
  }
  return days;
}

/**
 * Creates the later appointments of a series, with the same guests as the first one. If the series has moved, those in
 * the past keep the status of the former ones.
 */
export function repeat({ crm, user }: Scope, first: StoredRecord, former: StoredRecord[] = []): void {
  const { fields, links } = crm.schema.module(first._module);
  const zone = zoneOf(user);
  const shared = omit(first, ['id', 'date_entered', 'date_modified']);
  for (const [index, days] of repeatedDays(first, zone).entries()) {
    const next = crm.records.create(first._module);
    Object.assign(next, shared, { repeat_parent_id: first.id });
    for (const name of ['date_start', 'date_end']) next[name] = shiftDays(first[name], days, zone);
    const isToCome = Date.parse(String(next.date_start)) > Date.now();
    next.status = isToCome ? fields.get('status')?.default : (former[index] ?? first).status;
    for (const link of links.values()) {
      if (!link.isPaired) continue;
      for (const guest of crm.relations.related(first, link)) crm.relations.connect(next, link, guest);
    }
  }
}

/** All appointments of the same series. The later ones hold the id of the first. */
export function seriesOf({ records }: Crm, record: StoredRecord): StoredRecord[] {
  const firstOf = ({ id, repeat_parent_id }: StoredRecord) => repeat_parent_id || id;
  return [...records.all(record._module)].filter((other) => firstOf(other) === firstOf(record));
}

/** When the first appointment is deleted on its own, the next one begins the series. */
export function handOver(crm: Crm, first: StoredRecord): void {
  const rest = seriesOf(crm, first).filter((one) => one.repeat_parent_id === first.id);
  for (const one of rest) {
    one.repeat_parent_id = one === rest[0] ? '' : rest[0]?.id;
    if (!isEmpty(one.repeat_count)) one.repeat_count = Number(one.repeat_count) - 1;
    crm.records.touch(one);
  }
}

/** The same time of day, also after the clocks have changed. A time that they skip is an hour later. */
function shiftDays(moment: unknown, days: number, zone?: string): string {
  const read = (time: number) => toWallTime(new Date(time), zone).getTime();
  const start = Date.parse(String(moment));
  const [shifted, wanted] = [start, read(start)].map((time) => time + days * DAY) as [number, number];
  const corrected = shifted - (read(shifted) - wanted);
  const isSkipped = read(corrected) !== wanted;
  return `${new Date(isSkipped ? shifted : corrected).toISOString().slice(0, 19)}Z`;
}
