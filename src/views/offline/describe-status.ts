import { app } from '../../framework/app';
import type { OfflineStatus } from '../../offline/offline-mode';

/** The content of the status bar. */
export interface StatusMessage {
  message: string;
  /** Label key of the text about the connection. */
  networkMessage?: string;
  lastSyncMessage?: string;
  isSyncing?: boolean;
}

/** Describes the state of the records on the device. */
export function describeStatus(): StatusMessage {
  const { status } = app.offline ?? {};
  // Until the changes are counted, nobody knows whether some are waiting.
  if (status?.totalTransactions === undefined) return { message: '...' };
  const { failedTransactions, totalTransactions, lastSyncTs, isOutOfSpace, isSyncing } = status;
  const label = totalTransactions ? 'LBL_OFFLINE_STATUS_PENDING_TX' : 'LBL_OFFLINE_STATUS_NO_PENDING_TX';
  const messages = [
    isOutOfSpace && app.lang.get('ERR_OFFLINE_OUT_OF_SPACE'),
    app.lang.get(failedTransactions ? 'LBL_OFFLINE_STATUS_SYNC_FAILED' : label),
  ];
  const ts = lastSyncTs && app.date(lastSyncTs).formatUser();
  return {
    message: messages.filter(Boolean).join(' '),
    networkMessage: getNetworkMessage(status),
    lastSyncMessage:
      ts && totalTransactions > 0 ? app.lang.get('LBL_OFFLINE_LAST_SYNC_TS', undefined, { ts }) : '',
    isSyncing,
  };
}

function getNetworkMessage(status: OfflineStatus): string {
  const { noConnection, isConnecting, isServerClosed, isHeld, totalTransactions } = status;
  if (!app.offline?.isOnline()) return 'LBL_OFFLINE_STATUS_OFFLINE';
  if (isConnecting) return 'LBL_OFFLINE_STATUS_CONNECTING';
  if (isServerClosed && !noConnection) return 'LBL_OFFLINE_STATUS_CLOSED';
  if (noConnection) return 'LBL_OFFLINE_STATUS_BAD_NETWORK';
  return isHeld && totalTransactions ? 'WARN_OFFLINE_CHANGES_HELD' : 'LBL_OFFLINE_STATUS_ONLINE';
}
