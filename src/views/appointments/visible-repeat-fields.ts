import {
  RepeatEndTypes,
  type RepeatFieldName,
  RepeatFieldNames,
  RepeatSelector,
  RepeatType,
} from '../../fields/recurrence/repeat-fields';
import type { Attributes } from '../../framework/records/model';

const { TYPE, INTERVAL, SELECTOR, DAYS, ORDINAL, UNIT, DOW, REPEAT, COUNT, UNTIL } = RepeatFieldNames;

/** The fields with the days of a rule, by the selectors that its type offers. */
type DaysBySelector = Record<string, RepeatFieldName[]>;

const SAME_DAY_OR_WEEKDAY: DaysBySelector = {
  [RepeatSelector.NONE]: [],
  [RepeatSelector.ON]: [ORDINAL, UNIT],
};

/** What each type of rule says about its days: always the same fields, or those of a selector. */
const DAYS_BY_TYPE: Record<string, RepeatFieldName[] | DaysBySelector> = {
  [RepeatType.DAILY]: [],
  [RepeatType.WEEKLY]: [DOW],
  [RepeatType.MONTHLY]: { ...SAME_DAY_OR_WEEKDAY, [RepeatSelector.EACH]: [DAYS] },
  [RepeatType.YEARLY]: SAME_DAY_OR_WEEKDAY,
};

/** The selectors that a type of rule offers. */
export function getSelectors(type: unknown): string[] {
  const days = DAYS_BY_TYPE[String(type)];
  return days && !Array.isArray(days) ? Object.keys(days) : [];
}

/** The fields that apply to a call or meeting with this recurrence. */
export function getVisibleRepeatFields(rule: Attributes): RepeatFieldName[] {
  const { repeat_type: type, repeat_selector: selector, repeat_end_type: endType } = rule;
  const days = DAYS_BY_TYPE[String(type)];
  if (!days) return [TYPE];
  const own = Array.isArray(days) ? days : [SELECTOR, ...(days[String(selector)] ?? [])];
  const end = { [RepeatEndTypes.UNTIL]: [UNTIL], [RepeatEndTypes.OCCURRENCES]: [COUNT] }[String(endType)];
  return [TYPE, INTERVAL, ...own, REPEAT, ...(end ?? [])];
}
