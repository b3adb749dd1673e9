import { mapValues } from 'lodash-es';
import { app } from '../../../framework/app';
import type { Attributes } from '../../../framework/records/model';
import { isLinkRow, type LogRow, type SyncAction } from '../../sql/log-row';

declare module '../../../framework/event-hub' {
  interface AppEvents {
    /** A change was made on the device and waits to be sent. */
    'offline:tx:create': [event: { txOptions: TransactionOptions }];
    /** The server has accepted a change. */
    'offline:tx:success': [event: { tx: LogRow }];
    /** The server hasn't accepted a change, for now or for good. */
    'offline:tx:error': [event: { tx: LogRow; errorCode: number }];
    /** The user has undone a change. */
    'offline:tx:rollback': [event: { tx: LogRow }];
    /** A change no longer waits: it was sent or undone. */
    'offline:tx:delete': [event: { txOptions: { txId: string } }];
  }
}

/** How a new change is described to extensions. */
interface TransactionOptions {
  txId: string;
  action: SyncAction;
  module: string;
  /** The record's id and new values. For a change made through a link, the owner's id, the link and the related record. */
  data: Attributes;
  ts: string;
  /** The change was made through a link. */
  relate: boolean;
}

/**
 * The device has another version of the record, which the screens read again. `record` is the server's version, if it replaces
 * what the user has dropped.
 */
export function announceUpdate(module: string, id: string, record?: Attributes): void {
  app.events.trigger('offline:data:updated', { action: 'update', module, id, record });
}

export function describeTransaction(row: LogRow): TransactionOptions {
  const { _tx_bean_id: id, _tx_bean_module: module, _tx_related_id: ownerId, _tx_link: link } = row;
  const values = isLinkRow(row) ? {} : mapValues(row._tx_updated_fields ?? {}, 'after');
  const record = { id, ...values };
  return {
    txId: row._tx_uid,
    action: row._tx_action,
    module: row._tx_related_module ?? module,
    data: ownerId ? { id: ownerId, link, relatedId: id, relatedModule: module, related: record } : record,
    ts: row._tx_ts,
    relate: Boolean(ownerId),
  };
}
