import { isEqual, isMatch, maxBy, pickBy } from 'lodash-es';
import { app } from '../../framework/app';
import { getTimeZone } from '../../framework/format/time-zones';
import type { Attributes } from '../../framework/records/model';
import { toWallTime } from '../../framework/utils/wall-time';

/**
 * How a monthly or yearly rule selects its days: the same day each time, a list of days, or a pattern such as the first
 * Monday.
 */
export const RepeatSelector = { NONE: 'None', EACH: 'Each', ON: 'On' } as const;

export const DAY = 24 * 60 * 60 * 1000;
export const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
export const ORDINALS = ['first', 'second', 'third', 'fourth'];

const LAST_DAY = { repeat_selector: RepeatSelector.ON, repeat_ordinal: 'last', repeat_unit: 'Day' };

export function toPhoneDay(moment: unknown): Date {
  return toWallTime(new Date(String(moment)));
}

/** The server repeats an event on days in the time zone of the user's profile. The phone can be in another one. */
export function toProfileDay(moment: unknown, zone = app.user.getPreference('timezone')): Date {
  return toWallTime(new Date(String(moment)), zone);
}

/** By how many days the calendar of the user's profile is ahead of the phone's when an event starts: -1, 0 or 1. */
function getLead(start: unknown, zone?: string): number {
  const [there = 0, here = 0] = [toProfileDay(start, zone), toPhoneDay(start)].map((day) =>
    Math.floor(day.getTime() / DAY),
  );
  return there - here || 0;
}

/** Whether an event can be on another day in the time zone of the user's profile than on the phone. */
export function hasOtherDays(): boolean {
  const zone = app.user.getPreference('timezone');
  return Boolean(zone) && zone !== getTimeZone();
}

/**
 * When the first of these events would start if it were at the same time of the day as most of them. Its series repeats by that
 * time, also after somebody has moved the first event alone.
 */
export function findUsualStart(starts: unknown[]): string {
  const times = starts.map((start) => toProfileDay(start).getTime() % DAY);
  const [own = 0] = times;
  const usual = maxBy(times, (time) => times.filter((other) => other === time).length) ?? own;
  return new Date(Date.parse(String(starts[0])) + usual - own).toISOString();
}

/** Converts a rule with the days that the user sees. */
export function toProfileDays(rule: Attributes): Attributes {
  return nameDays(rule, getLead(rule.date_start));
}

/** Names the same days in the calendar of the user's profile, which is ahead of the one that named them by -1, 0 or 1 days. */
export function nameDays(rule: Attributes, lead: number): Attributes {
  const { date_start: start, repeat_type: type, repeat_selector: selector } = rule;
  const moved = moveDays(rule, lead);
  const isNamed = selector === RepeatSelector.EACH || selector === RepeatSelector.ON;
  const isSameDay = (type === 'Monthly' || type === 'Yearly') && !isNamed;
  if (!lead || !isSameDay || !isLastOfMonth(start)) return moved;
  // The same day would be another one in shorter months, or miss them.
  return lead < 0 || toProfileDay(start).getUTCDate() === 31 ? { ...moved, ...LAST_DAY } : moved;
}

/** Converts a rule with the days of the user's profile, which can have had another time zone then. */
export function toPhoneDays(rule: Attributes, zone?: string): Attributes {
  const { date_start: start } = rule;
  const lead = getLead(start, zone);
  const isSameDay = lead && isMatch(rule, LAST_DAY) && isLastOfMonth(start, zone);
  return moveDays(isSameDay ? { ...rule, repeat_selector: RepeatSelector.NONE } : rule, -lead);
}

/**
 * The profile has got another time zone since the user has changed these values of a record. Returns those of its rule, with
 * the same days for the user.
 */
export function followTimeZone(
  record: Attributes | undefined,
  changed: Attributes,
  formerZone?: string,
): Attributes {
  if (!formerZone || formerZone === app.user.getPreference('timezone')) return {};
  const values = { ...record, ...changed };
  const { repeat_days: days, repeat_dow: weekdays } = values;
  const lists = { repeat_days: String(days ?? '').split(','), repeat_dow: [...String(weekdays ?? '')] };
  const lead = getLead(values.date_start) - getLead(values.date_start, formerZone);
  const { repeat_days, repeat_dow, ...rule } = nameDays({ ...values, ...lists }, lead);
  const all = {
    ...rule,
    repeat_days: String(repeat_days),
    repeat_dow: String(repeat_dow).replaceAll(',', ''),
  };
  return pickBy(all, (_value, name) => name in changed && name.startsWith('repeat_'));
}

function isLastOfMonth(start: unknown, zone?: string): boolean {
  return new Date(toProfileDay(start, zone).getTime() + DAY).getUTCDate() === 1;
}

/** Names the same days in a calendar that is ahead by -1, 0 or 1 days. */
function moveDays(rule: Attributes, lead: number): Attributes {
  if (!lead) return rule;
  const { repeat_dow: weekdays, repeat_until: until } = rule;
  return {
    ...rule,
    repeat_dow: Array.isArray(weekdays) ? weekdays.map((day) => String(moveWeekday(day, lead))) : weekdays,
    repeat_until: moveDate(until, lead),
    ...moveDaysOfMonth(rule, lead),
  };
}

function moveDate(date: unknown, lead: number): unknown {
  const time = Date.parse(String(date)) + lead * DAY;
  return Number.isNaN(time) ? date : new Date(time).toISOString().slice(0, 10);
}

function moveWeekday(day: unknown, lead: number): number {
  return (Number(day) + lead + 7) % 7;
}

function moveDaysOfMonth(rule: Attributes, lead: number): Attributes {
  const { repeat_selector: selector, repeat_days: days, repeat_ordinal: ordinal, repeat_unit: unit } = rule;
  if (selector === RepeatSelector.EACH && Array.isArray(days)) {
    // The day before the first one has another date each month.
    if (lead < 0 && isEqual(days, ['1'])) return LAST_DAY;
    return { repeat_days: days.map((day) => String(((Number(day) + lead + 30) % 31) + 1)) };
  }
  if (selector !== RepeatSelector.ON) return {};
  if (unit !== 'Day') return { repeat_unit: WEEKDAYS[moveWeekday(WEEKDAYS.indexOf(String(unit)), lead)] };
  const names = ['last', ...ORDINALS];
  return { repeat_ordinal: names[names.indexOf(String(ordinal)) + lead] ?? ordinal };
}
