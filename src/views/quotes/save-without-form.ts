import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { assignId, SaveProgress } from '../edit/save-progress';
import { alignCopiedItems } from './new-quote';
import { QuoteLineItems } from './quote-line-items';
import { refreshTotals } from './refresh-totals';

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

function openLineItems(quote: TarvoBean): QuoteLineItems {
  return new QuoteLineItems(quote, new SaveProgress({ syncAlert() {} }));
}
