import { compact, intersection, union, without } from 'lodash-es';
import type { HeaderConfig } from '../../app/screens/header-config';
import { askEither } from '../../app/utils/ask-either';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import { getFieldLabel } from '../../framework/components/field-settings';
import type { FieldDefinitions, ViewField } from '../../framework/metadata/metadata-types';
import type { UploadOptions } from '../../framework/records/documents/record-files';
import type { Attributes, Model } from '../../framework/records/model';
import type { SaveOptions, SyncSettings } from '../../framework/records/sync-options';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { checkFilesSent, checkSent } from '../../offline/check-sent';
import { coverWhile } from '../../ui/areas/load-patiently';
import { HeaderView } from '../../ui/header/header-view';
import { pick } from '../../ui/pick';
import type { EditViewOptions } from '../edit/edit-view';
import { readVersion } from '../edit/read-latest';
import type { SaveOutcome, SaveRequest, SaveStep, SaveStop } from '../edit/save-chain';
import { NotesEditView } from '../note-form/notes-edit-view';
import { hasText, hasVariables, moveWrittenText, replaceText, setSignature, startBody } from './email-body';
import { findFiles, isOpen } from './fields/email-attachments/attached-documents';
import { EmailAttachmentsField } from './fields/email-attachments/email-attachments-field';
import { EmailRecipientsField } from './fields/email-recipients/email-recipients-field';
import { ATTACHMENTS, findDifferences, getContent, nameRecipients, RECIPIENTS } from './mail-content';
import { MailDelivery, type Way } from './mail-delivery';
import { NewMail } from './new-mail';
import { findWaiting, SentBefore, sendMail, tellOfDiscarded } from './send-mail';
import { ACCOUNT, SenderAccounts } from './sender-accounts';
import { TypedRecipients } from './typed-recipients';

const COPIES = RECIPIENTS.slice(1);
const TEXT = ['name', 'description_html'];
const ARCHIVE_FIELDS = ['date_sent', 'from_collection'];
const REQUIRED_IN_ARCHIVE = [...ARCHIVE_FIELDS, 'name'];
const REST = ['team_name', 'parent_name', 'tag'];
const FROM: ViewField = { name: ACCOUNT, type: 'enum', label: 'LBL_FROM' };

/** The messages while an e-mail in this state is being saved, and afterwards. */
const SYNC_LABELS: Record<string, [inProgress: string, finished: string]> = {
  Ready: ['LBL_MOBILE_EMAIL_SENDING', 'LBL_MOBILE_EMAIL_SENT'],
  Draft: ['LBL_SAVING', 'LBL_MOBILE_EMAIL_SAVED_DRAFT'],
};

/** Why the screen was opened: to write an e-mail, to answer or forward one, or to archive one that another app has sent. */
type Purpose = 'write' | 'reply' | 'replyAll' | 'forward' | 'archive';

