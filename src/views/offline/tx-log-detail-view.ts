import { once } from 'lodash-es';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import {
  CONFLICT,
  isFailed,
  isLinkRow,
  RESTING,
  SyncActions,
  UNANSWERED,
  UNREADABLE,
} from '../../offline/sql/log-row';
import type { LogEntry } from '../../offline/storage/offline-storage';
import { TarvoView } from '../../ui/tarvo-view';
import { deleteRefusedChange, undoChange } from './end-change';
import { listChanges, type ShownChange } from './list-changes';

/** A waiting change: what the user did, and why the server rejected it. The user can undo or delete it, or send it again. */
export class TxLogDetailView extends TarvoView {
  override _stringType = 'tx-log-detail';
  override template = 'detail.TxLog';
  override className = 'offline-screen scroll';
  row?: LogEntry;
  changes: ShownChange[] = [];
  #isEnding = false;
  #isGone = false;
  /** Several events can tell that the change is gone, but the user only goes back once. */
  readonly #leave = once(leave);

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .delete': () => this.#end(),
      'click .tx-log__resend': this.#sendAgain,
      ...own,
    });
  }

  override globalEvents(): GlobalEvents {
    return {
      ...super.globalEvents(),
      'offline:tx:delete': ({ txOptions }) => {
        if (txOptions.txId === this.row?._tx_uid) this.#onGone();
      },
      'offline:tx:error': ({ tx }) => {
        if (tx._tx_uid === this.row?._tx_uid) this.#read();
      },
      'offline:data:updated': ({ id, record }) => {
        // The user has preferred the server's version.
        if (record && id === this.row?._tx_bean_id) this.#leave();
      },
    };
  }

  /** Asks again for a decision about a conflict that the change waits for, and sends a file again that got no answer. */
  override async loadData(): Promise<void> {
    await this.#read();
    if (this.row?._tx_error === CONFLICT || this.row?._tx_error === RESTING)
      app.offline?.layers?.push.questions.askAgain(this.row._tx_bean_id);
  }

  async #read(): Promise<void> {
    const entry = await app.offline?.storage?.log.read(String(this.model?.id));
    if (this.disposed) return;
    if (entry) {
      this.row = entry;
      this.model?.set({ ...entry });
      this.render();
    } else {
      this.#leave();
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

  /**
   * Whether the server has rejected the change. Without a response the change is still waiting, and the user has to
   * confirm before it is undone.
   */
  get #isAnswered(): boolean {
    return this.hasError && ![UNANSWERED, UNREADABLE, RESTING].includes(String(this.row?._tx_error));
  }

  /** The change isn't sent again by itself. */
  get isRefused(): boolean {
    return Boolean(this.row && isFailed(this.row));
  }

  get isLink(): boolean {
    return Boolean(this.row && isLinkRow(this.row));
  }

  get isRollbackAvailable(): boolean {
    return Boolean(this.row && app.offline?.storage?.log.isTxRollbackAvailable(this.row));
  }

  get rollbackBtnLabel(): string {
    return this.#isAnswered ? 'LBL_DELETE_BUTTON' : 'LBL_ROLLBACK_BUTTON';
  }

  /** The route to a new record that the server has rejected, where the user can correct it. */
  get recordRoute(): string | undefined {
    const { _tx_bean_module: module, _tx_bean_id: id, _tx_action: action } = this.row ?? {};
    const isRefused = this.#isAnswered && action === SyncActions.CREATE;
    // A module that was removed has no screens.
    return isRefused && app.metadata.getModule(module ?? '')
      ? `#${app.router.buildRoute(module, id)}`
      : undefined;
  }

  /** The server may accept what it has refused before. The other refused changes of the record are sent, too. */
  async #sendAgain(): Promise<void> {
    const { _tx_bean_module: module = '', _tx_bean_id: id } = this.row ?? {};
    await app.offline?.storage?.log.tryAgain({ module, id });
    // If it has been sent already, the screen says so.
    if (!this.#isGone) await this.#read();
  }

  // Undoing the change

  async #end(): Promise<void> {
    const { row } = this;
    if (!row || this.#isGone || this.#isEnding) return;
    this.#isEnding = true;
    const isOnShow = app.controller.layoutManager.watchShown();
    const isWaiting = () => !this.#isGone;
    const isEnded = this.#isAnswered
      ? await deleteRefusedChange(row, isWaiting)
      : await undoChange(row._tx_uid, isWaiting);
    this.#isEnding = false;
    if (isEnded) this.#leave(isOnShow());
    else if (this.#isGone) this.#showSent();
  }

  /** The change has been sent, or the user has undone it here or in the list. */
  #onGone(): void {
    this.#isGone = true;
    if (!this.#isEnding) this.#showSent();
  }

  #showSent(): void {
    this.$('.tx-log__refusal, .tx-log__resend').remove();
    this.$('.delete').prop('disabled', true).text(app.lang.get('LBL_OFFLINE_TRANSACTION_SYNCED'));
  }
}

/**
 * Clears the other screens, which still show the change. The lists of dashboards follow it by themselves. The user may have gone
 * on to another screen meanwhile.
 */
function leave(isOnShow = true): void {
  app.controller.clean({ keepsDashboards: true });
  if (isOnShow) app.controller.goBack();
}
