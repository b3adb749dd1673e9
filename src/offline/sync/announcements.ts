import { addLostLink, addLostRecord } from '../../app/errors/lost-record-alert';
import { app } from '../../framework/app';
import { isLinkRow, type LogRow, SyncActions } from '../sql/log-row';
import { announceUpdate } from '../storage/log/storage-events';
import type { StoredRecord } from '../storage/offline-storage';
import type { PushOutcome } from '../storage/push-outcome';

/** A colleague has deleted the record. Updates the screens that show it, and tells the user which change was lost. */
export function announceLoss(record: StoredRecord): void {
  announceDeletion(record);
  addLostRecord(record);
}

/** The same for a record that was to be linked. */
export function announceLostLink(record: StoredRecord): void {
  announceDeletion(record);
  addLostLink(app.data.createBean(record._module, record));
}

function announceDeletion({ id, _module: module }: StoredRecord): void {
  app.events.trigger('offline:data:updated', { action: 'delete', module, id, status: 404, data: { id } });
}

/** The screens of the record show what the device had before, until they read its records again. */
export function announceOutcome(row: LogRow, outcome: PushOutcome): void {
  const { _tx_bean_module: module, _tx_bean_id: id, _tx_action: action } = row;
  const isAnswered = ['accepted', 'conflict', 'compared'].includes(outcome.kind);
  if (isAnswered && action !== SyncActions.DELETE) announceUpdate(module, id);
  if (outcome.kind === 'given up') announceUpdate(module, id, outcome.record);
  const isOwnerChanged =
    outcome.kind === 'accepted' || (outcome.kind === 'gone' && !outcome.owner && isLinkRow(row));
  if (isOwnerChanged && row._tx_related_id) announceUpdate(row._tx_related_module ?? '', row._tx_related_id);
}
