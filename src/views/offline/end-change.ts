import { app } from '../../framework/app';
import { type LogRow, SyncActions } from '../../offline/sql/log-row';

/** Undoes a change after the user confirms. Returns true when the change is gone. */
export async function undoChange(txId: string, isWaiting: () => boolean): Promise<boolean> {
  if (isSending()) return false;
  const isConfirmed = await app.dialogs.showConfirm(app.lang.get('LBL_OFFLINE_ROLLBACK_PROMPT'), {
    action: app.lang.get('LBL_ROLLBACK_BUTTON'),
    isDestructive: true,
  });
  if (!isConfirmed || isGone(isWaiting) || isSending()) return false;
  return tell(app.offline?.storage?.log.rollbackTransaction(txId), {
    success: 'LBL_OFFLINE_ROLLBACK_SUCCESS',
    error: 'LBL_OFFLINE_ROLLBACK_FAILED',
  });
}

/**
 * Undoes a change that the server has rejected. If it can't be undone, the app just stops sending it. A new record
 * exists only on this device, so the user has to confirm first.
 */
export async function deleteRefusedChange(
  { _tx_uid: txId, _tx_action: action }: LogRow,
  isWaiting: () => boolean,
): Promise<boolean> {
  if (isSending()) return false;
  const isAgreed =
    action !== SyncActions.CREATE ||
    (await app.dialogs.showConfirm(app.lang.get('LBL_OFFLINE_DELETE_NEW_PROMPT'), {
      action: app.lang.get('LBL_DELETE_BUTTON'),
      isDestructive: true,
    }));
  if (!isAgreed || isGone(isWaiting) || isSending()) return false;
  const log = app.offline?.storage?.log;
  return tell(
    log?.rollbackTransaction(txId).catch(() => log.deleteTransaction(txId)),
    {
      success: 'LBL_OFFLINE_TRANSACTION_DELETED',
      error: 'LBL_OFFLINE_TRANSACTION_DELETE_ERROR',
    },
  );
}

/** The change may have been sent while the question was open. Tells the user so. */
function isGone(isWaiting: () => boolean): boolean {
  const isSent = !isWaiting();
  if (isSent) app.dialogs.showAlert(app.lang.get('LBL_OFFLINE_TRANSACTION_SYNCED'));
  return isSent;
}

/** No change can be undone while changes are being sent. Tells the user so. */
function isSending(): boolean {
  const isSyncing = Boolean(app.offline?.syncManager?.isSyncing());
  if (isSyncing) app.dialogs.showAlert(app.lang.get('LBL_OFFLINE_SYNC_IN_PROGRESS'));
  return isSyncing;
}

async function tell(
  work: Promise<void> | undefined,
  labels: { success: string; error: string },
): Promise<boolean> {
  const level = await Promise.resolve(work).then(
    () => 'success' as const,
    (error) => {
      app.logger.error(`Unable to undo a change\n${error}`);
      return 'error' as const;
    },
  );
  const messages = app.lang.get(labels[level]);
  app.alert.show('rollback_success', {
    level,
    messages,
    autoClose: true,
    closeable: true,
    forceUpdate: true,
  });
  return level === 'success';
}
