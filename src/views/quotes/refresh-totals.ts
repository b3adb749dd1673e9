import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { sendRequest } from '../edit/save-progress';
import type { QuoteLineItems } from './quote-line-items';

/** Has the server add up a quote again, now that all of its line items are there. */
export async function refreshTotals(quote: TarvoBean, { products }: QuoteLineItems): Promise<void> {
  const requests = products.map(({ id }) =>
    app.tarvo.buildBulkRequest({
      module: 'Products',
      attributes: { id, link: 'quotes', relatedId: quote.id },
      method: 'POST',
    }),
  );
  if (!requests.length) return;
  await sendRequest((callbacks) => app.api.call('create', app.api.buildURL('bulk'), { requests }, callbacks));
}
