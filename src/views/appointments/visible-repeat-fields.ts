import {
  RepeatEndTypes,
  type RepeatFieldName,
  RepeatFieldNames,
  RepeatSelector,
  RepeatType,
} from '../../fields/recurrence/repeat-fields';
import type { Attributes } from '../../framework/records/model';

const { TYPE, INTERVAL, SELECTOR, DAYS, ORDINAL, UNIT, DOW, REPEAT, COUNT, UNTIL } = RepeatFieldNames;

/** The fields that apply to a call or meeting with this recurrence. */
export function getVisibleRepeatFields(rule: Attributes): RepeatFieldName[] {
  const { repeat_type: type, repeat_selector: selector, repeat_end_type: endType } = rule;
  const isByDays = selector === RepeatSelector.EACH;
  const days: Record<string, RepeatFieldName[]> = {
    [RepeatType.DAILY]: [],
    [RepeatType.WEEKLY]: [DOW],
    [RepeatType.MONTHLY]: isByDays ? [SELECTOR, DAYS] : [SELECTOR],
    [RepeatType.YEARLY]: [SELECTOR],
  };
  const own = days[String(type)];
  if (!own) return [TYPE];
  const weekday = own.includes(SELECTOR) && selector === RepeatSelector.ON ? [ORDINAL, UNIT] : [];
  const end = { [RepeatEndTypes.UNTIL]: [UNTIL], [RepeatEndTypes.OCCURRENCES]: [COUNT] }[String(endType)];
  return [TYPE, INTERVAL, ...own, ...weekday, REPEAT, ...(end ?? [])];
}
