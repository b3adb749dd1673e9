import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { LogEntry } from '../../offline/storage/offline-storage';
import type { RecordAction } from '../../ui/record-actions/record-action';
import { type InnerListOptions, InnerListView } from '../list/inner-list-view';
import { undoChange } from './end-change';

/** The changes waiting on the device. The user can undo them. */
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
        isVisible: (_list, transaction) =>
          app.offline?.storage?.log.isTxRollbackAvailable(toLogEntry(transaction)),
      },
      handler: (_list: unknown, transaction: TarvoBean) => this.#rollBack(transaction),
    };
    // There are no actions for several changes at once.
    super.initialize(
      Object.assign(options, { contextMenuActions: [rollBack], isMultiSelectAvailable: false }),
    );
  }

  /** The whole log is on the device. */
  override get mayMissRecords(): boolean {
    return false;
  }

  override get emptyIcon(): string {
    return 'check-circle';
  }

  override get emptyTitle(): string {
    return app.lang.get('LBL_OFFLINE_STATUS_NO_PENDING_TX');
  }

  /** An empty log is good news, and leaves nothing to do. */
  override get emptyHint(): string {
    return '';
  }

  override globalEvents(): GlobalEvents {
    return {
      ...super.globalEvents(),
      'offline:tx:delete': ({ txOptions }) => this.#remove(txOptions.txId),
      // Rejected changes show the reason, and come first. The user can let them be sent again.
      'offline:tx:error': () => this.loadData({ forceFetch: true }),
      'offline:data:sync:success': () => this.loadData({ forceFetch: true }),
    };
  }

  /** Changes can be added and sent while the list is hidden. */
  override onDetachFromDom(): void {
    super.onDetachFromDom();
    this._dataObsolete = true;
  }

  #remove(which: TarvoBean | string): void {
    const transaction = this.collection?.get(which);
    if (!transaction) return;
    this.collection.removeOutdated(transaction);
    this.reflowScroller();
    // The others no longer wait for it.
    const isNeeded = this.collection.some((other) => toLogEntry(other).needed?._tx_uid === transaction.id);
    if (isNeeded) this.loadData({ forceFetch: true });
  }

  async #rollBack(transaction: TarvoBean): Promise<void> {
    const isUndone = await undoChange(toLogEntry(transaction)._tx_uid, () =>
      this.collection?.has(transaction),
    );
    if (!isUndone) return;
    this.#remove(transaction);
    // Other screens still show the change. The lists of dashboards follow it by themselves.
    app.controller.clean({ keepsDashboards: true });
    if (app.controller.layoutManager.recordLayout.layoutRef) app.controller.goBack();
  }
}

/** The records of the list are rows of the log. */
function toLogEntry({ attributes }: TarvoBean): LogEntry {
  return attributes as unknown as LogEntry;
}
