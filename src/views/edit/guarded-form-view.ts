import { omit, pick } from 'lodash-es';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import type { OfflineChange } from '../../app/screens/record-events';
import { HttpError } from '../../framework/api/http-error';
import type { RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { LoadOptions } from '../../framework/components/load-context';
import { copyAttributes } from '../../framework/records/bean-changes';
import type { Attributes, Model } from '../../framework/records/model';
import type { SyncSettings } from '../../framework/records/sync-options';
import { generateUUID, getTimestamp } from '../../framework/utils';
import { enterAgain } from './drafts';
import { EditFormView, type EditViewOptions } from './edit-form-view';
import { OwnChanges } from './own-changes';

const FAILED = 'edit--failed';

/**
 * A form that knows what the user has entered. News of the record leaves that alone, and only the user can give it up.
 */
export class GuardedFormView extends EditFormView {
  /** The record as the server has it; none for a new one. */
  _modelBackup: Attributes | null = null;
  /** The id that a new record gets. */
  newId = generateUUID();
  protected ownChanges?: OwnChanges;
  #isBusy = false;
  /** Who has opened the screen, and where: by that a draft is found again. */
  #place: [userId: string | undefined, screen: string] = [undefined, ''];
  #isDraftTaken = false;
  #isAsking = false;
  #isLoading = false;
  #hasWarnedOfLocks = false;

  override initialize(options: EditViewOptions): void {
    super.initialize(options);
    if (!this.model) return;
    this.ownChanges = new OwnChanges(this.model, (method) => this.getKeptFields(method));
    const address = app.navigation.history.getCurrentUrl();
    // A picker can open a second form of the same kind over this one.
    const isOnTop = app.controller.layoutManager.isDynamicLayoutLoaded();
    this.#place = [app.user.get('id'), [address, this.module, this.model.id, isOnTop].join(' ')];
    window.addEventListener('beforeunload', this.#onPageLeave);
  }

  override events(own?: DomEvents): DomEvents {
    const begin = () => this.ownChanges?.begin();
    return super.events({
      pointerdown: begin,
      // All that a tap with a screen reader gives.
      mousedown: begin,
      keydown: begin,
      input: begin,
      'click .edit__retry': this.#retry,
      ...own,
    });
  }

  #retry(): void {
    app.alert.dismissAll('error');
    this.loadData({ forceFetch: true });
  }

  /** Keeps a copy of the record as the server has it; what differs from it is saved. */
  backupModel(attributes: Attributes = this.ownChanges?.getServerValues() ?? {}): void {
    this._modelBackup = attributes;
    this.context.set('_modelBackup', attributes);
    this.ownChanges?.countFrom(attributes);
  }

  override onAfterRender(): void {
    super.onAfterRender();
    if (this.isCreate) this.#takeDraft();
    this.#closeComingFields();
  }

  /** Nobody types into a field whose value is still on its way. What a list has told of the record can be changed. */
  #closeComingFields(): void {
    const isFirstRead = this.#isLoading && !this.isCreate && !this._modelBackup;
    for (const { el, name } of this.fields.values()) {
      const isComing = isFirstRead && !(name in Object(this.model?.attributes));
      el.classList.toggle('field-coming', isComing);
      el.inert = isComing;
    }
  }

  /** Brings back what the user has entered before the screen was taken away. */
  #takeDraft(): void {
    if (this.#isDraftTaken) return;
    this.#isDraftTaken = true;
    const draft = app.drafts.take(...this.#place);
    if (!draft || !this.model) return;
    this.newId = draft.newId;
    this.ownChanges?.begin();
    if (this._modelBackup) this.backupModel({ ...this._modelBackup, ...draft.before });
    enterAgain(this.model, draft);
  }

  /** By its date the server finds out what somebody else has changed since. */
  #keepDraft(entered: Attributes): void {
    const values = copyAttributes({ ...pick(this._modelBackup, 'date_modified'), ...entered });
    const before = pick(this._modelBackup, Object.keys(values));
    app.drafts.keep(...this.#place, { values, before, newId: this.newId });
  }

  /** The parent's answer can come when the user has begun already. */
  protected override fillFromParent(...parent: Parameters<EditFormView['fillFromParent']>): void {
    const entered = this.ownChanges?.values;
    super.fillFromParent(...parent);
    this.model?.set(entered);
  }

  /** Names of the fields that an answer of the server must leave alone. */
  protected getKeptFields(method: unknown): string[] {
    return method === 'read' ? this.#getTypingFields() : [];
  }

  /** The record learns what is typed only when the user leaves the input. */
  #getTypingFields(): string[] {
    const input = document.activeElement;
    const isText = input instanceof HTMLInputElement || input instanceof HTMLTextAreaElement;
    if (!isText || input.value === input.defaultValue) return [];
    return this.getFieldsAround(input).map(({ name }) => name);
  }

  /** Has the record learn what is being typed. */
  protected endTyping(): void {
    const { activeElement } = document;
    if (activeElement instanceof HTMLElement && this.el.contains(activeElement)) activeElement.blur();
  }

  // Leaving

  hasUnsavedChanges(): boolean {
    return Boolean(this.ownChanges?.names.length || this.#getTypingFields().length);
  }

  /**
   * While the record is being saved or deleted, the screen stays until it knows how that ended, and takes nothing from a
   * keyboard: that would get lost.
   */
  protected setBusy(isBusy: boolean): void {
    this.#isBusy = isBusy;
    this.el.inert = isBusy;
  }

  onBeforeLeave({ callback }: LeaveQuestion): void {
    if (this.#isBusy) callback({ cancel: true });
    else if (!this.hasUnsavedChanges()) callback({});
    else if (this.#isAsking) callback({ cancel: true });
    else this.#askToDiscard().then((isDiscarded) => callback({ cancel: !isDiscarded }));
  }

  /** The user no longer wants what was entered, nor what is being typed. */
  #giveUp(): void {
    this.endTyping();
    this.ownChanges?.forget();
  }

  async #askToDiscard(): Promise<boolean> {
    this.#isAsking = true;
    const isDiscarded = await app.dialogs.showConfirm(app.lang.get('LBL_MOBILE_UNSAVED_TEXT'), {
      title: app.lang.get('LBL_MOBILE_UNSAVED_TITLE'),
      buttonLabels: [app.lang.get('LBL_MOBILE_KEEP_EDITING'), app.lang.get('LBL_MOBILE_DISCARD')],
      isDestructive: true,
    });
    this.#isAsking = false;
    if (isDiscarded) this.#giveUp();
    return isDiscarded;
  }

  /** The browser has a question of its own. */
  #onPageLeave = (event: BeforeUnloadEvent): void => {
    if (this.hasUnsavedChanges()) event.preventDefault();
  };

  // News of the record

  /** Always ends well: where there is no record to change, the form says so. */
  override async loadData(options?: LoadOptions): Promise<void> {
    this.$el.removeClass(FAILED);
    this.#isLoading = true;
    this.#closeComingFields();
    try {
      await super.loadData(options);
    } catch {
      this.$el.toggleClass(FAILED, !this._modelBackup && !this.overlayIsShown);
    }
    this.#isLoading = false;
    this.#closeComingFields();
  }

  /** What other screens have is no news to somebody who is changing the record. */
  override receiveSyncData(): void {}

  override onDataSyncSuccess(record: Model, answer: unknown, options?: SyncSettings): void {
    super.onDataSyncSuccess(record, answer, options);
    this._onDataSyncComplete(options?.method);
  }

  override onDataSyncError(method: RequestMethod, options: SyncSettings, error: unknown): void {
    super.onDataSyncError(method, options, error);
    // The answer to a first deletion may have got lost.
    const isGone = method === 'delete' && error instanceof HttpError && error.status === 404;
    if (isGone && this.model) this.showRecordOverlay(this.model, error.status);
    // There is no record any more that could be saved.
    if (this.overlayIsShown) this.ownChanges?.forget();
    else this._onDataSyncComplete(method, error);
  }

  /** Also a file that was stored, which is no read, counts as a success. */
  _onDataSyncComplete(method?: RequestMethod, error?: unknown): void {
    const { model } = this;
    if (!model || this.isCreate || !this.context.isDataFetched()) return;
    const isRead = method === 'read';
    if (isRead && !error) {
      this.backupModel();
      this.#closeComingFields();
      // Changes that the screen was opened with, unless the user has decided otherwise.
      model.set(omit(Object(this.options.data?.updateFields), this.ownChanges?.names ?? []));
      this.#takeDraft();
    }
    if (this.isReadOnly || this.isReadOnly !== !model.hasEditAccess()) this.render();
    this.$('.delete').toggleClass('hide', !model.hasDeleteAccess() || Boolean(isRead && error));
    this.#warnOfLocks(model.get('locked_fields'));
  }

  #warnOfLocks(fields: unknown): void {
    if (this.#hasWarnedOfLocks || !Array.isArray(fields) || !fields.length) return;
    this.#hasWarnedOfLocks = true;
    const messages = app.lang.get('LBL_LOCKED_FIELD_RECORD_VIEW_WARNING');
    app.alert.show('LockedFieldsWarning', { level: 'warning', messages, autoClose: true });
  }

  /** Reading another version leaves alone what the user has entered, unless that is given up. */
  override async readStoredRecord(change: OfflineChange): Promise<void> {
    if (this.#isOtherVersion(change.date_modified) && this.hasUnsavedChanges()) {
      const isMerged = await app.dialogs.showConfirm(app.lang.get('LBL_OFFLINE_MERGE_DATA_CONFIRM'));
      if (!isMerged) this.#giveUp();
    }
    super.readStoredRecord(change);
  }

  /** Who tells of a change writes its time in another form than the record. */
  #isOtherVersion(modified?: string): boolean {
    const known = this._modelBackup?.date_modified;
    return Boolean(known && modified) && getTimestamp(String(known)) !== getTimestamp(modified);
  }

  override onDetachFromDom(): void {
    this.endTyping();
    super.onDetachFromDom();
  }

  protected override _dispose(): void {
    window.removeEventListener('beforeunload', this.#onPageLeave);
    if (this.ownChanges?.names.length) this.#keepDraft(this.ownChanges.values);
    this.ownChanges?.end();
    super._dispose();
  }
}
