import { difference, isEmpty, isString, omit, sortBy, union } from 'lodash-es';
import { takeFailureText } from '../../app/errors/take-failure-text';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import type { OfflineChange } from '../../app/screens/record-events';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import type { FileUpload, RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import type { Field } from '../../framework/components/field';
import type { LoadOptions } from '../../framework/components/load-context';
import type { FieldDefinitions, ViewField } from '../../framework/metadata/metadata-types';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import type { Attributes, Model } from '../../framework/records/model';
import type { SaveOptions, SyncSettings } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID, getTimestamp } from '../../framework/utils';
import { OfflineError } from '../../offline/storage/offline-error';
import type { ActionHandlers, ComponentActions } from '../../ui/component-actions';
import { SwitchContainerView } from '../../ui/container/switch-container-view';
import type { ScreenData } from '../../ui/tarvo-view';
import { getLinkFields, getShowableFields } from '../../ui/view-field-lists';
import { type FileFieldState, RecordView, type RecordViewOptions } from '../record/record-view';
import { updateComposedName } from './composed-name';
import { confirmDuplicates } from './duplicate-check';
import { tidyEmailAddresses } from './email-addresses';
import { describeHiddenErrors, readRefusal, revealFirstError } from './field-errors';
import { getFieldsToValidate } from './fields-to-validate';
import { FormDraft } from './form-draft';
import type { FormParts } from './form-parts';
import { LeaveGuard } from './leave-guard';
import { copyForDuplicate, fillNewRecord } from './new-record';
import { OwnChanges } from './own-changes';
import { nameAfterParent, takeFromParent } from './parent-values';
import { type FileOperationKind, RecordFiles } from './record-files';
import { RecordSaver } from './record-saver';
import { runSaveSteps, type SaveOutcome, type SaveStep, type SaveStop } from './save-chain';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    edit: typeof EditView;
  }
}

export interface EditViewOptions extends RecordViewOptions {
  /** False: what is entered is checked, but sent by somebody else. */
  serverSync?: boolean;
  /** False for a view that scrolls together with others. */
  hasScrollWrapper?: boolean;
  /** The record belongs to that of another form on the screen, which saves it and sees to it when it is left. */
  isPart?: boolean;
  data?: EditScreenData;
}

/** What the opener of the screen can say. */
type EditScreenData = ScreenData & {
  /** Values that the record begins with. */
  defaultFieldsValues?: Attributes;
  /** Changes that the record is opened with. */
  updateFields?: Attributes;
  byActionButton?: boolean;
};

export interface SaveRequest {
  /** The caller itself tells the user how the save ended, and goes on. */
  skipResultHandling?: boolean;
  /** Sends the values of the record in place of the form, also when none has changed, after all else is saved. */
  sendRecord?: (values: Attributes) => Promise<unknown>;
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

/** A field that consists of others. */
interface CompositeField extends Field {
  getSubfield?(name: string): Field | undefined;
}

/** Guests are invited with a new record: of those that one has already a form is not told. */
const INVITATION_FIELDS = ['invitees', 'send_invites'];

/** Alerts that speak of what is entered here. */
const OWN_ALERTS = ['validation_error', 'changes_merged'];

const FAILED = 'edit--failed';
const PARENT_FIELDS = ['parent_id', 'parent_type', 'parent_name'];

/** The screen on which a record is created or changed, and saved. */
export class EditView extends RecordView implements ActionHandlers {
  declare options: EditViewOptions;
  override _stringType = 'edit';
  override className = 'view__edit';
  override fallbackFieldTemplate = 'edit';
  override _bodyScroll = true;
  hasScrollWrapper = true;
  isCreate = false;
  /** The user may see the record and not change it. */
  isReadOnly = false;
  /** Fields of the link through which the record was opened, such as a contact's role. */
  relationshipFields: ViewField[] = [];

  /** The record as the server has it; none for a new one. */
  _modelBackup: Attributes | null = null;
  /** The id that a new record gets. */
  newId = generateUUID();
  /** False: what is entered is checked, but sent by somebody else. */
  serverSync = true;
  /** Whoever opened the screen closes it after a save. */
  skipNavigationAfterSave = false;
  /** The fields that name the parent are part of every save. */
  _sendParentId = false;
  /** What is saved together with the record. */
  parts?: FormParts;

