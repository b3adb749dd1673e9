import { compact, difference, isEmpty, isString, map, omit, union, uniq } from 'lodash-es';
import { holdCursor } from '../../app/device/hold-cursor';
import {
  explainRefusal,
  findRefusedFields,
  findRefusedModule,
  REFUSAL_ALERT,
} from '../../app/errors/refused-values';
import { takeFailureText } from '../../app/errors/take-failure-text';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import type { OfflineChange } from '../../app/screens/record-events';
import { askToDiscard } from '../../app/utils/ask-to-discard';
import { isOnline } from '../../app/utils/connection';
import { findShownField } from '../../app/utils/describe-choice';
import { keepStoredCurrency } from '../../fields/currency/choose-currency';
import { HttpError } from '../../framework/api/http-error';
import type { FileUpload, RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import type { Field } from '../../framework/components/field';
import { getFieldLabel } from '../../framework/components/field-settings';
import type { LoadOptions } from '../../framework/components/load-context';
import { getTypedInput } from '../../framework/components/redraw-field';
import { isolate } from '../../framework/language/isolate';
import type { FieldDefinitions, ViewField } from '../../framework/metadata/metadata-types';
import { flattenViewFields } from '../../framework/metadata/view-field-maps';
import type { Bean } from '../../framework/records/bean';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import { type Attributes, FROM_SERVER, type Model } from '../../framework/records/model';
import { getRecordName } from '../../framework/records/record-names';
import type { SaveOptions, SyncSettings } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { getTimestamp } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import { ComingValues, LACK_CHANGE } from '../../ui/coming-values';
import type { ActionHandlers, ComponentActions } from '../../ui/component-actions';
import { findSuccessor, followTab, holdTyping } from '../../ui/keep-focus';
import { type ScreenData, TarvoView } from '../../ui/tarvo-view';
import { getLinkFields, getShowableFields } from '../../ui/view-field-lists';
import { getPlaceOnTop } from '../drafts/draft-place';
import { FormDraft } from '../drafts/form-draft';
import { LeaveGuard } from '../drafts/leave-guard';
import { enterAsUser } from '../drafts/unfinished';
import { type FileFieldState, RecordView, type RecordViewOptions } from '../record/record-view';
import { describeHiddenErrors, dismissValueAlerts, revealFirstError } from './field-errors';
import { getFieldsToValidate } from './fields-to-validate';
import { FormFiles } from './form-files';
import type { FormParts } from './form-parts';
import { FormSaver } from './form-saver';
import { copyForDuplicate, fillNewRecord } from './new-record';
import { offerName } from './offer-name';
import { ParentFiller } from './parent-filler';
import { isNamedAfterParent, takeFromParent } from './parent-values';
import type { SaveOutcome, SaveRequest, SaveStep, SaveStop } from './save-chain';
import { type AwaitedPart, TakenValues } from './taken-values';
import { type FileOperationKind, onStart, UnsavedForm } from './unsaved-form';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    edit: typeof EditView;
  }
}

export interface EditViewOptions extends RecordViewOptions {
  /** False if the form only checks the values and another part of the app sends them. */
  serverSync?: boolean;
  /** False for a view that shares its scroll area with others. */
  hasScrollWrapper?: boolean;
  /** The record is part of another form on the screen. That form saves it and guards against leaving. */
  isPart?: boolean;
  data?: EditScreenData;
}

/** Options that the caller can pass when it opens the screen. */
type EditScreenData = ScreenData & {
  /** Initial values of a new record. */
  defaultFieldsValues?: Attributes;
  /** Changes to apply to the record when the form opens. */
  updateFields?: Attributes;
  /** The record as the user saw it when they chose these changes. */
  seen?: Attributes;
  byActionButton?: boolean;
};

interface SyncAlertRequest {
  /** Keeps one alert on show for all requests until the next call. */
  pause?: boolean;
  action?: RequestMethod;
  err?: unknown;
  /** New text for the current alert. */
  newMessage?: string;
  /** Resets the current alert to its default text. */
  isDefaultMsg?: boolean;
}

/** A field that is made up of other fields. */
interface CompositeField extends Field {
  getSubfield?(name: string): Field | undefined;
}

