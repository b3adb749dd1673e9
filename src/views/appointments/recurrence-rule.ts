import { omit } from 'lodash-es';
import { RepeatFieldNames, RepeatSelector, RepeatType } from '../../fields/recurrence/repeat-fields';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import type { Attributes } from '../../framework/records/model';
import { getVisibleRepeatFields } from '../detail/visible-repeat-fields';

/** What the server keeps of a rule. */
const STORED = Object.values(omit(RepeatFieldNames, 'REPEAT', 'REPEAT_PARENT_ID'));

export function isRepeating({ repeat_type: type }: Attributes): boolean {
  return Object.values<unknown>(RepeatType).includes(type);
}

/** The values that a rule needs to make sense after a change of its kind. */
export function completeRule(rule: Attributes): Attributes {
  const { repeat_type: type, repeat_selector: selector, repeat_dow: weekdays, date_start: start } = rule;
  if (type === RepeatType.YEARLY && selector === RepeatSelector.EACH) {
    return { repeat_selector: RepeatSelector.NONE };
  }
  const isWeekdayMissing =
    type === RepeatType.WEEKLY && start && !(Array.isArray(weekdays) && weekdays.length);
  return isWeekdayMissing ? { repeat_dow: [String(new Date(String(start)).getDay())] } : {};
}

/** The rule as records have it. What it has no use for ends empty, so that nothing of an older rule stays in force. */
export function toRecordValues(rule: Attributes): Attributes {
  const names = isRepeating(rule) ? getVisibleRepeatFields(rule) : [];
  return Object.fromEntries(
    STORED.map((name) => [name, names.includes(name) ? toStoredValue(name, rule[name]) : '']),
  );
}

function toStoredValue(name: string, value: unknown): unknown {
  if (!Array.isArray(value)) return value;
  return value.join(name === RepeatFieldNames.DAYS ? ',' : '');
}

/** What is wrong with a rule, by field. */
export function checkRule(rule: Attributes): ValidationErrors {
  const names: string[] = getVisibleRepeatFields(rule);
  const { repeat_interval: interval, repeat_count: count, repeat_until: until } = rule;
  const errors: ValidationErrors = {};
  if (names.includes('repeat_interval') && !/^[1-9]\d?$/.test(String(interval))) {
    errors.repeat_interval = { interval: 'ERROR_INTERVAL_INVALID' };
  }
  if (names.includes('repeat_until') && !until) errors.repeat_until = { required: true };
  if (names.includes('repeat_count')) {
    const isMissing = count === undefined || count === null || count === '';
    if (isMissing) errors.repeat_count = { required: true };
    else if (Number(count) < 1) errors.repeat_count = { minValue: 1 };
  }
  return errors;
}
