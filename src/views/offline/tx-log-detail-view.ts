import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import { isLinkRow, type LogRow, SyncActions, UNANSWERED } from '../../offline/sql/log-row';
import { TarvoView } from '../../ui/tarvo-view';
import { deleteRefusedChange, undoChange } from './end-change';
import { listChanges, type ShownChange } from './list-changes';

/** One change that waits on the device: what was done, and why the server has refused it. The user can end it. */
export class TxLogDetailView extends TarvoView {
  override _stringType = 'tx-log-detail';
  override template = 'tx-log-detail';
  override className = 'offline-screen scroll';
  row?: LogRow;
  changes: ShownChange[] = [];
  #isEnding = false;
  #isGone = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .delete': () => this.#end(), ...own });
  }

  override globalEvents(): GlobalEvents {
    return {
      ...super.globalEvents(),
      'offline:tx:delete': ({ txOptions }) => {
        if (txOptions.txId === this.row?._tx_uid) this.#onGone();
      },
      'offline:tx:error': ({ tx }) => {
        if (tx._tx_uid === this.row?._tx_uid) this.loadData();
      },
    };
  }

  override async loadData(): Promise<void> {
    const entry = await app.offline?.storage?.log.read(String(this.model?.id));
    if (this.disposed) return;
    if (entry) {
      this.row = entry;
      this.model?.set({ ...entry });
      this.render();
    } else {
      leave();
    }
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    if (this.row) this.changes = listChanges(this.row, this);
  }

  // For the template

  get hasError(): boolean {
    return Boolean(this.row?._tx_error_count);
  }

  /** The server has said no. A change that it doesn't answer still waits, and isn't given up without a question. */
  get #isAnswered(): boolean {
    return this.hasError && this.row?._tx_error !== UNANSWERED;
  }

  get isLink(): boolean {
    return Boolean(this.row && isLinkRow(this.row));
  }

  get isRollbackAvailable(): boolean {
    return Boolean(this.row && app.offline?.storage?.log.canUndo(this.row));
  }

  get rollbackBtnLabel(): string {
    return this.#isAnswered ? 'LBL_DELETE_BUTTON' : 'LBL_ROLLBACK_BUTTON';
  }

  /** A new record that the server has refused waits there to be corrected. */
  get recordRoute(): string | undefined {
    const { _tx_bean_module: module, _tx_bean_id: id, _tx_action: action } = this.row ?? {};
    const isRefused = this.#isAnswered && action === SyncActions.CREATE;
    return isRefused ? `#${app.router.buildRoute(module, id)}` : undefined;
  }

  // Ending the change

  async #end(): Promise<void> {
    const { row } = this;
    if (!row || this.#isGone || this.#isEnding) return;
    this.#isEnding = true;
    const isWaiting = () => !this.#isGone;
    const isEnded = this.#isAnswered
      ? await deleteRefusedChange(row, isWaiting)
      : await undoChange(row._tx_uid, isWaiting);
    this.#isEnding = false;
    if (isEnded) leave();
  }

  /** The server has it now, or the user has taken it back in the list. */
  #onGone(): void {
    this.#isGone = true;
    this.$('.delete').prop('disabled', true).text(app.lang.get('LBL_OFFLINE_TRANSACTION_SYNCED'));
  }
}

/** Other screens still show the change. */
function leave(): void {
  app.controller.clean();
  app.controller.goBack();
}
