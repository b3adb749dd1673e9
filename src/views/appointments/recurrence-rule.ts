import { castArray, intersection, isEqual, maxBy, omit, pick, sortBy } from 'lodash-es';
import {
  DAY,
  nameDays,
  ORDINALS,
  RepeatSelector,
  toPhoneDay,
  toPhoneDays,
  toProfileDay,
  toProfileDays,
  WEEKDAYS,
} from '../../app/utils/profile-days';
import {
  RepeatEndTypes,
  type RepeatFieldName,
  RepeatFieldNames,
  RepeatType,
} from '../../fields/recurrence/repeat-fields';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import type { Attributes } from '../../framework/records/model';
import { isEmptyValue } from '../../framework/utils/objects';
import { getSelectors, getVisibleRepeatFields } from './visible-repeat-fields';

/** The fields of a rule that the server stores. */
const STORED = Object.values(omit(RepeatFieldNames, 'REPEAT', 'REPEAT_PARENT_ID'));

/** What fields hold that can't be empty, unless the rule uses them. */
const DEFAULTS: Attributes = { repeat_interval: 1, repeat_selector: RepeatSelector.NONE };

export function isRepeating({ repeat_type: type }: Attributes): boolean {
  return Object.values<unknown>(RepeatType).includes(type);
}

/** Adds the values that a rule needs after its type has changed. */
export function completeRule(rule: Attributes): Attributes {
  const { repeat_type: type, repeat_selector: selector, repeat_dow: weekdays, date_start: start } = rule;
  const selectors = getSelectors(type);
  if (selectors.length && selector && !selectors.includes(String(selector))) {
    return { repeat_selector: RepeatSelector.NONE };
  }
  const isWeekdayMissing =
    getVisibleRepeatFields(rule).includes('repeat_dow') && !(Array.isArray(weekdays) && weekdays.length);
  return isWeekdayMissing && start ? { repeat_dow: [String(new Date(String(start)).getDay())] } : {};
}

const WEEK = 7 * DAY;

/** The values that fit a day, by the fields with which a rule names its days. */
const DAY_VALUES: Partial<Record<RepeatFieldName, (day: Date) => unknown[]>> = {
  repeat_dow: (day) => [String(day.getUTCDay())],
  repeat_days: (day) => [String(day.getUTCDate())],
  repeat_unit: (day) => [WEEKDAYS[day.getUTCDay()]],
  repeat_ordinal: (day) => {
    const ordinal = ORDINALS[Math.ceil(day.getUTCDate() / 7) - 1] ?? 'last';
    const isLast = new Date(day.getTime() + WEEK).getUTCMonth() !== day.getUTCMonth();
    return isLast ? [ordinal, 'last'] : [ordinal];
  },
};

const DAY_FIELDS = ['repeat_selector', 'repeat_until', ...Object.keys(DAY_VALUES)];

/**
 * Moves a record's rule with the first event. The user still sees the same days, unless the rule names only that of the
 * former start.
 */
export function followStart(record: Attributes, former: unknown, start: unknown): Attributes {
  return convertDays(record, former, start, getDaysOf);
}

/** Names the days that the user has seen so far for a series whose first event was moved without the others. */
export function keepDays(record: Attributes, former: unknown, start: unknown): Attributes {
  return convertDays(record, former, start);
}

/**
 * Names the days on which the events of a series are. The server keeps the names from when the series was made, and the user's
 * profile can have got another time zone since.
 */
export function nameEventDays(record: Attributes, starts: unknown[]): Attributes {
  const days = starts.map((start) => toProfileDay(start));
  const rules = [0, 1, -1].map((lead) => nameDays(readLists(record), lead));
  const best = maxBy(rules, (rule) => countDays(rule, days));
  if (!best || best === rules[0]) return {};
  const named = Object.entries(pick(best, DAY_FIELDS));
  return Object.fromEntries(named.map(([name, value]) => [name, toStoredValue(name, value)]));
}

/** Counts the days that a rule names. A daily rule only says which one is the last. */
function countDays(rule: Attributes, days: Date[]): number {
  const { repeat_type: type, repeat_interval: interval } = rule;
  if (type !== RepeatType.DAILY) return days.filter((day) => isDayOf(rule, day)).length;
  const step = Number(interval || 1);
  const last = Math.max(...days.map(Number));
  const distances = sortBy(days.map((day) => Math.round((last - Number(day)) / DAY)));
  // Otherwise, somebody has moved single events. The first one can be further away, because only the last others are loaded.
  const isInTurn = distances
    .slice(0, Math.max(2, days.length - 1))
    .every((each, index) => each === index * step);
  return Number(isInTurn && isDayOf(rule, new Date(last)) && !isDayOf(rule, new Date(last + step * DAY)));
}

