import { range } from 'lodash-es';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';

/** The fields that define how a call or meeting repeats, in display order. */
export const RepeatFieldNames = {
  TYPE: 'repeat_type',
  INTERVAL: 'repeat_interval',
  SELECTOR: 'repeat_selector',
  DAYS: 'repeat_days',
  ORDINAL: 'repeat_ordinal',
  UNIT: 'repeat_unit',
  DOW: 'repeat_dow',
  REPEAT: 'repeat_end_type',
  REPEAT_PARENT_ID: 'repeat_parent_id',
  COUNT: 'repeat_count',
  UNTIL: 'repeat_until',
} as const;

export type RepeatFieldName = (typeof RepeatFieldNames)[keyof typeof RepeatFieldNames];

export const RepeatType = {
  DAILY: 'Daily',
  WEEKLY: 'Weekly',
  MONTHLY: 'Monthly',
  YEARLY: 'Yearly',
} as const;

export const RepeatEndTypes = { OCCURRENCES: 'Occurrences', UNTIL: 'Until' } as const;

/**
 * How a monthly or yearly rule selects its days: the same day each time, a list of days, or a pattern such as the first
 * Monday.
 */
export const RepeatSelector = { NONE: 'None', EACH: 'Each', ON: 'On' } as const;

const DAYS_OF_MONTH = Object.fromEntries(range(1, 32).map((day) => [day, String(day)]));

/**
 * Settings that the record's own definitions lack. Without days, a rule would create only one event, so they are
 * required.
 */
const ADDITIONS: { [Name in RepeatFieldName]?: ViewField } = {
  repeat_interval: { required: true },
  repeat_days: { type: 'multienum', options: DAYS_OF_MONTH, required: true },
  repeat_ordinal: { required: true },
  repeat_unit: { required: true },
  repeat_dow: { type: 'multienum', options: 'dom_cal_day_of_week', required: true },
  repeat_end_type: { type: 'enum', options: 'repeat_end_types', label: 'LBL_REPEAT_END_TYPES' },
  repeat_count: { required: true },
  repeat_until: { type: 'date', required: true },
};

export function getRepeatFields(module: string): ViewField[] {
  return Object.values(RepeatFieldNames).map((name) => ({
    ...app.metadata.getField({ module, name }),
    ...ADDITIONS[name],
    name,
  }));
}
