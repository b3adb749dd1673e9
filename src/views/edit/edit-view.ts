import { difference, union } from 'lodash-es';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import type { FileUpload, RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldDefinitions, ViewField } from '../../framework/metadata/metadata-types';
import type { SaveOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import type { ActionHandlers } from '../../ui/component-actions';
import type { FileFieldState } from '../record/record-view';
import { updateComposedName } from './composed-name';
import { confirmDuplicates } from './duplicate-check';
import type { EditViewOptions } from './edit-form-view';
import { tidyEmailAddresses } from './email-addresses';
import { getFieldsToValidate } from './fields-to-validate';
import { GuardedFormView } from './guarded-form-view';
import { type FileOperationKind, RecordFiles, wasRefused } from './record-files';
import { RecordSaver } from './record-saver';
import { runSaveSteps, type SaveOutcome, type SaveStep, type SaveStop } from './save-chain';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    edit: typeof EditView;
  }
}

export interface SaveRequest {
  /** The caller itself tells the user how the save ended, and goes on. */
  skipResultHandling?: boolean;
}

interface SyncAlertRequest {
  /** One alert stands for everything until the next call. */
  pause?: boolean;
  action?: RequestMethod;
  err?: unknown;
  /** Text for the alert on show. */
  newMessage?: string;
  /** The alert on show gets its usual text again. */
  isDefaultMsg?: boolean;
}

const PARENT_FIELDS = ['parent_id', 'parent_type', 'parent_name'];

/** The screen on which a record is created or changed, and saved. */
export class EditView extends GuardedFormView implements ActionHandlers {
  /** False: what is entered is checked, but sent by somebody else. */
  serverSync = true;
  /** Whoever opened the screen closes it after a save. */
  skipNavigationAfterSave = false;
  /** The fields that name the parent are part of every save. */
  _sendParentId = false;
  #files?: RecordFiles;
  #uploadCount = 0;
  #saver?: RecordSaver;
  #saving?: Promise<SaveOutcome>;

