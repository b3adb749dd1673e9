import { isNil, union } from 'lodash-es';
import { listReentered } from '../../../framework/records/amounts';
import type { Attributes } from '../../../framework/records/model';
import { withCompanions } from '../../../framework/records/record-versions';
import type { SqlRow } from '../../../plugins/platform-calls';
import type { FieldChanges } from '../../sql/log-row';
import type { ModuleTable } from '../../sql/module-table';
import { listAmounts } from './amounts';

/** The server sets these dates, so they never count as the user's changes. */
export const SERVER_DATES = ['date_entered', 'date_modified'];

/**
 * The differences between the values and the stored record, in the format of the log. Links have log rows of their own.
 * Values without a column count as changes too, since the server may know them.
 */
export function getBeforeAndAfter(
  table: ModuleTable,
  values: Attributes,
  stored?: SqlRow,
): FieldChanges | null {
  const record = stored && table.toRecord(stored, true);
  const changed = Object.keys(values).filter(
    (name) => isSent(table, name) && isDifferent(table, name, values[name], stored),
  );
  if (!changed.length) return null;
  const current: Attributes = { ...record, ...values };
  const amounts = listAmounts(table, current);
  const reentered = listReentered(amounts, record ?? current, current).filter(
    (name) => name in values || !table.field(name)?.calculated,
  );
  // A value that the device doesn't know would clear the server's.
  const names = withCompanions(union(changed, reentered), amounts).filter(
    (name) => name in values || !isNil(current[name]),
  );
  return Object.fromEntries(
    names.map((name) => [name, { before: record?.[name] ?? null, after: current[name] ?? null }]),
  );
}

function isSent({ definition, attachments }: ModuleTable, name: string): boolean {
  const type = definition.fields?.[name]?.type;
  if (name === 'id' || name.startsWith('_') || type === 'link' || SERVER_DATES.includes(name)) return false;
  return type !== 'collection' || name === attachments?.field;
}

/** Compares the values as they are stored, so that a number equals its text. */
export function isDifferent(table: ModuleTable, name: string, value: unknown, stored?: SqlRow): boolean {
  if (!table.hasColumn(name)) return value !== undefined;
  const column = table.toColumn(name, value);
  return column !== undefined && column !== (stored?.[name] ?? null);
}
