import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { SqlRow } from '../../plugins/platform-calls';
import type { ModuleTable } from '../sql/module-table';

/** The fields that are converted together when a record gets another currency, and the currency itself. */
export function listMoneyFields(table: ModuleTable): string[] {
  const amounts = table.fields.filter((field) => field.type === 'currency' && !field.is_base_currency);
  return ['currency_id', ...amounts.map(({ name }) => name)];
}

/**
 * Converts the calculated amounts that a change of the currency comes without: the app doesn't send those that the server
 * has locked.
 */
export function convertTotals(table: ModuleTable, values: Attributes, stored?: SqlRow): Attributes {
  if (!stored || !('currency_id' in values)) return {};
  const toCurrency = (id: unknown) => String(id || app.currency.getBaseCurrencyId());
  const [former, chosen] = [toCurrency(stored.currency_id), toCurrency(values.currency_id)];
  if (former === chosen) return {};
  const totals = listMoneyFields(table).filter(
    (name) => table.field(name)?.calculated && !(name in values) && stored[name],
  );
  return Object.fromEntries(
    totals.map((name) => [name, app.currency.convertAmount(stored[name], former, chosen)]),
  );
}
