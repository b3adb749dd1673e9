import { buildBulkRequest } from '../../framework/api/bulk-request';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { sendRequest } from '../edit/save-progress';
import type { QuoteLineItems } from './quote-line-items';

const MODULE = 'Quotes';

/**
 * Makes the server recalculate the totals of a quote after all line items are saved, and stores the result on the
 * device.
 */
export async function refreshTotals(quote: TarvoBean, { products }: QuoteLineItems): Promise<void> {
  const requests = products.map(({ id, newId }) =>
    buildBulkRequest({
      module: 'Products',
      attributes: { id: id ?? newId, link: 'quotes', relatedId: quote.id },
      method: 'POST',
    }),
  );
  if (!requests.length) return;
  const answers = await sendRequest((callbacks) =>
    app.api.call('create', app.api.buildURL('bulk'), { requests }, callbacks),
  );
  const parts: unknown[] = Array.isArray(answers) ? answers : [];
  const quotes = parts.map(readQuote).filter((each) => each !== undefined);
  const last = quotes.at(-1);
  if (last && app.offlineEnabled)
    await app.offline?.storage?.copies.saveRecords({ module: MODULE, records: [last] });
}

function readQuote(answer: unknown): Attributes | undefined {
  const { status, contents } = membersOf(answer);
  const { id, ...quote } = membersOf(membersOf(contents).related_record);
  return status === 200 && id ? { id: String(id), ...quote } : undefined;
}
