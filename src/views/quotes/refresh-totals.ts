import { chunk } from 'lodash-es';
import { logError } from '../../app/logger';
import { awaitAnswer } from '../../framework/api/await-answer';
import type { BulkPart } from '../../framework/api/bulk-queue';
import { buildBulkRequest } from '../../framework/api/bulk-request';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { QuoteLineItems } from './quote-line-items';

const MODULE = 'Quotes';

/** Each answer has the whole quote. */
const REQUESTS_AT_ONCE = 20;

/**
 * Makes the server recalculate the totals of a quote after all line items are saved. Passes the result on to the screens, and
 * stores it on the device. An error is only logged, because everything is saved by then.
 */
export async function refreshTotals(quote: TarvoBean, { itemsToAddUp }: QuoteLineItems): Promise<void> {
  const requests = itemsToAddUp.map(({ id, newId }) =>
    buildBulkRequest({
      module: 'Products',
      attributes: { id: id ?? newId, link: 'quotes', relatedId: quote.id },
      method: 'POST',
    }),
  );
  try {
    let latest: Attributes | undefined;
    for (const part of chunk(requests, REQUESTS_AT_ONCE)) latest = (await send(part)) ?? latest;
    if (!latest) return;
    app.syncableViewsManager.triggerViewSync(undefined, latest);
    if (app.offlineEnabled)
      await app.offline?.storage?.copies.saveRecords({ module: MODULE, records: [latest] });
  } catch (error) {
    logError(error);
  }
}

/** Returns the quote as the server has it after these requests. */
async function send(requests: BulkPart[]): Promise<Attributes | undefined> {
  const answers = await awaitAnswer((callbacks) =>
    app.api.call('create', app.api.buildURL('bulk'), { requests }, callbacks),
  );
  const parts: unknown[] = Array.isArray(answers) ? answers : [];
  return parts.map(readQuote).findLast((each) => each !== undefined);
}

function readQuote(answer: unknown): Attributes | undefined {
  const { status, contents } = membersOf(answer);
  const { id, ...quote } = membersOf(membersOf(contents).related_record);
  return status === 200 && id ? { id: String(id), ...quote } : undefined;
}