/** Guests are only entered on new records. The form doesn't load those of an existing one. */
const INVITATION_FIELDS = ['invitees', 'send_invites'];

const FAILED = 'edit--failed';

const CONTROLS = 'input, select, textarea, button';

/** The screen for creating and editing a record. */
export class EditView extends RecordView implements ActionHandlers {
  declare options: EditViewOptions;
  override _stringType = 'edit';
  override className = 'view__edit';
  override fallbackFieldTemplate = 'edit';
  override _bodyScroll = true;
  hasScrollWrapper = true;
  isCreate = false;
  /** The user may view the record but not change it. */
  isReadOnly = false;
  /** Fields of the link through which the record was opened, such as a contact's role. */
  relationshipFields: ViewField[] = [];

  /** The entered data that the server doesn't have yet. */
  unsaved?: UnsavedForm;
  /** False if the form only checks the values and another part of the app sends them. */
  serverSync = true;
  /** The caller closes the screen after a save. */
  skipNavigationAfterSave = false;
  /** Send the parent fields with every save. */
  _sendParentId = false;
  /** Other data that is saved together with the record. */
  parts?: FormParts;

  readonly #leaveGuard = new LeaveGuard(this);
  readonly #parentFiller = new ParentFiller(this);
  #draft?: FormDraft;
  #files?: FormFiles;
  #saver?: FormSaver;
  #isLoading = false;
  #hasWarnedOfLocks = false;
  /** Set if the record has gone while the user was editing some of its values above the form. */
  #tellOfLoss?: () => void;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      ...onStart(() => this.unsaved?.begin()),
      'click .edit__retry': this.#retry,
      'click .delete': this.onDeleteClick,
      ...own,
    });
  }

  /**
   * The server's version of the record can arrive while a picker or another tab is open, so the form always listens.
   */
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
    if (this.isCreate) fillNewRecord(this.model);
    this.listenTo(this.model, 'error:validation', this.onValidationError);
    this.listenTo(this.model, LACK_CHANGE, () => this.#closeComingFields());
    this.listenTo(app.events, 'offline:data:updated', this.onStoredRecordChange);
    // Without a parent, the user can choose one.
    this.listenTo(this.context, 'change:link', () => super.setActiveForm());
    this.trackFormChange(this.model);
    const unsaved = new UnsavedForm(this, this.model);
    const { defaultFieldsValues, updateFields, seen } = options.data ?? {};
    const proposed = this.isCreate ? defaultFieldsValues : updateFields;
    if (proposed) unsaved.proposal = { values: proposed, seen };
    // For defaults from code that doesn't know the form.
    this.listenTo(this.model, 'default:taken', (name: string) => unsaved.leaveOut([name]));
    this.unsaved = unsaved;
    if (this.isCreate && isNamedAfterParent(this.model)) {
      offerName(this, () => !unsaved.enteredFields.includes('name'));
    }
    this.#files = new FormFiles(this, unsaved);
    this.#saver = new FormSaver(this, { unsaved, files: this.#files, leaveGuard: this.#leaveGuard });
    if (options.isPart) return;
    // A picker can open a second form of the same kind on top of this one.
    const isOnTop = Number(app.controller.layoutManager.isDynamicLayoutLoaded());
    const { place = isOnTop, opening } = getPlaceOnTop(this) ?? {};
    const source = this.model.id ? [] : this.getOrigin();
    this.#draft = new FormDraft(unsaved, { place, opening, source });
    this.#leaveGuard.start();
    this.listenTo(app.events, 'network:changed', this.#loadRest);
  }

  /** Tells new records apart whose forms open on the same address. Each has a draft of its own. */
  getOrigin(): unknown[] {
    const { model, sourceModel } = this.context.attributes;
    return [model?.get('parent_id'), membersOf(sourceModel).id];
  }

  /** Starts a new record as a copy of the one in the context. */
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

  override getContextFields(): string[] {
    // A change of the currency also converts the amounts that the form doesn't show.
    const amounts = this.model?.getAmountFields().filter(({ enforced }) => !enforced) ?? [];
    // The server sends the fields of the data view, which may be another one than the form's.
    const shown = this.dataView === 'edit' ? [] : Object.keys(flattenViewFields(this.displayFields));
    return union(
      super.getContextFields(),
      amounts.map(({ name }) => name),
      shown,
    );
  }

  /** When the record is created through a link, its parent is fixed: hide the fields that name it. */
  canDisplay({ name, type }: ViewField): boolean {
    const { link, parentModule } = this.context.attributes;
    if (!link || !parentModule) return true;
    const relateFields = app.data.getRelateFields(parentModule, link).map((field) => field.name);
    return type !== 'parent' && !relateFields.includes(name ?? '');
  }

  /** Tells the user why the form has changed. */
  override setActiveForm(): void {
    const former = this.displayFields;
    super.setActiveForm();
    if (this.displayFields === former || !this._rendered || this.model?.inSync) return;
    const messages = app.lang.get('LBL_DROPDOWN_VIEW_CHANGE_INFO');
    app.alert.show('drop_down_change', { level: 'info', messages, autoClose: true });
  }

  /** Finds a field by name, including fields nested in another field. */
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

  /** Keeps the scroll position, and the text that is being typed, when the fields change. */
  protected override _render(): void {
    const scrollTop = this.$('.scroll').scrollTop() ?? 0;
    const control = document.activeElement ?? document.body;
    const places = this.#getPlaces();
    const findSuccessor = (former: Element) => {
      const [name = '', index = 0] = places.get(former) ?? [];
      return this.getField(name)?.$(CONTROLS).get(index);
    };
    const goOnTyping = places.has(control) ? holdTyping(control) : undefined;
    if (!goOnTyping) followTab([...places.keys()], findSuccessor);
    if (this.el.contains(control)) this.endTyping();
    super._render();
    // A new form is at the top already. Scrolling it there would force a layout before the header exists.
    if (scrollTop) this.$('.scroll').scrollTop(scrollTop);
    goOnTyping?.(findSuccessor(control));
  }

  /** The field of each control, and its place there: a field can have several, such as a date and a time. */
  #getPlaces(): Map<Element, [name: string, index: number]> {
    const fields = [...this.nestedFields.values(), ...this.fields.values()];
    return new Map(
      fields.flatMap(({ name, el }) =>
        [...el.querySelectorAll(CONTROLS)].map((control, index) => [control, [name, index]]),
      ),
    );
  }

  override onAfterRender(): void {
    super.onAfterRender();
    if (this.isCreate) {
      const { displayFields } = this;
      this.#parentFiller.start();
      if (this.#draft?.take()) this.#files?.release();
      // The values of the parent or the draft may belong to another form than the one just drawn.
      if (this.displayFields !== displayFields) this.once('view:after:render', this.render);
    }
    this.#offerDeletion();
    this.#closeComingFields();
  }

  /** Before the record is loaded, the user's rights on it aren't known. */
  #offerDeletion(): void {
    const canDelete = Boolean(this._modelBackup) && this.model?.hasDeleteAccess();
    this.$('.delete').toggleClass('hide', !canDelete);
  }

  /** The form hasn't loaded the record yet. */
  get #isFirstRead(): boolean {
    return this.#isLoading && !this.isCreate && !this._modelBackup;
  }

  /** Locks fields whose values are still loading. Values already known from a list can be edited right away. */
  #closeComingFields(): void {
    if (this.model) ComingValues.of(this.model).mark(this.fields.values(), this.#isFirstRead);
  }

  /** Fills a new record with values from its parent. */
  _populateParentInfo(values: Attributes, module: string, link: string): void {
    if (this.model) takeFromParent(this.model, { values, module, link });
  }

  // Reading the record

  /** The record as the server has it; null for a new one. */
  get _modelBackup(): Attributes | null {
    return this.unsaved?.stored ?? null;
  }

  /** Remembers these values as the server's version. A save sends what differs from it. */
  backupModel(attributes?: Attributes): void {
    this.unsaved?.setStored(attributes);
  }

  /** The record couldn't be loaded, and the form says so. */
  get hasFailed(): boolean {
    return this.el.classList.contains(FAILED);
  }

  /** Never rejects: if the record can't be loaded, the form says so. */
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
      if (isNoticeShown) this.trigger('form:failed');
    }
    this.#isLoading = false;
    this.#closeComingFields();
  }

  #retry(): void {
    app.alert.dismissAll('error');
    this.loadData({ forceFetch: true });
  }

  /** Without a connection, the device may have shown only some values. What the user has entered meanwhile stays. */
  #loadRest(): void {
    const { model } = this;
    const isLacking = model && !this.options.isPart && ComingValues.of(model).isPart;
    if (!isLacking || !isOnline() || this.#saver?.isRunning || this.isEditedAbove) return;
    this.loadData({ forceFetch: true, backgroundSync: true, isServerFirst: true });
  }

  override onAfterShow(): void {
    super.onAfterShow();
    this.#tellOfLoss?.();
    this.#tellOfLoss = undefined;
  }

  /** Updates from other screens must not overwrite what the user is editing. */
  override receiveSyncData(): void {}

  /** Other screens get what the server has, without what the user has entered meanwhile and may still discard. */
  override publishModelSyncData(record: Model, responseData: unknown, options?: SyncSettings): void {
    if (options?.method !== 'read' || !this.unsaved) {
      super.publishModelSyncData(record, responseData, options);
      return;
    }
    this.publishSyncData(this.unsaved.getServerValues(), null, { ...options, responseData });
  }

  override onDataSyncSuccess(record: Model, answer: unknown, options?: SyncSettings): void {
    super.onDataSyncSuccess(record, answer, options);
    this._onDataSyncComplete(options?.method);
  }

  override onDataSyncError(method: RequestMethod, options: SyncSettings, error: unknown): void {
    const isLost = method === 'read' && error instanceof HttpError && app.error.isAccessError(error);
    if (isLost && this.isEditedAbove) {
      // The user can only copy the text that is open above once the form has it.
      this.#tellOfLoss = () => this.onDataSyncError(method, options, error);
      return;
    }
    if (isLost) {
      this.endTyping();
      this.#draft?.handOut();
    }
    super.onDataSyncError(method, options, error);
    // The record no longer exists, so there is nothing to save.
    if (this.overlayIsShown) this.unsaved?.forget();
    else this._onDataSyncComplete(method, error);
  }

  /** Storing a file isn't a read, but it counts as a success too. */
  _onDataSyncComplete(method?: RequestMethod, error?: unknown): void {
    const { model } = this;
    if (!model || this.isCreate || !this.context.isDataFetched()) return;
    if (method === 'read' && !error) {
      this.backupModel();
      this.#closeComingFields();
      enterAsUser(model, () => this.unsaved?.enterProposal());
      this.#draft?.take();
      keepStoredCurrency(model, this._modelBackup);
    }
    if (this.isReadOnly || !model.hasEditAccess()) this.render();
    this.#offerDeletion();
    this.#warnOfLocks(model.get('locked_fields'));
  }

  #warnOfLocks(fields: unknown): void {
    if (this.#hasWarnedOfLocks || !Array.isArray(fields) || !fields.length) return;
    this.#hasWarnedOfLocks = true;
    const messages = app.lang.get('LBL_LOCKED_FIELD_RECORD_VIEW_WARNING');
    app.alert.show('LockedFieldsWarning', { level: 'warning', messages, autoClose: true });
  }

  /** The device has another version. If the user has entered something, the same rule applies as for a save. */
  override async readStoredRecord(change: OfflineChange): Promise<void> {
    // A save meets the other version itself. The first load brings more than the device has.
    if (this.#saver?.isRunning || this.#isFirstRead || this.isEditedAbove) return;
    if (this.#isOtherVersion(change.date_modified) && this.hasUnsavedChanges()) {
      await this.#saver?.meetStored();
    } else super.readStoredRecord(change);
  }

  /**
   * The user is editing some of the values on a screen above the form. Meanwhile the form stays as it is. The next save
   * compares it with the server's version.
   */
  get isEditedAbove(): boolean {
    const layouts = app.controller.layoutManager.getLayouts();
    return layouts.some(({ context }) => this.#isPart(context.get('parentModel')));
  }

  /** Whether the form stays as it is when it learns of this version. The next save meets the server's version. */
  leavesAside(_version: Attributes): boolean {
    return this.isEditedAbove;
  }

  /** Line items are saved with the form's record. */
  #isPart(record?: Bean): boolean {
    return record !== undefined && (record === this.model || this.#isPart(record.link?.bean));
  }

  /** Other screens send the modification time in a different format than the record. */
  #isOtherVersion(modified?: string): boolean {
    const known = this._modelBackup?.date_modified;
    return Boolean(known && modified) && getTimestamp(String(known)) !== getTimestamp(modified);
  }

  // What the user has entered

  hasUnsavedChanges(): boolean {
    return Boolean(this.unsaved?.hasChanges() || this.#draft?.isWaiting);
  }

  async askToDiscard(signal: AbortSignal): Promise<boolean | undefined> {
    return askToDiscard(signal, this.unsaved?.isHalfSaved);
  }

  /** Waits again for values of a chosen record, which hadn't arrived when the draft of the form was stored. */
  awaitAgain(part: AwaitedPart): void {
    if (this.model) TakenValues.of(this.model).waitForRelated(this, part);
  }

  /**
   * In the server's version, the record or fields that the user has changed can be closed to them, for example because a
   * colleague has taken over the record. Then the form shows that version there, and the user can copy what they have written.
   * Returns whether that was so.
   */
  handOutIfClosed(server: Attributes): boolean {
    const { model, unsaved } = this;
    if (this.isCreate || !model || !unsaved) return false;
    const version = app.data.createBean(model.module, server);
    const isOpen = (record: TarvoBean, name: string) => app.acl.hasAccessToModel('edit', record, name);
    const changed = union(unsaved.ownFields, this.getTypingFields());
    const closed = changed.filter((name) => isOpen(model, name) && !isOpen(version, name));
    const hasAccess = version.hasEditAccess();
    // The user may have given the record away themselves, with a save that got no answer.
    if ((hasAccess && !closed.length) || unsaved.hasArrived(server)) return false;
    this.endTyping();
    if (hasAccess) {
      this.#draft?.handOutFields(closed);
      unsaved.leave(server, closed);
      tellOfClosed(describeFields(model.module, closed));
      return true;
    }
    this.#draft?.handOut();
    unsaved.giveUp(server);
    tellOfClosed(getRecordName(version) || app.lang.getModuleName(model.module));
    model.trigger('sync', model, server, FROM_SERVER);
    return true;
  }

  /** Discards everything that was entered, including text still being typed. */
  discardChanges(): void {
    this.endTyping();
    this.unsaved?.forget();
    this.parts?.discardChanges();
    this.#draft?.end();
  }

  /** The user finds it again when they open the form the next time. */
  keepChanges(): void {
    this.#draft?.keep();
  }

  describeDraft(): ReturnType<FormDraft['describe']> {
    // After a lost answer, the server can have the new record without what the user has changed since.
    const isStored = this.model?.id && isEmpty(this.unsaved?.getOwnValues());
    const isLeftToDevice = this.#files?.isHeld && isStored && !this.parts?.hasChanges();
    return isLeftToDevice ? undefined : this.#draft?.describe();
  }

  /** The server has everything, possibly after the session has ended and the app has closed the form. */
  endDraft(): void {
    this.#draft?.end();
  }

  /** Discards everything that was entered, and shows what the server has. */
  startAgain(): void {
    const { isIncomplete } = this.unsaved ?? {};
    this.discardChanges();
    if (isIncomplete) this.noteProgress();
    this.loadData({ forceFetch: true });
  }

  onBeforeLeave(question: LeaveQuestion): void {
    if (this.options.isPart) question.callback({});
    else this.#leaveGuard.answer(question);
  }

  /** The id for a new record. */
  get newId(): string {
    return this.unsaved?.newId ?? '';
  }

  /** Names of the fields being typed in. The record only gets their values when the input loses focus. */
  getTypingFields(): string[] {
    const fields = [...this.fields.values(), ...this.nestedFields.values()];
    return fields.filter(getTypedInput).map(({ name }) => name);
  }

  /** Writes text that is still being typed anywhere on the screen to its record. */
  endTyping(): void {
    const { activeElement } = document;
    if (activeElement instanceof HTMLElement && this.overlayTarget.contains(activeElement))
      activeElement.blur();
  }

  /** Like `endTyping`, but the user goes on there, for example after a question. */
  noteTyping(): void {
    const control = document.activeElement ?? document.body;
    const placeCursor = holdCursor(control);
    this.endTyping();
    const successor = findSuccessor(control) ?? control;
    if (successor instanceof HTMLElement) successor.focus();
    placeCursor(successor);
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

  /** Saves the record. The extra fields are included whenever the save sends anything. */
  async save(extraFields: string[] = [], request: SaveRequest = {}): Promise<SaveOutcome> {
    return this.#saver?.save(extraFields, request) ?? { result: 'unchanged' };
  }

  /** Names of the fields to send. */
  getFieldsToSave(): string[] {
    return this._getChangedFields();
  }

  /** A copy is sent completely: an empty field could otherwise get the server's default value. */
  _getChangedFields(): string[] {
    const { model, unsaved, parts } = this;
    const isCopy = this.context.get('duplicate') && !this._modelBackup;
    const changed = isCopy && model ? Object.keys(model.attributes) : (unsaved?.changedFields ?? []);
    return difference(changed, parts?.separateFields ?? []);
  }

  onBeforeValidate(): void {
    app.syncAlertManager.showOverlay();
  }

  getFieldsToValidate(): FieldDefinitions {
    return this.model ? getFieldsToValidate(this, this.model) : {};
  }

  getModelSaveOptions(fields: string[]): SaveOptions<TarvoBean> {
    const apiOptions = { neverWaits: this.#files?.isDeviceFull };
    return {
      relate: this.context.has('link'),
      fields,
      modelBackup: this._modelBackup,
      viewed: true,
      apiOptions,
    };
  }

  // The steps of a save. `FormSaver` has their order, and what they do unless the form of a module overrides them.

  _getSavingTasks(extraFields: string[]): SaveStep[] {
    return this.#saver?.getSavingTasks(extraFields) ?? [];
  }

  async _validateRecord(): Promise<SaveStop | undefined> {
    return this.#saver?.validateRecord();
  }

  async _checkDuplicates(): Promise<SaveStop | undefined> {
    return this.#saver?.checkDuplicates();
  }

  /** Reads the version that the record is compared with before anything is sent. */
  async _readVersion(): Promise<Attributes | undefined> {
    return this.#saver?.readVersion();
  }

  /** Stores attachments that belong to the record rather than to one of its fields. */
  async _syncAttachments(): Promise<SaveStop | undefined> {
    return undefined;
  }

  async _saveRecord(fields: string[]): Promise<undefined> {
    await this.#saver?.saveRecord(fields);
  }

  async _saveModel(fields: string[]): Promise<undefined> {
    await this.#saver?.saveModel(fields);
  }

  async _syncFieldFiles(): Promise<undefined> {
    await this.#saver?.syncFieldFiles();
  }

  handleSaveSuccess(): void {
    // Other code now has everything, and opens the form with it again.
    if (!this.serverSync) this.#draft = undefined;
    this.#saver?.handleSaveSuccess();
  }

  handleSaveError(outcome: SaveOutcome): void {
    this.#saver?.handleSaveError(outcome);
  }

  /** Something that belongs to the record was stored. If the save fails now, the next one finishes it. */
  noteProgress(): void {
    if (this.unsaved) this.unsaved.isHalfSaved = true;
  }

  /** Controls the single alert that shows the progress of the whole save. */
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

  // Validation errors

  /** Scrolls to the first invalid value, and shows an alert for errors that no field can show. */
  onValidationError(
    error: ValidationErrors | { responseText: string },
    { autoClose = true }: { autoClose?: boolean } = {},
  ): void {
    revealFirstError(this.el);
    const others = isAnswer(error) ? [error.responseText] : describeHiddenErrors(this, error);
    const messages = compact([app.lang.get('ERR_MOBILE_VALIDATION'), ...others]);
    app.alert.show('validation_error', { level: 'error', messages, autoClose, forceUpdate: true });
  }

  /**
   * Marks the values that the server rejected. This replaces the alert that appears when there is no form. A line item has
   * fields with the same names, which aren't in this form.
   */
  showRefusal(error: HttpError, { isOfPart = false } = {}): void {
    for (const key of ['system_error', REFUSAL_ALERT]) app.alert.dismiss(key);
    // The server doesn't say which part it has refused. A new record is sent together with its parts.
    const modules = compact([!isOfPart && this.module, ...map(this.parts?.records, 'module')]);
    const { text, isKnown } = explainRefusal(error, findRefusedModule(error, modules));
    const names = isOfPart ? [] : [...this.fields.values()].map(({ name }) => name);
    const refused = findRefusedFields(error, names, text);
    for (const [name, broken] of Object.entries(refused)) {
      this.model?.trigger(`error:validation:${name}`, broken);
    }
    this.trigger('form:invalid');
    // No field says it, so it stays like the alert that it replaces.
    if (isEmpty(refused)) this.onValidationError({ responseText: text }, { autoClose: !isKnown });
    else this.onValidationError(refused);
  }

  // Files

  override _onFileFieldChange(field: ViewField, data: unknown, state: FileFieldState): void {
    this.#files?.take(field, data, state);
  }

  override _onFileFieldClear(field: ViewField): void {
    this.#files?.remove(field);
  }

  /** Queues a file operation of a field for the next save. */
  _enqueueFileHandler(kind: FileOperationKind, { name = '' }: ViewField, file?: FileUpload): void {
    const { files } = this.unsaved ?? {};
    // There is nothing to delete on the server yet.
    if (kind === 'delete' && !this.model?.id) files?.delete(name);
    // The server may have got the file that this one replaces.
    else files?.set(name, { kind, file, isUnanswered: files.get(name)?.isUnanswered });
  }

  /** The file that the user chose for a field and that isn't saved yet. */
  getChosenFile(field: string): FileUpload | undefined {
    return this.unsaved?.files.get(field)?.file;
  }

  /** Number of files that the save uploads. Screens of single modules can add their own. */
  getUploadsCount(): number {
    return this.unsaved?.files.size ?? 0;
  }

  showFileUploadProgress(): void {
    this.#saver?.showUploadProgress();
  }

  // Deleting

  async onDeleteClick(): Promise<void> {
    const question = app.lang.get('LBL_MOBILE_DELETE_CONFIRM');
    const action = app.lang.get('LBL_DELETE_BUTTON');
    if (await app.dialogs.showConfirm(question, { action, isDestructive: true })) this.deleteRecord();
  }

  deleteRecord(options: Pick<SaveOptions<TarvoBean>, 'params' | 'apiOptions'> = {}): void {
    this.#leaveGuard.setBusy(true);
    this.model?.destroy({
      ...options,
      wait: true,
      success: () => {
        this.#leaveGuard.setBusy(false);
        this.unsaved?.forget();
      },
      complete: () => this.#leaveGuard.setBusy(false),
    });
  }

  // Leaving the page

  override onDetachFromDom(): void {
    super.onDetachFromDom();
    dismissValueAlerts();
  }

  protected override _dispose(): void {
    this.#leaveGuard.end();
    super._dispose();
  }

  /** A save goes on without the screen. The form keeps its record until the save has ended. */
  protected override releaseData(): void {
    const release = () => {
      this.unsaved?.end();
      super.releaseData();
    };
    const saving = this.#saver?.running;
    if (saving) saving.then(release, release);
    else release();
  }
}

/** True if the server rejected the values, false if the app did. */
function isAnswer(error: ValidationErrors | { responseText: string }): error is { responseText: string } {
  return isString(error.responseText);
}

/**
 * Finds the form of an edit screen. It can be one of several tabs or, on the screen of an extension, lie even deeper. A
 * form for a part of the record doesn't count.
 */
export function getEditForm(screen: unknown): EditView | undefined {
  if (screen instanceof EditView) return screen;
  const views = screen instanceof TarvoView ? screen.getAllViews() : [];
  return views.filter((view) => view instanceof EditView).find((form) => !form.options.isPart);
}

function describeFields(module: string, names: string[]): string {
  const fields = uniq(compact(names.map((name) => findShownField(module, name))));
  return fields.map((field) => getFieldLabel(field, module)).join(', ');
}

/** Names a record or fields that the user may no longer change. */
function tellOfClosed(name: string): void {
  const messages = app.lang.get('ERR_EDIT_REFUSED', undefined, { module: isolate(name) });
  app.alert.show('edit_refused', { level: 'warning', messages, autoClose: true });
}
