import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { assignId, SaveProgress } from '../edit/save-progress';
import { readAddresses } from './customer-addresses';
import { alignCopiedItems } from './new-quote';
import { QuoteLineItems } from './quote-line-items';
import { refreshTotals } from './refresh-totals';
import { readFirstTaxRate } from './tax-rate';

/**
 * Converts the line items of a quote that is about to get another currency without a form. Those of an existing quote
 * have to be saved.
 */
export function convertLineItems(quote: TarvoBean, currency: string): QuoteLineItems {
  const lineItems = openLineItems(quote);
  lineItems.changeCurrency(String(quote.get('currency_id') || app.currency.getBaseCurrencyId()), currency);
  return lineItems;
}

/** Saves a copy of a quote without a form. The line items are part of the request that `save` sends. */
export async function saveCopiedQuote(quote: TarvoBean, save: () => Promise<void>): Promise<void> {
  const lineItems = openLineItems(quote);
  alignCopiedItems(lineItems);
  lineItems.sendAlong(assignId(quote));
  await save();
  if (isOnline()) await refreshTotals(quote, lineItems);
}

/** Gives a new quote what its form would add: the tax rate, and the addresses of its customer. */
export async function completeNewQuote(quote: TarvoBean): Promise<void> {
  const isTaxed = quote.get('taxrate_id') || quote.get('taxrate_name');
  // Without an answer, the quote is saved as it is. The form does the same.
  const answers = [isTaxed ? {} : readFirstTaxRate(), readAddresses(quote)];
  for (const answer of await Promise.allSettled(answers)) {
    if (answer.status === 'fulfilled') quote.set(answer.value);
  }
}

function openLineItems(quote: TarvoBean): QuoteLineItems {
  return new QuoteLineItems(quote, new SaveProgress({ syncAlert() {} }));
}