  readonly #leaveGuard = new LeaveGuard(this);
  #changes?: OwnChanges;
  #draft?: FormDraft;
  #files?: RecordFiles;
  #saver?: RecordSaver;
  #saving?: Promise<SaveOutcome>;
  #sendRecord?: SaveRequest['sendRecord'];
  /** The last save has failed on its way: the next one goes on, even when nothing of the record is left to send. */
  #isHalfSaved = false;
  #uploadCount = 0;
  #isParentTaken = false;
  #isLoading = false;
  #hasWarnedOfLocks = false;

  override events(own?: DomEvents): DomEvents {
    const begin = () => this.#changes?.begin();
    return super.events({
      pointerdown: begin,
      // All that a tap with a screen reader gives.
      mousedown: begin,
      keydown: begin,
      input: begin,
      'click .edit__retry': this.#retry,
      'click .delete': this.onDeleteClick,
      ...own,
    });
  }

  /** The server's version of the record can come while a picker or another tab is on show: the form always listens. */
  override globalEvents(): GlobalEvents {
    return omit(super.globalEvents(), 'offline:data:updated');
  }

  override initialize(options: EditViewOptions): void {
    if (options.context?.get('duplicate')) this._setDuplicateOptions(options);
    options.context?.get('model')?.set({ ...options.data?.defaultFieldsValues });
    super.initialize(options);
    this.isCreate = this.context.isCreate();
    this.hasScrollWrapper = options.hasScrollWrapper ?? true;
    this.serverSync = options.serverSync ?? true;
    this.relationshipFields = getLinkFields(this);
    if (!this.model) return;
    if (this.isCreate) fillNewRecord(this.model, 'create');
    this.listenTo(this.model, 'error:validation', this.onValidationError);
    this.listenTo(app.events, 'offline:data:updated', this.onStoredRecordChange);
    this.trackFormChange(this.model);
    this.#changes = new OwnChanges(this.model, (method) => this.#getKeptFields(method));
    this.listenTo(this.model, 'default:taken', (name: string) => this.#changes?.leaveOut([name]));
    this.#files = new RecordFiles(this, this.model);
    this.#saver = new RecordSaver(this, this.model);
    if (options.isPart) return;
    this.#draft = new FormDraft(this, this.model, this.#changes);
    this.#leaveGuard.start();
  }

  /** Has a new record begin as a copy of the one that the context names. */
  _setDuplicateOptions({ context }: EditViewOptions): void {
    if (context) copyForDuplicate(context);
  }

  override isEditView(): boolean {
    return true;
  }

  override getDataView(): string {
    return 'edit';
  }

  // Fields

  override getDisplayFields(): ViewField[] {
    const omitted = this.context.isCreate() ? [] : INVITATION_FIELDS;
    return getShowableFields(super.getDisplayFields(), this.module)
      .filter(({ name = '' }) => !omitted.includes(name))
      .filter((field) => this.canDisplay(field));
  }

  /** Behind a link the parent is settled: fields that name it are left out. */
  canDisplay({ name, type }: ViewField): boolean {
    const { link, parentModule } = this.context.attributes;
    if (!link || !parentModule) return true;
    const relateFields = app.data.getRelateFields(parentModule, link).map((field) => field.name);
    return type !== 'parent' && !relateFields.includes(name ?? '');
  }

  /** Tells the user why the form has become another one. */
  override setActiveForm(): void {
    const former = this.displayFields;
    super.setActiveForm();
    if (this.displayFields === former || !this._rendered || this.model?.inSync) return;
    const messages = app.lang.get('LBL_DROPDOWN_VIEW_CHANGE_INFO');
    app.alert.show('drop_down_change', { level: 'info', messages, autoClose: true });
  }

  /** The field of that name, also one inside another field. */
  override getField(name: string, model?: TarvoBean): Field | undefined {
    const found = super.getField(name, model);
    if (found) return found;
    const composites: CompositeField[] = [...this.fields.values()];
    return composites.map((field) => field.getSubfield?.(name)).find((field) => field !== undefined);
  }

  // Drawing

  override onBeforeRender(): void {
    super.onBeforeRender();
    if (this.isCreate) {
      this.action = 'create';
      return;
    }
    this.isReadOnly = !this.model?.hasEditAccess();
    this.action = this.isReadOnly ? 'disabled' : 'edit';
    this.name = this.action;
  }

  /** The user stays at the same place when the fields change. */
  protected override _render(): void {
    const scrollTop = this.$('.scroll').scrollTop() ?? 0;
    const focused = this.#getFieldsAround(document.activeElement)[0]?.name;
    super._render();
    this.$('.scroll').scrollTop(scrollTop);
    if (focused) this.getField(focused)?.$('input, select, textarea, button').first().trigger('focus');
  }

  override onAfterRender(): void {
    super.onAfterRender();
    if (this.isCreate) {
      if (!this.#isParentTaken) this.#takeParent();
      this.#draft?.take();
    }
    this.#closeComingFields();
  }

  /** The form has yet to hear what is in the record. */
  get #isFirstRead(): boolean {
    return this.#isLoading && !this.isCreate && !this._modelBackup;
  }

  /** Nobody types into a field whose value is still on its way. What a list has told of the record can be changed. */
  #closeComingFields(): void {
    const isFirstRead = this.#isFirstRead;
    for (const { el, name } of this.fields.values()) {
      const isComing = isFirstRead && !(name in (this.model?.attributes ?? {}));
      el.classList.toggle('field-coming', isComing);
      el.inert = isComing;
    }
  }

