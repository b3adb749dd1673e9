import { difference, intersection, pick, sortBy, union } from 'lodash-es';
import { isExplained } from '../../app/errors/refused-values';
import { ServerAnswers } from '../../app/field-rules/server-answers';
import { logError } from '../../app/logger';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { callAndGoOn } from '../../framework/call-safely';
import { isFileType } from '../../framework/metadata/field-types';
import { getOwnOwner, OWNER_FIELDS } from '../../framework/records/assigned-user';
import type { Attributes } from '../../framework/records/model';
import { isSameVersion } from '../../framework/records/record-versions';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { answerInTime } from '../../framework/utils/answer-in-time';
import { SerialQueue } from '../../framework/utils/serial-queue';
import { OfflineError } from '../../offline/storage/offline-error';
import { coverWhile } from '../../ui/areas/load-patiently';
import type { LeaveGuard } from '../drafts/leave-guard';
import { updateComposedName } from './composed-name';
import { confirmDuplicates } from './duplicate-check';
import type { EditView } from './edit-view';
import { tidyEmailAddresses } from './email-addresses';
import { dismissValueAlerts } from './field-errors';
import { refillLostFields } from './fields-to-validate';
import type { FormFiles } from './form-files';
import { addRequiredDates } from './new-record';
import { PARENT_FIELDS } from './parent-values';
import { readLatest } from './read-latest';
import { RecordSaver } from './record-saver';
import { runSaveSteps, type SaveOutcome, type SaveRequest, type SaveStep, type SaveStop } from './save-chain';
import type { UnsavedForm } from './unsaved-form';

/** What the saver depends on. */
interface Collaborators {
  unsaved: UnsavedForm;
  files: FormFiles;
  leaveGuard: LeaveGuard;
}

/**
 * Runs the steps of a save for a form. The form of a module can override those that are methods of the form. What they do
 * otherwise is here, in a method of the same name: `_saveRecord` of the form calls `saveRecord`.
 */
export class FormSaver {
  readonly #form: EditView;
  readonly #unsaved: UnsavedForm;
  readonly #files: FormFiles;
  readonly #leaveGuard: LeaveGuard;
  readonly #recordSaver: RecordSaver;
  #running?: Promise<SaveOutcome>;
  #request: SaveRequest = {};
  #uploadCount = 0;
  readonly #meetings = new SerialQueue();
  /** The version that the form has met last. */
  #met?: Attributes;

  constructor(form: EditView, { unsaved, files, leaveGuard }: Collaborators) {
    this.#form = form;
    this.#unsaved = unsaved;
    this.#files = files;
    this.#leaveGuard = leaveGuard;
    this.#recordSaver = new RecordSaver(form, unsaved);
  }

  get running(): Promise<SaveOutcome> | undefined {
    return this.#running;
  }

  get isRunning(): boolean {
    return this.#running !== undefined;
  }

  /** The form's record, and those that are saved with it. */
  get #records(): TarvoBean[] {
    return [this.#unsaved.record, ...(this.#form.parts?.records ?? [])];
  }

