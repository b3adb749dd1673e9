import { isOnline } from '../../app/utils/connection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { SaveProgress } from '../edit/save-progress';
import { alignCopiedItems } from './new-quote';
import { QuoteLineItems } from './quote-line-items';
import { refreshTotals } from './refresh-totals';

/** Saves a copy of a quote without a form. The line items are part of the request that `save` sends. */
export async function saveCopiedQuote(quote: TarvoBean, save: () => Promise<void>): Promise<void> {
  const lineItems = new QuoteLineItems(quote, new SaveProgress({ syncAlert() {} }));
  alignCopiedItems(lineItems);
  lineItems.sendAlong();
  await save();
  if (isOnline()) await refreshTotals(quote, lineItems);
}
