import type { Currency } from '../../src/framework/metadata/metadata-types.ts';

/** The currencies of deals, by id. "-99" is the company's own currency. */
export const currencies = {
  '-99': { name: 'Euro', symbol: '€', iso4217: 'EUR', conversion_rate: 1, status: 'Active' },
  gbp: { name: 'British pound', symbol: '£', iso4217: 'GBP', conversion_rate: 0.86, status: 'Active' },
  usd: { name: 'US dollar', symbol: '$', iso4217: 'USD', conversion_rate: 1.08, status: 'Active' },
  sek: { name: 'Swedish krona', symbol: 'kr', iso4217: 'SEK', conversion_rate: 11.2, status: 'Active' },
  pln: { name: 'Polish złoty', symbol: 'zł', iso4217: 'PLN', conversion_rate: 4.3, status: 'Active' },
  chf: { name: 'Swiss franc', symbol: 'CHF', iso4217: 'CHF', conversion_rate: 0.95, status: 'Active' },
  hrk: { name: 'Croatian kuna', symbol: 'kn', iso4217: 'HRK', conversion_rate: 7.53, status: 'Inactive' },
} satisfies Record<string, Currency>;

export type CurrencyId = keyof typeof currencies;

/** Converts euros to a whole amount in another currency. */
export function convert(euros: number, currency: CurrencyId): number {
  return Math.round(euros * currencies[currency].conversion_rate);
}