  /** A second save during the first returns the same promise. */
  save(extraFields: string[], request: SaveRequest): Promise<SaveOutcome> {
    this.#running ??= this.#save(extraFields, request).finally(() => {
      this.#running = undefined;
    });
    return this.#running;
  }

  async #save(extraFields: string[], request: SaveRequest): Promise<SaveOutcome> {
    const form = this.#form;
    const { skipResultHandling, sendInstead } = request;
    this.#request = request;
    form.endTyping();
    dismissValueAlerts();
    await this.#waitForRules();
    this.#uploadCount = this.#unsaved.files.size - this.#unsaved.waitingFiles.length;
    if (form._getChangedFields().includes('email')) tidyEmailAddresses(this.#unsaved.record);
    for (const record of this.#records) if (record.isNew()) addRequiredDates(record);
    const steps = form._getSavingTasks(extraFields);
    const outcome = await runSaveSteps(sendInstead ? sortBy(steps, ({ name }) => name === 'record') : steps);
    if (form.isCreate) await this.#files.release();
    if (outcome.result === 'saved') this.#unsaved.isHalfSaved = false;
    this.#leaveGuard.setBusy(false);
    app.syncAlertManager.hideOverlay();
    if (outcome.result === 'invalid') form.trigger('form:invalid');
    // An expired session closes the screen, but the alert still has to end.
    if (form.disposed) form.syncAlert({ err: outcome.result !== 'saved' });
    else if (skipResultHandling) return outcome;
    else if (outcome.result === 'saved') form.handleSaveSuccess();
    // The caller gets the outcome, also of an error that is reported like a bug.
    else callAndGoOn(() => form.handleSaveError(outcome));
    if (outcome.result === 'saved') form.endDraft();
    else app.drafts?.write();
    return outcome;
  }

  /** Waits for the server's rules, so that the values they set are saved with the user's changes. */
  async #waitForRules(): Promise<void> {
    if (!ServerAnswers.isAwaited(this.#records)) return;
    this.#leaveGuard.setBusy(true);
    const { record } = this.#unsaved;
    const { serverSync } = this.#form;
    if (serverSync) app.syncAlertManager.onSyncStart('update', record);
    await ServerAnswers.whenComplete(this.#records);
    // Nothing is saved yet.
    if (serverSync) app.syncAlertManager.onSyncSuccess('update', record, { message: null });
  }

  /**
   * The device has stored a newer version of the record while the form is open. Several screens may have loaded it, but the user
   * is only asked once. If they close the question, the next save asks again.
   */
  meetStored(): Promise<void> {
    return this.#meetings.run(async () => {
      const form = this.#form;
      const stored = form.disposed
        ? undefined
        : await readLatest(this.#unsaved.record, { skipServerSync: true });
      if (!stored || this.isRunning || form.disposed || form.leavesAside(stored)) return;
      if (this.#met && isSameVersion(this.#met, stored)) return;
      this.#met = stored;
      await this.#recordSaver.meet(stored);
    });
  }

  // The steps

  getSavingTasks(extraFields: string[]): SaveStep[] {
    const form = this.#form;
    const changed = form.getFieldsToSave();
    const needsParent = form._sendParentId || changed.includes('parent_id');
    const fields = changed.length ? union(changed, extraFields, needsParent ? PARENT_FIELDS : []) : [];
    // The user can leave a field to the server while its version is compared.
    const listDue = () => difference(fields, difference(changed, form.getFieldsToSave()));
    const record: SaveStep = { name: 'record', run: () => this.#runRecordStep(listDue()) };
    const files: SaveStep = { name: 'files', run: () => form._syncFieldFiles() };
    return [
      { name: 'validation', run: () => form._validateRecord() },
      { name: 'alert', run: () => this.#announce() },
      { name: 'due', run: () => this.#checkDue() },
      { name: 'duplicates', run: () => form._checkDuplicates() },
      { name: 'versions', run: () => this.#meetServer() },
      { name: 'attachments', run: () => form._syncAttachments() },
      // A file needs an existing record to belong to.
      ...(form.isCreate ? [record, files] : [files, record]),
      { name: 'parts', run: () => this.#saveParts() },
      { name: 'owner', run: () => this.#handOver() },
    ];
  }

  async validateRecord(): Promise<SaveStop | undefined> {
    const form = this.#form;
    form.onBeforeValidate();
    refillLostFields(form, this.#unsaved.record);
    const isValid = await this.#unsaved.record.doValidateAsync(form.getFieldsToValidate());
    const arePartsValid = await (form.parts?.isValid() ?? true);
    if (!isValid || !arePartsValid) return 'invalid';
    const isDue =
      this.#request.sendInstead ||
      form.getFieldsToSave().length ||
      this.#unsaved.files.size ||
      form.parts?.hasChanges() ||
      this.#unsaved.isHalfSaved;
    return isDue ? undefined : 'unchanged';
  }

  async #announce(): Promise<undefined> {
    this.#leaveGuard.setBusy(true);
    this.#form.syncAlert({ pause: true });
    await app.drafts?.write();
  }

  /** Asks the server for similar records, and the user whether to save anyway. */
  async checkDuplicates(): Promise<SaveStop | undefined> {
    const { isCreate, serverSync } = this.#form;
    const { record, newId } = this.#unsaved;
    const isChecked = app.metadata.getModule(record.module, 'dupCheckEnabled');
    if (record.id || !isCreate || !isChecked || !serverSync || !isOnline()) return undefined;
    return (await confirmDuplicates(record, newId)) ? undefined : 'duplicate';
  }

  async #checkDue(): Promise<SaveStop | undefined> {
    if ((await this.#request.isStillDue?.()) ?? true) return undefined;
    await this.#takeStock();
    return 'cancelled';
  }

  async #meetServer(): Promise<SaveStop | undefined> {
    const server = await this.#form._readVersion();
    return !server || (await this.#recordSaver.meet(server)) ? undefined : 'conflict';
  }

  /**
   * When the record is sent in a single request, the server notices if somebody else has changed it. Any other save would
   * be half done by then, so this asks for the server's version first, and also if the user couldn't see what a change replaces.
   * Without a connection, the device may have a newer version than the form.
   */
  async readVersion(): Promise<Attributes | undefined> {
    const { isCreate, serverSync, parts } = this.#form;
    const { record, waitingFiles, hasUnseen } = this.#unsaved;
    const isSingleRequest = !this.#request.sendInstead && !waitingFiles.length && !parts?.hasChanges();
    const isCompared = isSingleRequest && !(hasUnseen && isOnline());
    if (isCreate || !serverSync || isCompared || !(isOnline() || app.offlineEnabled)) return undefined;
    return readLatest(record, { skipServerSync: !isOnline() });
  }

  /** Saves the record, and notes that for the case that a later step fails. The next save doesn't send it again. */
  async #runRecordStep(fields: string[]): Promise<SaveStop | undefined> {
    const { isCreate, serverSync } = this.#form;
    if (isCreate && serverSync) await this.#files.hold();
    const { record } = this.#unsaved;
    const owner = this.#isOwnerLate ? pick(record.attributes, OWNER_FIELDS) : {};
    record.set(pick(getOwnOwner(), Object.keys(owner)), { silent: true });
    try {
      await this.#form._saveRecord(record.isNew() ? fields : difference(fields, Object.keys(owner)));
      if (serverSync && !this.#request.sendInstead) this.#form.backupModel();
    } catch (error) {
      // The user has been asked, and may have nothing left to save.
      if (error instanceof HttpError && error.isConflict) return 'conflict';
      throw error;
    } finally {
      record.set(owner, { silent: true });
    }
    if (fields.length) this.#form.noteProgress();
    // If the app is closed now, the record isn't sent again.
    app.drafts?.write();
    return undefined;
  }

  /** Sends the record without its files, which have their own requests. New line items are part of a new record. */
  async saveRecord(changed: string[]): Promise<void> {
    const { record, newId } = this.#unsaved;
    const { parts, serverSync } = this.#form;
    const isNew = record.isNew();
    const partFields = isNew ? parts?.sendAlong?.(newId) : [];
    this.#form.syncAlert({ isDefaultMsg: true });
    const fields = union(changed, partFields, updateComposedName(record, changed)).filter(
      (name) => !isFileType(record.getFieldDefinition(name)?.type),
    );
    if (this.#request.sendInstead) {
      await this.#sendInstead(app.data.getEditableFields(record, record._filterOutCalculatedFields(fields)));
    } else if (fields.length) await this.#form._saveModel(fields);
    // If the server already had the record, it's unknown which parts it has.
    if (isNew && serverSync && !this.#unsaved.stored) parts?.noteStored?.();
  }

  async #sendInstead(values: Attributes): Promise<void> {
    try {
      await this.#request.sendInstead?.(values);
    } catch (error) {
      if (error instanceof HttpError) await this.#takeStock();
      throw error;
    }
  }

  /**
   * What was to be sent last was refused, is no longer due, or got no answer. The server has the rest already, and all of it
   * if only the answer was lost. That no longer counts as unsaved.
   */
  async #takeStock(): Promise<void> {
    const unsaved = this.#unsaved;
    // The error has uncovered the screen, but the user can't leave it yet.
    const server = await coverWhile(answerInTime(this.#form._readVersion())).catch(logError);
    if (!server || unsaved.findConflicts(server).length) return;
    const own = unsaved.getOwnValues();
    // The server composes a person's names itself, and its answer can lack one of them.
    const composed = pick(unsaved.record.attributes, updateComposedName(unsaved.record, Object.keys(own)));
    unsaved.adopt({ ...composed, ...server }, own);
    unsaved.isHalfSaved &&= unsaved.hasEntries;
  }

  async saveModel(fields: string[]): Promise<void> {
    if (this.#form.serverSync) await this.#recordSaver.save(fields);
  }

  async syncFieldFiles(): Promise<void> {
    const { isCreate, serverSync } = this.#form;
    if (serverSync) await this.#files.save(isCreate && !app.offlineEnabled);
  }

  async #saveParts(): Promise<undefined> {
    const { parts, serverSync } = this.#form;
    if (!serverSync || !parts) return;
    // The responses for the parts also update the record.
    await parts.save().finally(() => {
      if (!this.#request.sendInstead) this.#form.backupModel();
    });
  }

  /**
   * A new record with files is created for the user first, and given to a colleague last: some users can only add files to
   * their own records. Without a connection, the device puts the changes in this order.
   */
  get #isOwnerLate(): boolean {
    const { isCreate, serverSync } = this.#form;
    const { record, waitingFiles } = this.#unsaved;
    const owner = record.get('assigned_user_id');
    const isGivenAway = Boolean(owner) && owner !== app.user.id;
    return (
      isCreate &&
      serverSync &&
      !this.#request.sendInstead &&
      isOnline() &&
      isGivenAway &&
      waitingFiles.length > 0
    );
  }

  async #handOver(): Promise<SaveStop | undefined> {
    const { isCreate, serverSync } = this.#form;
    const late = isCreate && serverSync ? intersection(this.#form.getFieldsToSave(), OWNER_FIELDS) : [];
    return late.length ? this.#runRecordStep(late) : undefined;
  }

  // The end of a save

  handleSaveSuccess(): void {
    const form = this.#form;
    const { context, options } = form;
    this.#unsaved.forget();
    form.backupModel();
    const isOpenedByAction = Boolean(options.data?.byActionButton);
    const { parentModelId: id, parentModule: module, isParentRecurrence } = context.attributes;
    form.propagateComponentAction({
      name: 'edit:view:save',
      options: {
        model: this.#unsaved.record,
        parentModel: id && module ? { id, module } : undefined,
        isCreate: form.isCreate,
        isParentRecurrence: Boolean(isParentRecurrence),
        skipNavigation: isOpenedByAction || form.skipNavigationAfterSave,
      },
    });
    form.syncAlert();
    this.#files.tellOfFailures();
    if (isOpenedByAction) app.controller.goUp();
  }

  /** Ends a save that has sent nothing or failed. The user can go on in the form, unless nothing was changed. */
  handleSaveError(outcome: SaveOutcome): void {
    const form = this.#form;
    if (outcome.result === 'unchanged') {
      // The storage itself tells the user of its failures.
      app.offline?.storage?.log.tryAgain(this.#unsaved.record).catch(() => {});
      if (!form.skipNavigationAfterSave) app.controller.goUp();
      return;
    }
    if (outcome.result !== 'error') {
      form.syncAlert({ err: outcome.result });
      return;
    }
    const { error, step } = outcome;
    form.syncAlert({ err: error });
    // The user has already been told why the device can't store this. The form keeps what was entered.
    if (error instanceof OfflineError) return;
    if (!(error instanceof HttpError)) throw error;
    const { record } = this.#unsaved;
    // The server may have carried this out, for example the upload of a photo.
    if (!error.isRefusal) app.controller.layoutManager.noteChange({ module: record.module, record });
    // The error service reports all other errors to the user.
    if (error.isFileUploadError) this.#onUploadError(error);
    else if (error.status === 422 || isExplained(error, this.#unsaved.record))
      form.showRefusal(error, { isOfPart: step === 'parts' });
  }

  /** The server deletes a new record when it rejects its file, but not when it only asks the user to sign in again. */
  #onUploadError(error: HttpError): void {
    app.error.handleHttpError(error);
    const isRejected = error.isFromCrm && error.status !== 401;
    if (this.#form.isCreate && !app.offlineEnabled && isRejected) this.#unsaved.forgetCreation();
  }

  // Progress

  showUploadProgress(): void {
    const total = this.#form.getUploadsCount();
    if (!total) return;
    this.#uploadCount += 1;
    const label = total > 1 ? 'LBL_FILE_UPLOAD_MANY' : 'LBL_FILE_UPLOAD_ONE';
    const newMessage = app.lang.get(label, undefined, { index: this.#uploadCount, total });
    this.#form.syncAlert({ newMessage });
  }
}
