import { pick } from 'lodash-es';
import { app } from '../app';
import type { FieldDefinition } from '../metadata/metadata-types';
import { isOn } from '../utils/is-on';
import type { Attributes } from './model';
import type { RecordVersions } from './record-versions';

const PERCENTAGE = 'discount_select';

/** A discount is an amount or a percentage. Its number means nothing without its kind. */
export const DISCOUNT = ['discount_amount', PERCENTAGE];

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

/**
 * The amounts that the user hasn't entered, when entered ones are put on top of another version of the record. They are
 * converted to the currency of the user's amounts, so that none changes its worth.
 */
export function mergeAmounts(fields: FieldDefinition[], { own, server, seen }: RecordVersions): Attributes {
  if (!('currency_id' in own && 'currency_id' in server)) return {};
  const names = [...listAmountFields(fields, {}).map(({ name }) => name), PERCENTAGE];
  const others = pick(
    server,
    names.filter((name) => !(name in own) || isConverted(name, seen[0] ?? {}, own)),
  );
  const amounts = listAmountFields(fields, { ...own, ...others }).filter(({ name }) => name in others);
  return {
    ...others,
    ...Object.fromEntries(amounts.map(({ name }) => [name, convertAmount(name, server, own)])),
  };
}

/** The amounts that have another worth but the same number, because the user has entered it again in a new currency. */
export function listReentered(names: string[], before: Attributes, after: Attributes): string[] {
  const isReentered = (name: string) => after[name] && Number(before[name]) === Number(after[name]);
  return names.filter((name) => isReentered(name) && !isSameCurrency(before, after));
}

/** Whether a new amount is only the former one in another currency. A discount stays an amount then. */
export function isConverted(name: string, before: Attributes, after: Attributes): boolean {
  const isPercentage = isOn(before[PERCENTAGE]) || isOn(after[PERCENTAGE]);
  if (isSameCurrency(before, after) || (DISCOUNT.includes(name) && isPercentage)) return false;
  const amount = name === PERCENTAGE ? 'discount_amount' : name;
  return Number(after[amount]) === Number(convertAmount(amount, before, after));
}