function isDayOf(rule: Attributes, day: Date): boolean {
  const { repeat_type: type, repeat_selector: selector, repeat_unit: unit, repeat_until: until } = rule;
  if (until && day.getTime() >= Date.parse(String(until)) + DAY) return false;
  const date = day.getUTCDate();
  if (getSelectors(type).length && (selector || RepeatSelector.NONE) === RepeatSelector.NONE) {
    return date === toProfileDay(rule.date_start).getUTCDate();
  }
  if (selector === RepeatSelector.ON && unit === 'Day') {
    const isLast = new Date(day.getTime() + DAY).getUTCDate() === 1;
    return rule.repeat_ordinal === (isLast ? 'last' : ORDINALS[date - 1]);
  }
  return getVisibleRepeatFields(rule).every((name) => {
    const fitting = DAY_VALUES[name]?.(day);
    return !fitting || intersection(fitting, castArray(rule[name])).length > 0;
  });
}

function convertDays(
  record: Attributes,
  former: unknown,
  start: unknown,
  choose?: (start: unknown, rule: Attributes) => Attributes,
): Attributes {
  const rule = toRule({ ...record, date_start: former });
  const values = toRecordValues({ ...rule, ...choose?.(start, rule), date_start: start });
  const names: string[] = [record, rule, values].flatMap(getVisibleRepeatFields);
  return pick(values, intersection(DAY_FIELDS, names));
}

/** Names the day of the start in the same way as a rule. Returns nothing if the rule names others than its first event. */
function getDaysOf(start: unknown, rule: Attributes): Attributes {
  const values: Attributes = {};
  for (const name of getVisibleRepeatFields(rule)) {
    const valuesOf = DAY_VALUES[name];
    if (!valuesOf) continue;
    const [before = [], after = []] = [rule.date_start, start].map((moment) => valuesOf(toPhoneDay(moment)));
    const value = String(rule[name]);
    if (!before.includes(value)) return {};
    const day = after.includes(value) ? value : after[0];
    values[name] = Array.isArray(rule[name]) ? [day] : day;
  }
  return values;
}

/**
 * Lets a rule follow each new start of its series. Always begins with the rule that the user has chosen, so that it is
 * the same again when the series moves back.
 */
export class MovingRule {
  #chosen: Attributes = {};
  #former: unknown;
  #moved?: Attributes;

  /** Returns the days of the rule. The start may be empty until the user has chosen another one. */
  follow(rule: Attributes, former: unknown, start: unknown): Attributes {
    const days = pick(rule, ['repeat_type', ...DAY_FIELDS]);
    if (!isEqual(days, this.#moved)) [this.#chosen, this.#former] = [days, former];
    this.#moved = start ? { ...this.#chosen, ...followStart(this.#chosen, this.#former, start) } : days;
    return this.#moved;
  }
}

/** Converts the record's values to a rule with the days that the user sees. The server sends lists as text. */
export function toRule(values: Attributes): Attributes {
  const { repeat_until: until } = values;
  return toPhoneDays({
    ...DEFAULTS,
    ...readLists(values),
    repeat_end_type: until ? RepeatEndTypes.UNTIL : RepeatEndTypes.OCCURRENCES,
  });
}

function readLists(values: Attributes): Attributes {
  const { repeat_days: days, repeat_dow: weekdays } = values;
  return {
    ...values,
    repeat_days: days && typeof days === 'string' ? days.split(',') : days,
    repeat_dow: typeof weekdays === 'string' ? [...weekdays] : weekdays,
  };
}

/** Converts the rule to the record's values. Resets unused ones, so that nothing of an earlier rule stays in effect. */
export function toRecordValues(rule: Attributes): Attributes {
  const values = toProfileDays(rule);
  const names = isRepeating(rule) ? getVisibleRepeatFields(values) : [];
  return Object.fromEntries(
    STORED.map((name) => [
      name,
      names.includes(name) ? toStoredValue(name, values[name]) : (DEFAULTS[name] ?? ''),
    ]),
  );
}

function toStoredValue(name: string, value: unknown): unknown {
  if (!Array.isArray(value)) return value;
  return value.join(name === RepeatFieldNames.DAYS ? ',' : '');
}

/** Without these, a rule would create only one event. */
const REQUIRED = ['repeat_days', 'repeat_ordinal', 'repeat_unit', 'repeat_count', 'repeat_until'];

/** Validates a rule. Returns the errors by field. */
export function checkRule(rule: Attributes): ValidationErrors {
  const names: string[] = getVisibleRepeatFields(rule);
  const missing = names.filter((name) => REQUIRED.includes(name) && isEmptyValue(rule[name]));
  const errors: ValidationErrors = Object.fromEntries(missing.map((name) => [name, { required: true }]));
  const { repeat_interval: interval, repeat_count: count } = rule;
  if (names.includes('repeat_interval') && !/^[1-9]\d?$/.test(String(interval))) {
    errors.repeat_interval = { interval: 'ERROR_INTERVAL_INVALID' };
  }
  if (names.includes('repeat_count') && !errors.repeat_count && Number(count) < 1) {
    errors.repeat_count = { minValue: 1 };
  }
  return errors;
}
