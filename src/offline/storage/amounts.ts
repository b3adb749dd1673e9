import { pick } from 'lodash-es';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { SqlRow } from '../../plugins/platform-calls';
import type { ModuleTable } from '../sql/module-table';

/** The fields that are converted together when a record gets another currency, and the currency itself. */
export function listMoneyFields(table: ModuleTable): string[] {
  const amounts = table.fields.filter((field) => field.type === 'currency' && !field.is_base_currency);
  return ['currency_id', ...amounts.map(({ name }) => name)];
}

const toCurrency = (id: unknown) => String(id || app.currency.getBaseCurrencyId());

/**
 * Converts the calculated amounts that a change of the currency comes without: the app doesn't send those that the server
 * has locked.
 */
export function convertTotals(table: ModuleTable, values: Attributes, stored?: SqlRow): Attributes {
  if (!stored || !('currency_id' in values)) return {};
  const [former, chosen] = [toCurrency(stored.currency_id), toCurrency(values.currency_id)];
  if (former === chosen) return {};
  const totals = listMoneyFields(table).filter(
    (name) => table.field(name)?.calculated && !(name in values) && stored[name],
  );
  return Object.fromEntries(
    totals.map((name) => [name, app.currency.convertAmount(stored[name], former, chosen)]),
  );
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
  const money = listMoneyFields(table);
  if (!money.some((name) => entered.includes(name))) return {};
  const others = money.filter(
    (name) => name !== 'currency_id' && !(entered.includes(name) && !isConverted(name, before, after)),
  );
  if (toCurrency(present.currency_id) === toCurrency(after.currency_id)) return pick(present, others);
  const known = others.filter((name) => present[name]);
  const amounts = known.map((name) => [
    name,
    table.toColumn(name, convert(name, present, after.currency_id)),
  ]);
  return { ...pick(present, others), ...Object.fromEntries(amounts), currency_id: after.currency_id ?? null };
}

/** Whether a new amount is only the former one in another currency. */
export function isConverted(name: string, before: Attributes, after: Attributes): boolean {
  const isSame = toCurrency(before.currency_id) === toCurrency(after.currency_id);
  return !isSame && Number(after[name]) === Number(convert(name, before, after.currency_id));
}

function convert(name: string, values: Attributes, currency: unknown): unknown {
  const [own, chosen] = [toCurrency(values.currency_id), toCurrency(currency)];
  return values[name] && own !== chosen
    ? app.currency.convertAmount(values[name], own, chosen)
    : values[name];
}
