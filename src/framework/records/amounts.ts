import { app } from '../app';
import type { FieldDefinition } from '../metadata/metadata-types';
import { isOn } from '../utils/is-on';
import type { Attributes } from './model';

/** The fields with amounts in the record's currency. */
export function listAmountFields(fields: FieldDefinition[], values: Attributes): FieldDefinition[] {
  // A discount can be a percentage, which is the same in every currency.
  const fixed = isOn(values.discount_select) ? 'discount_amount' : undefined;
  return fields.filter(
    ({ name, type, is_base_currency }) => type === 'currency' && name !== fixed && !is_base_currency,
  );
}

const toCurrency = (id: unknown) => String(id || app.currency.getBaseCurrencyId());

/** Whether two records have the same currency. One without a currency has the base currency. */
export function isSameCurrency(one: Attributes, other: Attributes): boolean {
  return toCurrency(one.currency_id) === toCurrency(other.currency_id);
}

/** An amount of a record in the currency of another version. */
export function convertAmount(name: string, values: Attributes, other: Attributes): unknown {
  if (!values[name] || isSameCurrency(values, other)) return values[name];
  return app.currency.convertAmount(
    values[name],
    toCurrency(values.currency_id),
    toCurrency(other.currency_id),
  );
}

/** Whether a new amount is only the former one in another currency. */
export function isConverted(name: string, before: Attributes, after: Attributes): boolean {
  const converted = convertAmount(name, before, after);
  return !isSameCurrency(before, after) && Number(after[name]) === Number(converted);
}