  // What a new record has from the one that it is made for

  #takeParent(): void {
    const { link, parentModel, parentModule } = this.context.attributes;
    if (!link || !parentModule || !parentModel?.id) return;
    this.#isParentTaken = true;
    const fill = () => {
      if (!this.disposed) this.#fillFromParent(parentModel.attributes, parentModule, link);
    };
    if (parentModel.dataFetched) fill();
    else parentModel.fetch({ success: fill });
  }

  #fillFromParent(parent: Attributes, parentModule: string, link: string): void {
    const { defaultFieldsValues = {} } = this.options.data ?? {};
    // The parent's answer can come when the user has begun already.
    const entered = this.#changes?.values ?? {};
    if (this.model && !this.context.get('duplicate')) nameAfterParent(this.model, parent);
    if (!PARENT_FIELDS.every((name) => name in defaultFieldsValues)) {
      this._populateParentInfo(parent, parentModule, link);
    }
    this.model?.set(entered);
    this.#changes?.leaveOut(difference(this.#changes.names, Object.keys(entered)));
  }

  /** Fills a new record from the one that it belongs to. */
  _populateParentInfo(values: Attributes, module: string, link: string): void {
    if (this.model) takeFromParent(this.model, { values, module, link });
  }

  // Reading the record

  /** Keeps a copy of the record as the server has it; what differs from it is saved. */
  backupModel(attributes: Attributes = this.#changes?.getServerValues() ?? {}): void {
    this._modelBackup = attributes;
    this.context.set('_modelBackup', attributes);
    this.#changes?.countFrom(attributes);
  }

  /** There is no record to change, and the form says so. */
  get hasFailed(): boolean {
    return this.el.classList.contains(FAILED);
  }

  /** Always ends well: where there is no record to change, the form says so. */
  override async loadData(options?: LoadOptions): Promise<void> {
    this.$el.removeClass(FAILED);
    this.#isLoading = true;
    this.#closeComingFields();
    try {
      await super.loadData(options);
    } catch {
      const isNoticeShown = !this._modelBackup && !this.overlayIsShown;
      if (isNoticeShown) this.$('.edit__failure > p').text(takeFailureText());
      this.$el.toggleClass(FAILED, isNoticeShown);
    }
    this.#isLoading = false;
    this.#closeComingFields();
  }

  #retry(): void {
    app.alert.dismissAll('error');
    this.loadData({ forceFetch: true });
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
    const isGone = method === 'delete' && error instanceof HttpError && error.isGone;
    if (isGone && this.model) this.showRecordOverlay(this.model, error);
    // There is no record any more that could be saved.
    if (this.overlayIsShown) this.#changes?.forget();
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
      model.set(omit(this.options.data?.updateFields, this.#changes?.names ?? []));
      this.#draft?.take();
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
    // A save finds out by itself, and asks the same. The first read brings more than the device has.
    if (this.#saving || this.#isFirstRead) return;
    if (this.#isOtherVersion(change.date_modified) && this.hasUnsavedChanges()) {
      const isMerged = await app.dialogs.showConfirm(app.lang.get('LBL_OFFLINE_MERGE_DATA_CONFIRM'), {
        buttonLabels: [app.lang.get('LBL_MOBILE_DISCARD'), app.lang.get('LBL_MOBILE_MERGE')],
      });
      if (!isMerged) this.discardChanges();
    }
    super.readStoredRecord(change);
  }

  /** Who tells of a change writes its time in another form than the record. */
  #isOtherVersion(modified?: string): boolean {
    const known = this._modelBackup?.date_modified;
    return Boolean(known && modified) && getTimestamp(String(known)) !== getTimestamp(modified);
  }

  // What the user has entered

  hasUnsavedChanges(): boolean {
    const isChanged = this.#changes?.names.length || this.#getTypingFields().length;
    return Boolean(isChanged || this.parts?.hasChanges());
  }

  /** The user no longer wants what was entered, nor what is being typed. */
  discardChanges(): void {
    this.#endTyping();
    this.#changes?.forget();
    this.parts?.discardChanges();
  }

  onBeforeLeave(question: LeaveQuestion): void {
    if (this.options.isPart) question.callback({});
    else this.#leaveGuard.answer(question);
  }

  get separateFields(): string[] {
    return this.parts?.separateFields ?? [];
  }

  /** An answer of the server leaves alone what is being typed, and the name of a chosen file until that is there. */
  #getKeptFields(method: unknown): string[] {
    const isRead = method === 'read';
    const hasParts = isRead && !this.parts?.hasChanges();
    return [
      ...(isRead ? this.#getTypingFields() : []),
      ...(hasParts ? [] : this.separateFields),
      ...(this.#files?.names ?? []),
    ];
  }

  /** The record learns what is typed only when the user leaves the input. */
  #getTypingFields(): string[] {
    const input = document.activeElement;
    const isText = input instanceof HTMLInputElement || input instanceof HTMLTextAreaElement;
    if (!isText || input.value === input.defaultValue) return [];
    return this.#getFieldsAround(input).map(({ name }) => name);
  }

  /** The fields whose markup an element belongs to. */
  #getFieldsAround(element: Element | null): Field[] {
    const fields = [...this.fields.values(), ...this.nestedFields.values()];
    return fields.filter(({ el }) => el.contains(element));
  }

  /** Has the record learn what is being typed. */
  #endTyping(): void {
    const { activeElement } = document;
    if (activeElement instanceof HTMLElement && this.el.contains(activeElement)) activeElement.blur();
  }

  // Saving

  onHeaderSaveClick(): boolean {
    this.save();
    return true;
  }

  onHeaderAdditionalAction({ action }: ComponentActions['header:additional:action']): boolean {
    action?.(this, this.model);
    return true;
  }

  /** Saves the record. The extra fields go along with every save that sends anything. */
  save(extraFields: string[] = [], request: SaveRequest = {}): Promise<SaveOutcome> {
    this.#saving ??= this.#save(extraFields, request).finally(() => {
      this.#saving = undefined;
    });
    return this.#saving;
  }

  async #save(extraFields: string[], { skipResultHandling, sendRecord }: SaveRequest): Promise<SaveOutcome> {
    this.#sendRecord = sendRecord;
    this.#endTyping();
    this.#dismissAlerts();
    this.#uploadCount = 0;
    if (this.model && this._getChangedFields().includes('email')) tidyEmailAddresses(this.model);
    const steps = this._getSavingTasks(extraFields);
    const outcome = await runSaveSteps(sendRecord ? sortBy(steps, ({ name }) => name === 'record') : steps);
    this.#isHalfSaved = outcome.result === 'error' || (outcome.result === 'invalid' && this.#isHalfSaved);
    this.#leaveGuard.setBusy(false);
    app.syncAlertManager.hideOverlay();
    if (outcome.result === 'invalid') this.trigger('form:invalid');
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
      { name: 'parts', run: () => this.#saveParts() },
    ];
  }

  async #saveParts(): Promise<undefined> {
    if (!this.serverSync || !this.parts) return;
    if (this.#sendRecord) {
      await this.parts.save();
      return;
    }
    // When something goes wrong from here on, the record itself is not sent again. The answers speak of it too.
    this.backupModel();
    await this.parts.save().finally(() => this.backupModel());
  }

  async #announce(): Promise<undefined> {
    this.#leaveGuard.setBusy(true);
    this.syncAlert({ pause: true });
  }

  /** Names of the fields that a save sends. */
  getFieldsToSave(): string[] {
    const { duplicate } = this.context.attributes;
    return duplicate && this.model && !this._modelBackup
      ? Object.keys(this.model.attributes)
      : this._getChangedFields();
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
    const isValid = await this.model?.doValidateAsync(this.getFieldsToValidate());
    const arePartsValid = await (this.parts?.isValid() ?? true);
    if (!isValid || !arePartsValid) return 'invalid';
    const isDue =
      this.#sendRecord || this.getFieldsToSave().length || this.parts?.hasChanges() || this.#isHalfSaved;
    return isDue ? undefined : 'unchanged';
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
    const { model } = this;
    if (this.#sendRecord) {
      await this.#sendRecord(app.data.getEditableFields(model, model._filterOutCalculatedFields(sent)));
    } else if (sent.length) await this._saveModel(sent);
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
    this.#changes?.forget();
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
    this.#files?.tellOfFailures();
    if (isOpenedByAction) app.controller.goUp();
  }

  /** The screen stays as it is, so that the user can go on. */
  handleSaveError(outcome: SaveOutcome): void {
    if (outcome.result === 'unchanged' && !this.skipNavigationAfterSave) app.controller.goUp();
    if (outcome.result === 'duplicate') this.syncAlert({ err: outcome.result });
    if (outcome.result !== 'error') return;
    const { error } = outcome;
    this.syncAlert({ err: error });
    // The user has heard why nothing can be stored here, and the form keeps what was entered.
    if (error instanceof OfflineError) return;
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

  // What is wrong with the values

  /** Takes away what was said of the values: they are changed or left. */
  #dismissAlerts(): void {
    for (const key of OWN_ALERTS) app.alert.dismiss(key);
  }

  /** Shows the way to the first wrong value, and says what no field can say. */
  onValidationError(error: ValidationErrors | { responseText: string }): void {
    revealFirstError(this.el);
    const others = isAnswer(error) ? [error.responseText] : describeHiddenErrors(this, error);
    const messages = [app.lang.get('ERR_MOBILE_VALIDATION'), ...others];
    app.alert.show('validation_error', { level: 'error', messages, autoClose: true, forceUpdate: true });
  }

  /** Marks the values that the server has refused. That takes the place of the alert for those who have no form. */
  showRefusal(error: HttpError): void {
    app.alert.dismiss('system_error');
    const refused = readRefusal(this, error);
    for (const [name, broken] of Object.entries(refused)) {
      this.model?.trigger(`error:validation:${name}`, broken);
    }
    this.trigger('form:invalid');
    this.onValidationError(isEmpty(refused) ? { responseText: error.message } : refused);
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

  /** What the user has chosen for a field, as long as it isn't saved. */
  getChosenFile(field: string): FileUpload | undefined {
    return this.#files?.getFile(field);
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
    if (!this.isCreate || app.offlineEnabled || !error.isFromCrm) return;
    this.model?.unset('id');
    this.newId = generateUUID();
  }

  // Deleting

  async onDeleteClick(): Promise<void> {
    const question = app.lang.get('LBL_MOBILE_DELETE_CONFIRM');
    const action = app.lang.get('LBL_DELETE_BUTTON');
    if (await app.dialogs.showConfirm(question, { action, isDestructive: true })) this.deleteRecord();
  }

  deleteRecord({ params, success }: Pick<SaveOptions<TarvoBean>, 'params' | 'success'> = {}): void {
    this.#leaveGuard.setBusy(true);
    this.model?.destroy({
      wait: true,
      params,
      success: (record) => {
        this.#leaveGuard.setBusy(false);
        this.#changes?.forget();
        success?.(record);
      },
      complete: () => this.#leaveGuard.setBusy(false),
    });
  }

  // Leaving the page

  override onDetachFromDom(): void {
    this.#endTyping();
    this.#dismissAlerts();
    super.onDetachFromDom();
  }

  protected override _dispose(): void {
    this.#leaveGuard.end();
    this.#draft?.keep();
    this.#changes?.end();
    super._dispose();
  }
}

/** Whether the server has found the values wrong, and not the app. */
function isAnswer(error: ValidationErrors | { responseText: string }): error is { responseText: string } {
  return isString(error.responseText);
}

/** The form of an edit screen, which can be a tab of that. */
export function getEditForm(screen: unknown): EditView | undefined {
  if (screen instanceof EditView) return screen;
  return screen instanceof SwitchContainerView
    ? screen.getViews().find((tab) => tab instanceof EditView)
    : undefined;
}
