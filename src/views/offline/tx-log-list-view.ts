import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { LogRow } from '../../offline/sql/log-row';
import type { RecordAction } from '../../ui/record-actions/record-action';
import { type InnerListOptions, InnerListView } from '../list/inner-list-view';

/** The changes that wait on the device to be sent. The user can take them back. */
export class TxLogListView extends InnerListView {
  override listItemTpl = 'list-item-tx-log';
  override isConfigurableListEnabled = false;

  override initialize(options: InnerListOptions): void {
    const rollBack: RecordAction = {
      name: 'delete',
      types: ['context-menu'],
      label: 'LBL_ROLLBACK_BUTTON',
      iconKey: 'actions.delete',
      autoClose: true,
      stateHandlers: {
        isVisible: (_list, transaction) => app.offline?.storage?.log.canUndo(toLogRow(transaction)),
      },
      handler: (_list: unknown, transaction: TarvoBean) => this.#rollBack(transaction),
    };
    // Nothing can be done with several changes at once.
    super.initialize(
      Object.assign(options, { contextMenuActions: [rollBack], isMultiSelectAvailable: false }),
    );
  }

  override globalEvents(): GlobalEvents {
    return {
      ...super.globalEvents(),
      'offline:tx:delete': ({ txOptions }) => this.#remove(txOptions.txId),
    };
  }

  /** Meanwhile changes are made and sent. */
  override onDetachFromDom(): void {
    super.onDetachFromDom();
    this._dataObsolete = true;
  }

  #remove(which: TarvoBean | string): void {
    const transaction = this.collection?.get(which);
    if (!transaction) return;
    this.collection.removeOutdated(transaction);
    this.reflowScroller();
  }

  async #rollBack(transaction: TarvoBean): Promise<void> {
    if (isSending()) return;
    const isConfirmed = await app.dialogs.showConfirm(app.lang.get('LBL_OFFLINE_ROLLBACK_PROMPT'), {
      action: app.lang.get('LBL_ROLLBACK_BUTTON'),
      isDestructive: true,
    });
    // The change may have been sent while the user was asked.
    if (!isConfirmed || !this.collection?.has(transaction) || isSending()) return;
    try {
      await app.offline?.storage?.log.undo(toLogRow(transaction)._tx_uid);
    } catch (error) {
      app.logger.error(`Unable to take a change back\n${error}`);
      showResult('error', 'LBL_OFFLINE_ROLLBACK_FAILED');
      return;
    }
    this.#remove(transaction);
    showResult('success', 'LBL_OFFLINE_ROLLBACK_SUCCESS');
    // Other screens still show the change.
    app.controller.clean();
    if (app.controller.layoutManager.recordLayout.layoutRef) app.controller.goBack();
  }
}

/** The list's records are rows of the log. */
function toLogRow({ attributes }: TarvoBean): LogRow {
  return attributes as unknown as LogRow;
}

/** While changes are sent none can be taken back. The user is told so. */
function isSending(): boolean {
  const isSyncing = Boolean(app.offline?.syncManager?.isSyncing());
  if (isSyncing) app.dialogs.showAlert(app.lang.get('LBL_OFFLINE_SYNC_IN_PROGRESS'));
  return isSyncing;
}

function showResult(level: 'success' | 'error', label: string): void {
  const messages = app.lang.get(label);
  app.alert.show('rollback_success', { level, messages, autoClose: true, closeable: true });
}
