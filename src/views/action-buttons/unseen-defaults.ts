import { pickBy } from 'lodash-es';
import { toDay } from '../../fields/date/date-text';
import { app } from '../../framework/app';
import { parseDisplayDefault } from '../../framework/format/display-default';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { getChosenDuration, getEnd } from '../appointments/appointment-times';

/*
 * A new record that is saved at once has no form that completes it.
 */

/** Leaves values to the server that it calculates from others, such as the probability of a deal from its stage. */
export function dropCalculatedDefaults(record: TarvoBean): void {
  const dropped = pickBy(record.getDefault(), (value, name) => {
    const { calculated, required } = record.getFieldDefinition(name) ?? {};
    return calculated && !required && record.get(name) === value;
  });
  record.set(dropped, { unset: true });
}

/** Adds required dates that a form proposes, and the end of a call or meeting. */
export function addRequiredDates(record: TarvoBean): void {
  for (const { name, type, required, display_default } of Object.values(record.fields ?? {})) {
    if (!required || record.has(name) || !app.acl.hasAccessToModel('create', record, name)) continue;
    const date = parseDisplayDefault(String(display_default ?? ''));
    if (date instanceof Date) record.set(name, type === 'date' ? toDay(date) : date.toISOString());
  }
  const { date_start, date_end } = record.attributes;
  if (['Calls', 'Meetings'].includes(record.module) && !date_end) {
    record.set('date_end', getEnd(date_start, getChosenDuration(record.attributes)));
  }
}
