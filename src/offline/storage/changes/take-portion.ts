import { app } from '../../../framework/app';
import { generateUUID } from '../../../framework/utils';
import { insertTransactionBehind } from '../../sql/log-statements';
import type { Portion } from '../log/portions';
import { describeTransaction } from '../log/storage-events';
import type { StorageSession } from '../storage-session';
import { LogUpdate } from './log-update';

/** Lets the log have what is about to be sent as one change, and what is left as others. */
export async function takePortion(session: StorageSession, { row, replaced }: Portion): Promise<void> {
  if (!replaced.length) return;
  const update = await LogUpdate.of(session, row);
  // An answer to the change must not end what is left of it.
  const added = replaced.flatMap(([former, [first, ...others]]) => {
    if (first) update.change(first);
    else update.end(former);
    return others.map((other) => ({ txId: former._tx_uid, row: { ...other, _tx_uid: generateUUID() } }));
  });
  for (const { txId, row: other } of added) update.add(...insertTransactionBehind(txId, other));
  await update.carryOut();
  for (const { row: other } of added)
    app.events.trigger('offline:tx:create', { txOptions: describeTransaction(other) });
}
