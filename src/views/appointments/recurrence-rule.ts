import { isEqual, omit, pick } from 'lodash-es';
import {
  RepeatEndTypes,
  type RepeatFieldName,
  RepeatFieldNames,
  RepeatSelector,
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

const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const ORDINALS = ['first', 'second', 'third', 'fourth'];

/** The values that fit a day, by the fields with which a rule names its days. */
const DAY_VALUES: Partial<Record<RepeatFieldName, (day: Date) => unknown[]>> = {
  repeat_dow: (day) => [String(day.getDay())],
  repeat_days: (day) => [String(day.getDate())],
  repeat_unit: (day) => [WEEKDAYS[day.getDay()]],
  repeat_ordinal: (day) => {
    const nextWeek = new Date(day.getFullYear(), day.getMonth(), day.getDate() + 7);
    const ordinal = ORDINALS[Math.ceil(day.getDate() / 7) - 1] ?? 'last';
    return nextWeek.getMonth() === day.getMonth() ? [ordinal] : [ordinal, 'last'];
  },
};

/**
 * Moves the rule with the first event. Returns the values that change: none if the rule names other days than that of
 * the former start, or several.
 */
export function followStart(rule: Attributes, former: unknown, start: unknown): Attributes {
  const values: Attributes = {};
  for (const name of getVisibleRepeatFields(rule)) {
    const valuesOf = DAY_VALUES[name];
    if (!valuesOf) continue;
    const [before = [], after = []] = [former, start].map((moment) => valuesOf(new Date(String(moment))));
    if (!before.includes(String(rule[name]))) return {};
    values[name] = after.includes(rule[name]) ? rule[name] : after[0];
  }
  return values;
}

const DAY_FIELDS = ['repeat_type', 'repeat_selector', ...Object.keys(DAY_VALUES)];

/**
 * Lets a rule follow each new start of its series. Always begins with the rule that the user has chosen, so that it is
 * the same again when the series moves back.
 */
export class MovingRule {
  #chosen: Attributes = {};
  #moved?: Attributes;

  /** Returns the values that change. The start may be empty until the user has chosen another one. */
  follow(rule: Attributes, former: unknown, start: unknown): Attributes {
    const days = pick(rule, DAY_FIELDS);
    if (!isEqual(days, this.#moved)) this.#chosen = { ...days, date_start: former };
    const values = start ? followStart(this.#chosen, this.#chosen.date_start, start) : {};
    this.#moved = { ...days, ...values };
    return values;
  }
}

/** Converts the record's values to a rule. The server sends lists as text. */
export function toRule(values: Attributes): Attributes {
  const { repeat_days: days, repeat_dow: weekdays, repeat_until: until } = values;
  return {
    ...DEFAULTS,
    ...values,
    repeat_days: days && typeof days === 'string' ? days.split(',') : days,
    repeat_dow: typeof weekdays === 'string' ? [...weekdays] : weekdays,
    repeat_end_type: until ? RepeatEndTypes.UNTIL : RepeatEndTypes.OCCURRENCES,
  };
}

/** Converts the rule to the record's values. Resets unused ones, so that nothing of an earlier rule stays in effect. */
export function toRecordValues(rule: Attributes): Attributes {
  const names = isRepeating(rule) ? getVisibleRepeatFields(rule) : [];
  return Object.fromEntries(
    STORED.map((name) => [
      name,
      names.includes(name) ? toStoredValue(name, rule[name]) : (DEFAULTS[name] ?? ''),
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
