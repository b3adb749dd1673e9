import { calculate } from '../../src/framework/utils/decimals.ts';
import type { Values } from './record-values.ts';

/** How much of the record's currency one unit of the company's currency was worth when the record was saved with it. */
export function rateOf({ base_rate }: Values): number {
  return Number(base_rate) || 1;
}

/**
 * Converts an amount of one record to the currency of another. If both have the same currency, the amount stays as it is,
 * even if they were saved with different exchange rates.
 */
export function convertAmount(amount: unknown, from: Values, to: Values): number {
  const value = Number(amount) || 0;
  if (currencyOf(from) === currencyOf(to)) return value;
  return Number(calculate('div', calculate('mul', value, rateOf(to)), rateOf(from)));
}

function currencyOf({ currency_id }: Values): unknown {
  return currency_id || '-99';
}
