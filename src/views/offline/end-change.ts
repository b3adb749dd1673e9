import { app } from '../../framework/app';
import { isConnectivityError } from '../../offline/requests/failures';
import { type LogRow, SyncActions } from '../../offline/sql/log-row';

/** Undoes a change after the user confirms. Returns true when the change is gone. */
export async function undoChange(txId: string, isWaiting: () => boolean): Promise<boolean> {
  if (isSending()) return false;
  const isConfirmed = await app.dialogs.showConfirm(app.lang.get('LBL_OFFLINE_ROLLBACK_PROMPT'), {
    action: app.lang.get('LBL_ROLLBACK_BUTTON'),
    isDestructive: true,
  });
  if (!isConfirmed || isGone(isWaiting) || isSending()) return false;
  return tell(app.offline?.layers?.push.undo(txId), {
    success: 'LBL_OFFLINE_ROLLBACK_SUCCESS',
    error: 'LBL_OFFLINE_ROLLBACK_FAILED',
  });
}

/**
 * Undoes a change that the server has rejected. If it can't be undone, the app just stops sending it. A new record
 * may exist only on this device, so the user has to confirm first.
 */
export async function deleteRefusedChange(
  { _tx_uid: txId, _tx_action: action, _tx_sent: sent }: LogRow,
  isWaiting: () => boolean,
): Promise<boolean> {
  if (isSending()) return false;
  const isAgreed =
    action !== SyncActions.CREATE ||
    (await app.dialogs.showConfirm(
      app.lang.get(sent ? 'LBL_OFFLINE_ROLLBACK_PROMPT' : 'LBL_OFFLINE_DELETE_NEW_PROMPT'),
      {
        action: app.lang.get('LBL_DELETE_BUTTON'),
        isDestructive: true,
      },
    ));
  if (!isAgreed || isGone(isWaiting) || isSending()) return false;
  return tell(undoOrForget(txId), {
    success: 'LBL_OFFLINE_TRANSACTION_DELETED',
    error: 'LBL_OFFLINE_TRANSACTION_DELETE_ERROR',
  });
}

async function undoOrForget(txId: string): Promise<boolean | undefined> {
  const { push, storage } = app.offline?.layers ?? {};
  try {
    return await push?.undo(txId);
  } catch (error) {
    if (isConnectivityError(error)) throw error;
    await storage?.log.deleteTransaction(txId);
    return true;
  }
}

/** The change may have been sent while the question was open. Tells the user so. */
function isGone(isWaiting: () => boolean): boolean {
  const isSent = !isWaiting();
  if (isSent) tellOfSending();
  return isSent;
}

function tellOfSending(): void {
  app.dialogs.showAlert(app.lang.get('LBL_OFFLINE_TRANSACTION_SYNCED'));
}

/** No change can be undone while changes are being sent. Tells the user so. */
function isSending(): boolean {
  const isSyncing = Boolean(app.offline?.syncManager?.isSyncing());
  if (isSyncing) app.dialogs.showAlert(app.lang.get('LBL_OFFLINE_SYNC_IN_PROGRESS'));
  return isSyncing;
}

/** Tells the user how it ended. Returns true when the change is gone. */
async function tell(
  work: Promise<boolean | undefined> | undefined,
  labels: { success: string; error: string },
): Promise<boolean> {
  let isUndone = true;
  let label = labels.success;
  try {
    if ((await work) === false) {
      tellOfSending();
      return false;
    }
  } catch (error) {
    app.logger.error(`Unable to undo a change\n${error}`);
    isUndone = false;
    // Without an answer, nobody knows whether the server has the change.
    label = isConnectivityError(error) ? 'ERR_OFFLINE_ROLLBACK_UNCLEAR' : labels.error;
  }
  app.alert.show('rollback_success', {
    level: isUndone ? 'success' : 'error',
    messages: app.lang.get(label),
    autoClose: true,
    closeable: true,
    forceUpdate: true,
  });
  return isUndone;
}
