import { intersection, isNil, mapValues, pick } from 'lodash-es';
import { isCalculatedByServer } from '../../../framework/metadata/calculated-by-server';
import {
  convertAmount,
  isConverted,
  listAmountFields,
  mergeAmounts,
} from '../../../framework/records/amounts';
import type { Attributes } from '../../../framework/records/model';
import type { SqlRow } from '../../../plugins/platform-calls';
import type { ModuleTable } from '../../sql/module-table';

/** The names of the amounts that are converted together when the record gets another currency. */
export function listAmounts(table: ModuleTable, values: Attributes): string[] {
  return listAmountFields(table.fields, values).map(({ name }) => name);
}

/** The new amounts of a change that only a formula can set, such as the total of a quote. */
export function listCalculatedAmounts(
  table: ModuleTable,
  changed: string[],
  before: SqlRow,
  after: SqlRow,
): string[] {
  return intersection(changed, listAmounts(table, after)).filter(
    (name) => isCalculatedByServer(table.field(name)) && !isConverted(name, before, after),
  );
}

/** Amounts of a stored record in the currency of another version. An unknown one stays unknown. */
export function convertColumns(table: ModuleTable, names: string[], row: SqlRow, other: SqlRow): SqlRow {
  const convert = (name: string) =>
    isNil(row[name]) ? null : (table.toColumn(name, convertAmount(name, row, other)) ?? null);
  return Object.fromEntries(names.map((name) => [name, convert(name)]));
}

interface RepeatedChange {
  /** The fields that the user has changed. */
  entered: string[];
  /** The record before and after the original change. */
  before: SqlRow;
  after: SqlRow;
  /** The record on which the change is made again. */
  present: SqlRow;
}

/** The amounts of a record on which a change is made again. Those that weren't entered are converted to its currency. */
export function repeatAmounts(
  table: ModuleTable,
  { entered, before, after, present }: RepeatedChange,
): SqlRow {
  const { currency_id = null } = after;
  const own = { ...pick(after, entered), currency_id };
  const amounts = listAmounts(table, { ...present, ...own });
  if (!['currency_id', ...amounts].some((name) => entered.includes(name))) return {};
  const merged = mergeAmounts(table.fields, { own, server: present, seen: [before] });
  const columns = mapValues(
    merged,
    (amount, name) => (amount ? table.toColumn(name, amount) : present[name]) ?? null,
  );
  return { ...columns, currency_id };
}