/** The screen for writing an e-mail. */
export class EmailComposeView extends NotesEditView {
  override template = 'email_compose';
  purpose: Purpose = 'write';
  showMore = true;
  topFields: ViewField[] = [];
  recipientFields: ViewField[] = [];
  emailFields: ViewField[] = [];
  restFields: ViewField[] = [];
  /** The fields for copies that are on show. */
  readonly #openCopies = new Set<string>();
  #isDrawnAsArchived = false;
  readonly #newMail = new NewMail(this);
  /** The user is being asked what to do with the e-mail. */
  #isLeaving = false;
  readonly #accounts = new SenderAccounts(this);
  readonly #delivery = new MailDelivery(this);

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .email-compose__more': this.toggleShowMore,
      'click .btn.signature': this.selectSignature,
      'click .btn.template': this.selectTemplate,
      'click .btn.attach': this.#attach,
      'click .btn.cc': (event: JQuery.TriggeredEvent) => this.toggleRecipientField(event, 'cc_collection'),
      'click .btn.bcc': (event: JQuery.TriggeredEvent) => this.toggleRecipientField(event, 'bcc_collection'),
      ...own,
    });
  }

  override globalEvents(): GlobalEvents {
    return { ...super.globalEvents(), 'network:changed': () => this.#accounts.onConnectionChange() };
  }

  override initialize(options: EditViewOptions): void {
    this.purpose = readPurpose(options);
    options.module = 'Emails';
    super.initialize(options);
    if (this.model) {
      this.parts = new TypedRecipients(this.model, [...RECIPIENTS, 'from_collection']);
      this.listenTo(this.model, 'change:cc_collection change:bcc_collection', this.#showCopies);
      this.listenTo(this.model, `change:${ACCOUNT}`, () => this.#accounts.onChoice());
    }
    if (this.model && this.isCreate) this.#fillNewMail(this.model);
    if (this.isCreate) this.#accounts.load();
  }

  /** What was written to one person must not appear in the next e-mail, which goes to somebody else. */
  override getOrigin(): unknown[] {
    const { recipients, sourceModel } = this.options.data ?? {};
    const people = [sourceModel, ...Object.values(membersOf(recipients)).flat()];
    // Drafts are stored on the phone under these names, so they have to stay the same.
    const ways = ['reply', 'replyAll', 'forward', 'archive'].map((purpose) => purpose === this.purpose);
    return [...super.getOrigin(), ...ways, ...people.map((each) => membersOf(each).id)];
  }

  // Its purpose. Extensions use these names, too.

  get isReply(): boolean {
    return this.purpose === 'reply';
  }

  get isReplyAll(): boolean {
    return this.purpose === 'replyAll';
  }

  get isForward(): boolean {
    return this.purpose === 'forward';
  }

  get isArchiveCreate(): boolean {
    return this.purpose === 'archive';
  }

  // Initial values

  #fillNewMail(mail: TarvoBean): void {
    const given: unknown = this.context.get('sourceModel') ?? this.options.data?.sourceModel;
    const source = given instanceof TarvoBean ? given : undefined;
    mail.set('description_html', startBody(String(mail.get('description_html') ?? '')));
    this.prepareInitialModel(mail, source);
    if (this.purpose !== 'archive') mail.set('state', 'Ready');
    const ownSignature = membersOf(app.user.getPreference('signature_default'));
    const signature = app.data.createBean('UserSignatures', ownSignature);
    if (signature.get('signature_html')) this.applySignature(signature);
    if (source && ['reply', 'replyAll', 'forward'].includes(this.purpose)) this.prepareReply(mail, source);
    this.#newMail.nameAfterCase(mail);
  }

  prepareInitialModel(mail: TarvoBean, source?: TarvoBean): void {
    this.#newMail.takeOver(mail, source);
  }

  prepareReply(mail: TarvoBean, source: TarvoBean): void {
    this.#newMail.quote(mail, source);
  }

  // State

  get html(): string {
    return String(this.model?.get('description_html') ?? '');
  }

  isArchived(): boolean {
    return !this.isCreate && this.model?.get('state') === 'Archived';
  }

  /** The user has changed what people get with this e-mail. */
  get hasNewContent(): boolean {
    const { model, _modelBackup: stored } = this;
    return Boolean(model && stored && findDifferences(getContent(model), stored).length);
  }

  override leavesAside(version: Attributes): boolean {
    return this.#delivery.leavesAside(version) || super.leavesAside(version);
  }

  get way(): Way {
    return this.#delivery.way;
  }

  get hasAccount(): boolean {
    return this.way !== 'archive';
  }

  get hideSignatureAndTemplate(): boolean {
    return this.isArchived();
  }

  get showAttachButton(): boolean {
    return !this.isArchived() && ['create', 'edit'].every((action) => app.acl.hasAccess(action, 'Notes'));
  }

  // Fields

  override getDisplayFields(): ViewField[] {
    const given = [FROM, ...super.getDisplayFields()];
    const choose = (names: string[]) =>
      compact(names.map((name) => given.find((field) => field.name === name))).map((field) =>
        this.#adapt(field),
      );
    const isForArchive = this.way === 'archive';
    this.topFields = choose(isForArchive ? ARCHIVE_FIELDS : [ACCOUNT]);
    this.recipientFields = choose(RECIPIENTS);
    this.emailFields = choose([...TEXT, ATTACHMENTS]);
    this.restFields = choose([...(isForArchive ? ['assigned_user_name'] : []), ...REST]);
    return [...this.topFields, ...this.recipientFields, ...this.emailFields, ...this.restFields];
  }

  #adapt(field: ViewField): ViewField {
    const { name = '' } = field;
    if (name === ATTACHMENTS) return { ...field, type: 'email-attachments' };
    if (this.purpose === 'archive' && REQUIRED_IN_ARCHIVE.includes(name)) return { ...field, required: true };
    return field;
  }

  override getMultiAttachmentFields(): ViewField[] {
    return this.displayFields.filter(({ type }) => type === 'email-attachments');
  }

  override getFieldsToValidate(): FieldDefinitions {
    const fields = super.getFieldsToValidate();
    const required = this.purpose === 'archive' ? REQUIRED_IN_ARCHIVE : [];
    const added = required.map((name) => {
      return [name, { ...this.model?.getFieldDefinition(name), name, required: true }];
    });
    return { ...fields, ...Object.fromEntries(added) };
  }

  /**
   * If the e-mail was opened by its URL or from a list, its state is only known now. Sent e-mails have a different
   * form.
   */
  override onDataSyncSuccess(record: Model, answer: unknown, options?: SyncSettings): void {
    super.onDataSyncSuccess(record, answer, options);
    if (options?.method !== 'read') return;
    // It was sent elsewhere while the app was closed with what the user had written.
    if (this.isArchived() && this.hasNewContent) this.model?.set('state', 'Draft');
    if (this.isArchived() !== this.#isDrawnAsArchived) {
      this.render();
      this.header?.setConfig(this.headerConfig());
    }
    this.#accounts.proposeOne();
    this.#accounts.load();
  }

  override onBeforeRender(): void {
    this.#isDrawnAsArchived = this.isArchived();
    this.displayFields = this.getDisplayFields();
    super.onBeforeRender();
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#showCopies();
    if (!this.isArchived()) return;
    // A sent e-mail can't be changed.
    for (const { name } of [...this.topFields, ...this.recipientFields, ...this.emailFields]) {
      this.getField(name ?? '')?.setDisabled(true);
    }
  }

  // Buttons

  toggleRecipientField(_event: JQuery.TriggeredEvent, name: string): void {
    if (!this.#openCopies.delete(name)) this.#openCopies.add(name);
    this.#showCopies();
  }

  /** A field with recipients can't be hidden, even while they are being entered: the user always sees who gets the e-mail. */
  #showCopies(): void {
    for (const name of COPIES) {
      const field = this.getField(name);
      if (!(field instanceof EmailRecipientsField)) continue;
      if (field.recipients?.length || field.typedText) this.#openCopies.add(name);
      const isOpen = this.#openCopies.has(name);
      field.$el.toggleClass('hide', !isOpen);
      field.hidden = !isOpen;
      this.$(`.btn.${name.split('_')[0]}`)
        .toggleClass('highlighted-item', isOpen)
        .attr('aria-pressed', String(isOpen));
    }
  }

  toggleShowMore(): void {
    this.showMore = !this.showMore;
    this.render();
  }

  #attach(): void {
    const field = this.getField(ATTACHMENTS);
    if (field instanceof EmailAttachmentsField) field.addActionClick();
  }

  async selectSignature(): Promise<void> {
    const signature = await this.#choose('UserSignatures', 'LBL_MOBILE_EMAIL_CHOOSE_SIGNATURE');
    if (!signature) return;
    const signatures = await coverWhile(readSignatures());
    if (!this.disposed) this.applySignature(signature, moveWrittenText(this.html, signatures));
  }

  async selectTemplate(): Promise<void> {
    const template = await this.#choose('EmailTemplates', 'LBL_MOBILE_EMAIL_CHOOSE_TEMPLATE', [
      'has_variables',
    ]);
    if (template) await this.applyTemplate(template.attributes);
  }

  /** Lets the user choose a record and loads it completely. */
  async #choose(
    module: string,
    label: string,
    populateListFields?: string[],
  ): Promise<TarvoBean | undefined> {
    const [chosen] = (await pick({ module, title: app.lang.get(label), populateListFields })) ?? [];
    if (!chosen) return undefined;
    const record = app.data.createBean(module, { id: chosen.id });
    // Errors are reported to the user.
    const reading = record.fetchAsync({ params: { skipOfflineRead: true } }).then(
      () => true,
      () => false,
    );
    // The e-mail must not go before it has what the user has chosen.
    const isRead = await coverWhile(reading);
    return isRead && !this.disposed && !this.#isLeaving ? record : undefined;
  }

  /** Replaces the signature in the given text, or else in that of the e-mail. */
  applySignature(signature: TarvoBean, html?: string): void {
    const description_html = setSignature(html || this.html, String(signature.get('signature_html') ?? ''));
    this.model?.set({ description_html });
  }

  async applyTemplate({ subject, body_html }: Attributes): Promise<void> {
    const isConfirmed = await app.dialogs.showConfirm(app.lang.get('LBL_MOBILE_EMAIL_CONFIRM_TEMPLATE'), {
      title: app.lang.get('LBL_WARNING'),
    });
    if (!isConfirmed || this.disposed) return;
    const description_html = replaceText(this.html, String(body_html ?? ''));
    this.model?.set({ description_html, name: subject, subject });
  }

  // The header

  get header(): HeaderView | undefined {
    const header = this.layout?.getComponent('header');
    return header instanceof HeaderView ? header : undefined;
  }

  headerConfig(config: HeaderConfig = {}): HeaderConfig {
    const [title, saveLabel] = this.#getTexts();
    return { ...config, title, saveLabel, save: true, cancel: true };
  }

  #getTexts(): [title: string, saveLabel: string] {
    if (this.purpose === 'archive') return [app.lang.get('LBL_ARCHIVE_EMAIL'), 'LBL_ARCHIVE'];
    if (!this.isArchived()) return [app.lang.get('LBL_MOBILE_EMAIL_COMPOSE'), 'LBL_EMAIL_SEND'];
    const name = app.lang.getModuleName('Emails');
    return [app.lang.get('LBL_EDIT', 'Emails', [name]), 'LBL_SAVE_BUTTON_LABEL'];
  }

  // Saving and sending

  /** Replaces the standard question: asks whether to save the text as a draft. */
  override async askToDiscard(signal: AbortSignal): Promise<boolean | undefined> {
    if (this.way === 'archive' || this.#delivery.hasGoneBefore) return super.askToDiscard(signal);
    this.#isLeaving = true;
    const isKept = await askEither(app.lang.get('LBL_MOBILE_EMAIL_SAVE_DRAFT_TITLE'), {
      title: '',
      buttonLabels: [
        app.lang.get('LBL_MOBILE_EMAIL_SAVE_DRAFT_CANCEL'),
        app.lang.get('LBL_MOBILE_EMAIL_SAVE_DRAFT_CONFIRM'),
      ],
      safeButton: 2,
      signal,
    });
    this.#isLeaving = false;
    if (isKept && !this.disposed) {
      this.model?.set('state', 'Draft');
      this.save();
    }
    const { model, unsaved } = this;
    const id = model?.id ?? unsaved?.newId;
    const isDiscarded = isKept === false;
    if (isDiscarded && model && id && unsaved?.mayHaveArrived('state', 'Ready'))
      tellOfDiscarded(id, getContent(model));
    return isDiscarded;
  }

  override save(extraFields: string[] = [], request?: SaveRequest): Promise<SaveOutcome> {
    const { model } = this;
    if (model) {
      model.syncLabels = getSyncLabels(model.get('state'));
      model.isArchiveCreate = this.purpose === 'archive';
    }
    for (const field of this.#getRecipientFields()) field.enterAddress();
    return this.#delivery.carry(() => super.save(extraFields, request));
  }

  /** If the e-mail was changed elsewhere, the user sees it and is asked before it is sent. */
  async meetNews(takeOver: () => void): Promise<boolean> {
    const { model } = this;
    const seen = model && getContent(model);
    takeOver();
    if (!seen || !this.#delivery.isSending) return true;
    const present = getContent(model);
    const changed = findDifferences(seen, present).map((name) =>
      getFieldLabel({ name, vname: model.getFieldDefinition(name)?.vname }, 'Emails'),
    );
    if (!changed.length) return true;
    if (!(await this.#checkRecipients())) return false;
    const context = { fields: changed.join(', '), people: nameRecipients(present) };
    return app.dialogs.showConfirm(app.lang.get('LBL_MOBILE_EMAIL_CHANGED_ELSEWHERE', undefined, context), {
      action: app.lang.get('LBL_EMAIL_SEND'),
    });
  }

  #getRecipientFields(): EmailRecipientsField[] {
    const fields = RECIPIENTS.map((name) => this.getField(name));
    return fields.filter((field) => field instanceof EmailRecipientsField);
  }

  /** The server identifies the user by id. */
  override _getChangedFields(): string[] {
    return without(super._getChangedFields(), 'assigned_user_name');
  }

  override _getSavingTasks(extraFields: string[]): SaveStep[] {
    // What people got with an archived e-mail can't be corrected any more, only where it is filed.
    const isChecked = this.way !== 'draft' && !this.isArchived();
    const steps: SaveStep[] = [
      { name: 'recipients', run: async () => this.#checkTypedRecipients() },
      { name: 'documents', run: () => this.#checkDocuments() },
      ...(isChecked ? [{ name: 'question', run: () => this.#checkBeforeSending() }] : []),
    ];
    return [...steps, ...super._getSavingTasks(extraFields)];
  }

  /**
   * The device can have the date of a newer version, but not its recipients yet. The server then sees no conflict, so the form
   * asks for them before it sends a draft, which has no unsent changes by then. Without an answer, the draft isn't sent.
   */
  override async _readVersion(): Promise<Attributes | undefined> {
    const { model, unsaved } = this;
    const isDue = this.#delivery.isSending && app.offlineEnabled && !this.isCreate && !unsaved?.isUnanswered;
    const stored =
      model && isDue ? await readVersion(model, { skipOfflineRead: true }) : await super._readVersion();
    return stored && !this.leavesAside(stored) ? stored : undefined;
  }

  override async _syncAttachments(): Promise<SaveStop | undefined> {
    const attachments = this.model?.getRecords(ATTACHMENTS);
    if (attachments) await findFiles(attachments);
    return super._syncAttachments();
  }

  /** The files of an e-mail that is being sent can't wait on the device either. */
  get uploadOptions(): UploadOptions {
    return { neverWaits: this.way === 'send' || this.unsaved?.isUnanswered };
  }

  /** A typed text without an address would be lost, even in a draft. */
  #checkTypedRecipients(): SaveStop | undefined {
    const openField = this.#getRecipientFields().find(({ typedText }) => typedText);
    if (!openField) return undefined;
    // If the address is complete, the server couldn't accept it, and the user has already been told.
    if (openField.entry.addresses.length) return 'cancelled';
    return this.#refuse('LBL_MOBILE_EMAIL_OPEN_RECIPIENT', { text: openField.typedText });
  }

  /** Not even a draft can be saved while the files of its documents are unknown. */
  async #checkDocuments(): Promise<SaveStop | undefined> {
    const open = this.model?.getRecords(ATTACHMENTS)?.filter(isOpen) ?? [];
    if (!open.length) return undefined;
    const isReady = await checkFilesSent(open.map((each) => String(each.get('korvel_document_id'))));
    return isReady ? undefined : 'cancelled';
  }

  async #checkBeforeSending(): Promise<SaveStop | undefined> {
    const { model } = this;
    if (!model) return undefined;
    const isReady = this.way !== 'send' || ((await this.#accounts.areReady()) && (await this.#canBeFilled()));
    if (!isReady) return 'cancelled';
    // The user has gone back meanwhile, and may discard the e-mail.
    if (this.#isLeaving) return 'cancelled';
    const { isWaiting, refused } = model.id ? await findWaiting(model) : {};
    if (refused?.length) return this.#refuse('LBL_MOBILE_EMAIL_FILE_REFUSED', { name: refused.join(', ') });
    if (isWaiting) return this.#refuse('LBL_MOBILE_EMAIL_STILL_WAITS');
    if (!(await this.#checkRecipients())) return 'cancelled';
    const warnings = this.#getWarnings(model.attributes).map((label) => app.lang.get(label, 'Emails'));
    if (!warnings.length) return undefined;
    return (await app.dialogs.showConfirm(warnings.join('\n'))) ? undefined : 'cancelled';
  }

  /** The server fills placeholders with what it has of the record. */
  async #canBeFilled(): Promise<boolean> {
    const { name, description, description_html, parent_type, parent_id } = this.model?.attributes ?? {};
    if (!parent_id || !hasVariables(name, description, description_html)) return true;
    return checkSent([{ module: String(parent_type), id: String(parent_id) }]);
  }

  async #checkRecipients(): Promise<boolean> {
    const { model } = this;
    if (RECIPIENTS.some((name) => model?.getRecords(name)?.length)) return true;
    model?.trigger('error:validation:to_collection', { required: true });
    const message = app.lang.get('LBL_EMAIL_COMPOSE_ERR_NO_RECIPIENTS');
    await app.dialogs.showAlert(message, { title: app.lang.get('LBL_ERROR') });
    return false;
  }

  #refuse(label: string, context?: Record<string, unknown>): SaveStop {
    const messages = app.lang.get(label, undefined, context);
    app.alert.show('send_email_warning', { level: 'warning', messages, autoClose: true });
    return 'cancelled';
  }

  #getWarnings({ name, description, description_html, parent_id }: Attributes): string[] {
    const isSubjectMissing = this.way !== 'archive' && !String(name ?? '').trim();
    const missing = isSubjectMissing
      ? 'LBL_EMAIL_COMPOSE_NO_SUBJECT'
      : !hasText(description_html) && 'LBL_EMAIL_COMPOSE_NO_BODY';
    const isOpen = !parent_id && hasVariables(name, description, description_html);
    return compact([missing, isOpen && 'LBL_NO_RELATED_TO_WITH_TEMPLATE_SEND_ANYWAYS']);
  }

  override getModelSaveOptions(fields: string[]): SaveOptions<TarvoBean> {
    const options = super.getModelSaveOptions(fields);
    // Other changes can wait on the device for a connection, but an e-mail can't. So always show how sending ended.
    if (this.way === 'archive') return options;
    const apiOptions = { ...options.apiOptions, neverWaits: this.way === 'send' };
    return { ...options, apiOptions, endpoint: sendMail, forceAlert: true };
  }

  /** The account may have arrived after the save had begun. */
  override _saveModel(fields: string[]): Promise<undefined> {
    return this.#delivery.deliver(() =>
      super._saveModel(union(fields, intersection(this._getChangedFields(), [ACCOUNT]))),
    );
  }

  override handleSaveError(outcome: SaveOutcome): void {
    super.handleSaveError(outcome);
    if (outcome.result === 'error' && outcome.error instanceof SentBefore)
      this.#delivery.tellOfSent(outcome.error);
  }

  /** Once an e-mail was sent, it is no longer a draft, even if the user only wanted to save it. */
  override handleSaveSuccess(): void {
    const { model } = this;
    if (model?.syncLabels && model.get('state') === 'Archived') model.syncLabels = getSyncLabels('Ready');
    super.handleSaveSuccess();
  }
}

function readPurpose({ context, data }: EditViewOptions): Purpose {
  if (data?.isArchiveCreate) return 'archive';
  const answers = ['reply', 'replyAll', 'forward'] as const;
  return answers.find((name) => context?.get(name)) ?? 'write';
}

function getSyncLabels(state: unknown): TarvoBean['syncLabels'] {
  const [inProgress, finished] = SYNC_LABELS[String(state)] ?? [];
  if (!inProgress || !finished) return null;
  return {
    inProgress: { create: inProgress, update: inProgress },
    finished: { create: finished, update: finished },
  };
}

/** Reads all of the user's signatures. */
async function readSignatures(): Promise<string[]> {
  const signatures = app.data.createBeanCollection('UserSignatures');
  const fields = ['signature_html'];
  const params = { skipOfflineRead: true };
  await signatures.fetchAsync({ fields, params, limit: 100, backgroundSync: true }).catch(() => {});
  return signatures.map((signature) => String(signature.get('signature_html') ?? ''));
}
