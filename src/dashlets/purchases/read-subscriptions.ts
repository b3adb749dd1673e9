import { buildBulkRequest, readBulkAnswers } from '../../framework/api/bulk-request';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { Endpoint } from '../../framework/records/sync-options';
import { membersOf, recordsOf } from '../../framework/utils/members';
import { type Subscriptions, summarizeSubscriptions } from './summarize-subscriptions';

/**
 * Answers a list request with the purchases that are active today. Their costs are in their line items, which need a
 * second request.
 */
export function createSubscriptionsEndpoint(onRead: (subscriptions: Subscriptions) => void): Endpoint {
  return (method, _list, { params, apiOptions }, callbacks) => {
    let isAnswered = false;
    return app.api.records(
      method,
      'Purchases',
      {},
      // The costs come from the server, so purchases from the device would lack them. While changes wait, an answer that
      // is stored also comes from there, without its line items.
      { ...params, skipOfflineRead: true, skipOfflineSave: true },
      {
        async success(answer, request) {
          isAnswered = true;
          try {
            const purchases = recordsOf(answer);
            const subscriptions = summarizeSubscriptions(purchases, await readItems(purchases));
            onRead(subscriptions);
            callbacks.success({ next_offset: -1, records: subscriptions.records }, request);
          } catch (error) {
            callbacks.error(error as Parameters<typeof callbacks.error>[0]);
          } finally {
            callbacks.complete(request);
          }
        },
        error: callbacks.error,
        complete: (request) => isAnswered || callbacks.complete(request),
      },
      // A subscription gets a new line item with each renewal.
      { ...apiOptions, needsWholeCollections: true },
    );
  };
}

/** Skips line items that can't be read. */
async function readItems(purchases: Attributes[]): Promise<Attributes[]> {
  const items = purchases.flatMap(({ pli_collection }) => recordsOf(pli_collection));
  if (!items.length) return [];
  const requests = items.map(({ _module, id }) =>
    buildBulkRequest({ module: String(_module), attributes: { id: String(id) } }),
  );
  const answers = await app.api.callAsync('create', app.api.buildURL('bulk'), { requests });
  return readBulkAnswers(answers)
    .filter(({ status }) => status === 200)
    .map(({ contents }) => membersOf(contents));
}