  override initialize(options: EditViewOptions): void {
    super.initialize(options);
    this.serverSync = options.serverSync ?? true;
    if (!this.model) return;
    this.#files = new RecordFiles(this, this.model);
    this.#saver = new RecordSaver(this, this.model);
  }

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .delete': this.onDeleteClick, ...own });
  }

  // Saving

  onHeaderSaveClick(): boolean {
    this.save();
    return true;
  }

  onHeaderAdditionalAction(options: unknown): boolean {
    const { action } = Object(options);
    if (typeof action === 'function') action(this, this.model);
    return true;
  }

  /** Saves the record. The extra fields go along with every save that sends anything. */
  save(extraFields: string[] = [], request: SaveRequest = {}): Promise<SaveOutcome> {
    this.#saving ??= this.#save(extraFields, request).finally(() => {
      this.#saving = undefined;
    });
    return this.#saving;
  }

  async #save(extraFields: string[], { skipResultHandling }: SaveRequest): Promise<SaveOutcome> {
    this.endTyping();
    this.dismissAlerts();
    this.#uploadCount = 0;
    if (this.model && this._getChangedFields().includes('email')) tidyEmailAddresses(this.model);
    const outcome = await runSaveSteps(this._getSavingTasks(extraFields));
    this.setBusy(false);
    app.syncAlertManager.hideOverlay();
    // A session that has run out takes the screen with it; the alert still has to end.
    if (this.disposed) this.syncAlert({ err: outcome.result });
    else if (skipResultHandling) return outcome;
    else if (outcome.result === 'saved') this.handleSaveSuccess();
    else this.handleSaveError(outcome);
    return outcome;
  }

  /** The steps of a save in their order. A module's own screen adds to them. */
  _getSavingTasks(extraFields: string[]): SaveStep[] {
    const changed = this.getFieldsToSave();
    const needsParent = this._sendParentId || changed.includes('parent_id');
    const fields = changed.length ? union(changed, extraFields, needsParent ? PARENT_FIELDS : []) : [];
    const record: SaveStep = { name: 'record', run: () => this._saveRecord(fields) };
    const files: SaveStep = { name: 'files', run: () => this._syncFieldFiles() };
    return [
      { name: 'validation', run: () => this._validateRecord() },
      { name: 'alert', run: () => this.#announce() },
      { name: 'duplicates', run: () => this._checkDuplicates() },
      { name: 'attachments', run: () => this._syncAttachments() },
      // A file needs a record that it can belong to.
      ...(this.isCreate ? [record, files] : [files, record]),
    ];
  }

  async #announce(): Promise<undefined> {
    this.setBusy(true);
    this.syncAlert({ pause: true });
  }

  /** Names of the fields that a save sends. */
  getFieldsToSave(): string[] {
    const { duplicate } = this.context.attributes;
    return duplicate && this.model ? Object.keys(this.model.attributes) : this._getChangedFields();
  }

  _getChangedFields(): string[] {
    return Object.keys(this.model?.getChangeDiff(this._modelBackup ?? {}) ?? {});
  }

  onBeforeValidate(): void {
    app.syncAlertManager.showOverlay();
  }

  getFieldsToValidate(): FieldDefinitions {
    return this.model ? getFieldsToValidate(this, this.model) : {};
  }

  async _validateRecord(): Promise<SaveStop | undefined> {
    this.onBeforeValidate();
    const isValid = await new Promise((resolve) => {
      this.model?.doValidate(this.getFieldsToValidate(), resolve);
    });
    if (!isValid) return 'invalid';
    return this.getFieldsToSave().length ? undefined : 'unchanged';
  }

  /** Asks the server whether it has the new record already, and the user what that means. */
  async _checkDuplicates(): Promise<SaveStop | undefined> {
    const { model, serverSync, isCreate } = this;
    const isChecked = app.metadata.getModule(this.module ?? '', 'dupCheckEnabled');
    if (!model || model.id || !isCreate || !isChecked || !serverSync || !isOnline()) return undefined;
    return (await confirmDuplicates(model, this.newId)) ? undefined : 'duplicate';
  }

  /** Stores what belongs to the record and not to one of its fields. */
  async _syncAttachments(): Promise<SaveStop | undefined> {
    return undefined;
  }

  async _saveRecord(fields: string[]): Promise<undefined> {
    if (!this.model) return;
    this.syncAlert({ isDefaultMsg: true });
    const files = ['file', 'image'].flatMap((type) => this.model?.fieldsOfType(type) ?? []);
    const sent = difference(
      union(fields, updateComposedName(this.model, fields)),
      files.map(({ name }) => name),
    );
    if (sent.length) await this._saveModel(sent);
  }

  async _saveModel(fields: string[]): Promise<undefined> {
    if (this.serverSync) await this.#saver?.save(fields);
  }

  getModelSaveOptions(fields: string[]): SaveOptions<TarvoBean> {
    return { relate: this.context.has('link'), fields, modelBackup: this._modelBackup, viewed: true };
  }

  // How a save ended

  handleSaveSuccess(): void {
    const { model, context, options } = this;
    if (!model) return;
    this.ownChanges?.forget();
    this.backupModel();
    const isOpenedByAction = Boolean(options.data?.byActionButton);
    const { parentModelId: id, parentModule: module, isParentRecurrence } = context.attributes;
    this.propagateComponentAction({
      name: 'edit:view:save',
      options: {
        model,
        parentModel: id && module ? { id, module } : undefined,
        isCreate: this.isCreate,
        isParentRecurrence: Boolean(isParentRecurrence),
        skipNavigation: isOpenedByAction || this.skipNavigationAfterSave,
      },
    });
    this.syncAlert();
    if (isOpenedByAction) app.controller.goUp();
  }

  /** The screen stays as it is, so that the user can go on. */
  handleSaveError(outcome: SaveOutcome): void {
    if (outcome.result === 'unchanged' && !this.skipNavigationAfterSave) app.controller.goUp();
    if (outcome.result === 'duplicate') this.syncAlert({ err: outcome.result });
    if (outcome.result !== 'error') return;
    const { error } = outcome;
    this.syncAlert({ err: error });
    if (!(error instanceof HttpError)) throw error;
    // The user hears of all others from the error service.
    if (error.isFileUploadError) this.#onUploadError(error);
    else if (error.status === 422) this.showRefusal(error);
  }

  /** Drives the one alert that tells of the whole save. */
  syncAlert({ pause, action = 'update', err, newMessage, isDefaultMsg }: SyncAlertRequest = {}): void {
    const { syncAlertManager } = app;
    if (!this.serverSync) return;
    if (newMessage || isDefaultMsg) {
      syncAlertManager.updateCurrent(action, this.model, { message: newMessage });
    } else if (pause) {
      syncAlertManager.pause(action, this.model);
    } else {
      syncAlertManager.resume(action, this.model, err);
    }
  }

  // Files

  override _onFileFieldChange(field: ViewField, data: unknown, state: FileFieldState): void {
    this.#files?.take(field, data, state);
  }

  override _onFileFieldClear(field: ViewField): void {
    this.#files?.remove(field);
  }

  /** Has the next save store or delete the file of a field. */
  _enqueueFileHandler(kind: FileOperationKind, { name = '' }: ViewField, file?: FileUpload): void {
    this.#files?.add(kind, name, file);
  }

  /** The name of a chosen file stays until the file itself is there. */
  protected override getKeptFields(method: unknown): string[] {
    return [...super.getKeptFields(method), ...(this.#files?.names ?? [])];
  }

  async _syncFieldFiles(): Promise<undefined> {
    if (this.serverSync) await this.#files?.save(this.isCreate && !app.offlineEnabled);
  }

  /** How many files the save sends; a module's own screen adds to them. */
  getUploadsCount(): number {
    return this.#files?.names.length ?? 0;
  }

  showFileUploadProgress(): void {
    const total = this.getUploadsCount();
    if (!total) return;
    this.#uploadCount += 1;
    const label = total > 1 ? 'LBL_FILE_UPLOAD_MANY' : 'LBL_FILE_UPLOAD_ONE';
    this.syncAlert({ newMessage: app.lang.get(label, undefined, { index: this.#uploadCount, total }) });
  }

  /** The server deletes a new record when it refuses its file: the next save makes it again. */
  #onUploadError(error: HttpError): void {
    app.error.handleHttpError(error);
    if (!this.isCreate || app.offlineEnabled || !wasRefused(error)) return;
    this.model?.unset('id');
    this.newId = generateUUID();
  }

  // Deleting

  async onDeleteClick(): Promise<void> {
    const question = app.lang.get('LBL_MOBILE_DELETE_CONFIRM');
    if (await app.dialogs.showConfirm(question, { isDestructive: true })) this.deleteRecord();
  }

  deleteRecord(): void {
    this.setBusy(true);
    this.model?.destroy({
      wait: true,
      success: () => {
        this.setBusy(false);
        this.ownChanges?.forget();
      },
      complete: () => this.setBusy(false),
    });
  }
}
