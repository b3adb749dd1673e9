import { compact, intersection, mapValues, omit, uniqBy, without } from 'lodash-es';
import { ServerAnswers } from '../../app/field-rules/server-answers';
import type { HeaderConfig } from '../../app/screens/header-config';
import { askEither } from '../../app/utils/ask-either';
import { checkConnection, isOnline } from '../../app/utils/connection';
import { findUnsentDocument } from '../../app/utils/unsent-file';
import { formatMoment } from '../../fields/date/date-text';
import { readAddresses } from '../../fields/email/addresses';
import { getDefaultKey, type Options, toChoices } from '../../fields/enum/choices';
import { canCreateModule } from '../../framework/access/record-abilities';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import { getFieldLabel } from '../../framework/components/field-settings';
import type { FieldDefinitions, ViewField } from '../../framework/metadata/metadata-types';
import type { UploadOptions } from '../../framework/records/documents/record-files';
import { getLinkNames } from '../../framework/records/link-names';
import type { Attributes, Model } from '../../framework/records/model';
import type { SaveOptions, SyncSettings } from '../../framework/records/sync-options';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { toHtml } from '../../framework/utils/text';
import { HeaderView } from '../../ui/header/header-view';
import { pick } from '../../ui/pick';
import { openForm } from '../actions/dynamic-forms';
import type { EditViewOptions } from '../edit/edit-view';
import { readVersion } from '../edit/read-latest';
import type { SaveOutcome, SaveRequest, SaveStep, SaveStop } from '../edit/save-chain';
import { NotesEditView } from '../note-form/notes-edit-view';
import { appendQuote, hasText, hasVariables, replaceText, setSignature, startBody } from './email-body';
import { enterAsNew } from './enter-as-new';
import { findFiles, isOpen } from './fields/email-attachments/attached-documents';
import { copyAttachment, EmailAttachmentsField } from './fields/email-attachments/email-attachments-field';
import { EmailRecipientsField } from './fields/email-recipients/email-recipients-field';
import { ATTACHMENTS, findDifferences, getContent, nameRecipients, RECIPIENTS } from './mail-content';
import { fileSent, findSent, findWaiting, SentBefore, sendMail, tellOfDiscarded } from './send-mail';
import { TypedRecipients } from './typed-recipients';

const COPIES = RECIPIENTS.slice(1);
const TEXT = ['name', 'description_html'];
const ARCHIVE_FIELDS = ['date_sent', 'from_collection'];
const REQUIRED_IN_ARCHIVE = [...ARCHIVE_FIELDS, 'name'];
const REST = ['team_name', 'parent_name', 'tag'];
const ACCOUNT: ViewField = { name: 'outbound_email_id', type: 'enum', label: 'LBL_FROM' };
const FROM_SOURCE = ['parent', 'parent_id', 'parent_name', 'parent_type', 'team_name'];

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
  #accountCheck?: 'started' | 'failed';
  /** The accounts that the user can send from, once they are known. */
  #accounts?: Options;
  /** The user knows that there is no account to send from. */
  #isWarned = false;
  /** The user is waiting for the e-mail to be sent. */
  #isSending = false;
  /** An earlier version of the e-mail has been sent, so it can't be sent or saved as a draft any more. */
  #isSentBefore = false;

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
    const followConnection = () => {
      if (this.#accountCheck === 'failed' && isOnline()) this.#checkAccounts();
    };
    return { ...super.globalEvents(), 'network:changed': followConnection };
  }

  override initialize(options: EditViewOptions): void {
    this.purpose = readPurpose(options);
    options.module = 'Emails';
    super.initialize(options);
    if (this.model) {
      this.parts = new TypedRecipients(this.model, [...RECIPIENTS, 'from_collection']);
      this.listenTo(this.model, 'change:cc_collection change:bcc_collection', this.#showCopies);
      this.listenTo(this.model, 'change:outbound_email_id', () => {
        if (this.#accounts && this.hasAccount) this.#enableSending();
      });
    }
    if (this.model && this.isCreate) this.#fillNewMail(this.model);
    if (this.isCreate) this.#checkAccounts();
  }

  /** What was written to one person must not appear in the next e-mail, which goes to somebody else. */
  override getOrigin(): unknown[] {
    const { recipients, sourceModel } = this.options.data ?? {};
    const people = [sourceModel, ...Object.values(membersOf(recipients)).flat()];
    // Drafts are stored on the phone under these names, so they have to stay the same.
    const ways = ['reply', 'replyAll', 'forward', 'archive'].map((purpose) => purpose === this.purpose);
    return [...super.getOrigin(), ...ways, ...people.map((each) => membersOf(each).id)];
  }

  // For extensions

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
    const { data } = this.options;
    const given: unknown = this.context.get('sourceModel') ?? data?.sourceModel;
    const source = given instanceof TarvoBean ? given : undefined;
    mail.set('description_html', startBody(String(mail.get('description_html') ?? '')));
    this.prepareInitialModel(mail, source);
    if (this.purpose !== 'archive') mail.set('state', 'Ready');
    const signature = membersOf(app.user.getPreference('signature_default'));
    if (signature.signature_html) this.applySignature(signature);
    if (source && ['reply', 'replyAll', 'forward'].includes(this.purpose)) this.prepareReply(mail, source);
    this.#nameAfterCase(mail);
  }

  prepareInitialModel(mail: TarvoBean, source?: TarvoBean): void {
    const { recipients, attachmentsCollection } = this.options.data ?? {};
    const lists = recipients ? membersOf(recipients) : this.#getAnsweredPeople(source);
    for (const [name, people] of Object.entries(lists)) {
      const [link = ''] = getLinkNames(mail.getFieldDefinition(name)?.links);
      const records = Array.isArray(people) ? people.map(toAttributes) : [];
      mail.getRecords(name)?.add(app.emailParticipants.convertToEmailParticipants(records, link));
    }
    if (attachmentsCollection instanceof Object && 'models' in attachmentsCollection) {
      const { models } = attachmentsCollection;
      if (Array.isArray(models)) mail.getRecords(ATTACHMENTS)?.add(models);
    }
    if (this.purpose === 'forward') this.#takeFiles(mail, source?.getRecords(ATTACHMENTS)?.models);
    for (const name of FROM_SOURCE) {
      const value = source?.get(name);
      if (value !== undefined) mail.set(name, value);
    }
  }

  /** The server would refuse the whole e-mail if the user may not attach files, or not see one of them. */
  #takeFiles(mail: TarvoBean, files: TarvoBean[] = []): void {
    const taken = files.filter((file) => this.showAttachButton && app.acl.hasAccessToModel('view', file));
    mail.getRecords(ATTACHMENTS)?.add(taken.map(copyAttachment));
    if (taken.length < files.length) {
      const messages = `${app.lang.get('LBL_ATTACHMENTS', 'Emails')}: ${app.lang.get('ERR_NO_VIEW_ACCESS_ACTION')}`;
      app.alert.show('forward_files', { level: 'warning', messages, autoClose: false });
    }
  }

  /**
   * A reply goes to the sender, and a reply to all also to the recipients of copies. If the user sent the e-mail, the
   * reply goes to the same people as the e-mail itself. Everybody gets it once, and the user only if nobody else does.
   */
  #getAnsweredPeople(source?: TarvoBean): Attributes {
    if (source?.module !== 'Emails' || this.purpose === 'forward') return {};
    const isOwn = getPeople(source, 'from_collection').some(isUser);
    const copies = this.purpose === 'replyAll' ? COPIES.slice(0, isOwn ? 2 : 1) : [];
    const lists: Record<string, Attributes[]> = {
      to_collection: getPeople(source, isOwn ? 'to_collection' : 'from_collection'),
      ...Object.fromEntries(copies.map((name) => [name, getPeople(source, name)])),
    };
    const everybody = Object.values(lists).flat();
    const others = everybody.filter((person) => !isUser(person));
    const chosen = uniqBy(others.length ? others : everybody, (person) => readAddress(person) || person);
    return mapValues(lists, (people) => intersection(people, chosen));
  }

  prepareReply(mail: TarvoBean, source: TarvoBean): void {
    if (this.purpose !== 'forward') mail.set('reply_to_id', source.id);
    mail.set('name', `${this.purpose === 'forward' ? 'FW' : 'Re'}: ${source.get('name') ?? ''}`);
    const { date_sent, name: subject, description, description_html } = source.attributes;
    const date = formatMoment(date_sent);
    const [from, to] = [getPeople(source, 'from_collection'), getPeople(source, 'to_collection')];
    mail.set(
      'description_html',
      appendQuote(this.html, { from, to, date, subject, html: description_html || toHtml(description) }),
    );
  }

  /** Adds the case number to the subject, so that the server can assign the reply to the case. */
  #nameAfterCase(mail: TarvoBean): void {
    const macro = app.metadata.getConfig().inboundEmailCaseSubjectMacro;
    const { parentModule, parentModelId, parentModel } = this.context.attributes;
    const given: unknown = parentModel ?? this.options.data?.parentModel;
    const id = given instanceof TarvoBean ? given.id : parentModelId;
    if (!macro || !id || parentModule !== 'Cases') return;
    const subject = mail.get('name');
    const owner = app.data.createBean('Cases', { id });
    const answer = owner.fetchAsync({ fields: ['case_number', 'name'], backgroundSync: true });
    // Sending waits for the number. If it can't be read, the e-mail goes out without it.
    ServerAnswers.of(mail).wait('case', answer, () => {
      const { case_number: number, name } = owner.attributes;
      // The user may have changed the subject meanwhile.
      if (this.disposed || !number || mail.get('name') !== subject) return;
      this.unsaved?.fillIn({ name: `${macro.replace('%1', String(number))} ${name}` });
    });
  }

  // State

  get html(): string {
    return String(this.model?.get('description_html') ?? '');
  }

  isArchived(): boolean {
    return !this.isCreate && this.model?.get('state') === 'Archived';
  }

  /** The user has changed what people get with this e-mail. */
  get #hasNewContent(): boolean {
    const { model, _modelBackup: stored } = this;
    return Boolean(model && stored && findDifferences(getContent(model), stored).length);
  }

  /** Nothing can be added to an e-mail that has gone. `sendMail` tells the user when they send or save theirs. */
  override leavesAside(version: Attributes): boolean {
    const hasGone = version.state === 'Archived' && !this.isArchived();
    const isTried = this.model?.get('state') === 'Ready';
    const isKept = hasGone && (isTried || this.#hasNewContent || this.getTypingFields().length > 0);
    return isKept || super.leavesAside(version);
  }

  /** How the e-mail leaves the form. One that was sent before is only stored. */
  get way(): 'send' | 'draft' | 'archive' {
    if (this.purpose === 'archive' || this.isArchived()) return 'archive';
    return this.model?.get('state') === 'Draft' ? 'draft' : 'send';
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
    const given = [ACCOUNT, ...super.getDisplayFields()];
    const choose = (names: string[]) =>
      compact(names.map((name) => given.find((field) => field.name === name))).map((field) =>
        this.#adapt(field),
      );
    const isForArchive = this.way === 'archive';
    this.topFields = choose(isForArchive ? ARCHIVE_FIELDS : ['outbound_email_id']);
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
    if (this.isArchived() && this.#hasNewContent) this.model?.set('state', 'Draft');
    if (this.isArchived() !== this.#isDrawnAsArchived) {
      this.render();
      this.#getHeader()?.setConfig(this.headerConfig());
    }
    this.#chooseAccount();
    this.#checkAccounts();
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
    const signatures = await readSignatures();
    if (!this.disposed) this.applySignature(signature.attributes, signatures);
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
    const isRead = await record.fetchAsync({ params: { skipOfflineRead: true } }).then(
      () => true,
      () => false,
    );
    return isRead && !this.disposed ? record : undefined;
  }

  applySignature({ signature_html }: Attributes, signatures?: string[]): void {
    const html = setSignature(this.html, String(signature_html ?? ''), signatures);
    this.model?.set('description_html', html);
  }

  async applyTemplate({ subject, body_html }: Attributes): Promise<void> {
    const isConfirmed = await app.dialogs.showConfirm(app.lang.get('LBL_MOBILE_EMAIL_CONFIRM_TEMPLATE'), {
      title: app.lang.get('LBL_WARNING'),
    });
    if (!isConfirmed || this.disposed) return;
    const description_html = replaceText(this.html, String(body_html ?? ''));
    this.model?.set({ description_html, name: subject, subject });
  }

  // The sender accounts

  /** Without an account, the user can't send e-mails but can still save drafts. */
  async #checkAccounts(): Promise<void> {
    if (this.#accountCheck === 'started' || !this.hasAccount) return;
    this.#accountCheck = 'started';
    const request = { inMemory: true, module: 'Emails', field: 'outbound_email_id', shouldRefresh: true };
    const item = app.enumOptionsManager.getEnumOptions(request);
    try {
      await item.promise;
    } catch (error) {
      this.#accountCheck = 'failed';
      if (this.disposed || !checkConnection('emails-offline')) return;
      if (!(error instanceof HttpError)) return;
      if (!isAboutAccounts(error)) {
        app.error.handleHttpError(error);
        return;
      }
    }
    if (this.disposed) return;
    this.#accounts = item.items?.();
    const canSend = this.#enableSending();
    this.#chooseAccount();
    // The accounts are requested again with each change of the connection.
    if (canSend || this.#isWarned) return;
    this.#isWarned = true;
    await app.dialogs.showAlert(app.lang.get('LBL_ERR_NO_OUTBOUND_ACCOUNTS_AVAILABLE'), {
      title: app.lang.get('LBL_WARNING'),
    });
  }

  /** A colleague's draft can have an account that the user can't send from, until they choose one of their own. */
  #enableSending(): boolean {
    const chosen = String(this.model?.get('outbound_email_id') ?? '');
    const isOwn = !chosen || toChoices(this.#accounts).some(([account]) => account === chosen);
    const canSend = this.#accounts !== undefined && isOwn;
    this.#getHeader()?.setSaveBtnState({ enabled: canSend });
    return canSend;
  }

  /**
   * A draft has no sender if the accounts couldn't be loaded before it was saved. It gets the one that a new e-mail starts
   * with.
   */
  #chooseAccount(): void {
    const { model } = this;
    if (!model || this.isCreate || !this.hasAccount || model.get('outbound_email_id')) return;
    const account = getDefaultKey('', toChoices(this.#accounts), []);
    if (account) this.unsaved?.fillIn({ outbound_email_id: account });
  }

  // The header

  #getHeader(): HeaderView | undefined {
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
    if (this.way === 'archive' || this.#isSentBefore) return super.askToDiscard(signal);
    const isKept = await askEither(app.lang.get('LBL_MOBILE_EMAIL_SAVE_DRAFT_TITLE'), {
      title: '',
      buttonLabels: [
        app.lang.get('LBL_MOBILE_EMAIL_SAVE_DRAFT_CANCEL'),
        app.lang.get('LBL_MOBILE_EMAIL_SAVE_DRAFT_CONFIRM'),
      ],
      safeButton: 2,
      signal,
    });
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
    this.#isSending = model?.get('state') === 'Ready';
    return super.save(extraFields, request).finally(() => {
      this.#isSending = false;
    });
  }

  /** If the e-mail was changed elsewhere, the user sees it and is asked before it is sent. */
  async meetNews(takeOver: () => void): Promise<boolean> {
    const { model } = this;
    const seen = model && getContent(model);
    takeOver();
    if (!seen || !this.#isSending) return true;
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
    const isDue = this.#isSending && app.offlineEnabled && !this.isCreate && !unsaved?.isUnanswered;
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
    return { neverWaits: this.model?.get('state') === 'Ready' || this.unsaved?.isUnanswered };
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
    if (!checkConnection('send_email_warning')) return 'cancelled';
    const name = await findUnsentDocument(open.map((each) => String(each.get('korvel_document_id'))));
    return name ? this.#refuse('LBL_MOBILE_DOCUMENT_FILE_WAITS', { name }) : undefined;
  }

  async #checkBeforeSending(): Promise<SaveStop | undefined> {
    const { model } = this;
    if (!model) return undefined;
    const { isWaiting, refused } = model.id ? await findWaiting(model) : {};
    if (refused?.length) return this.#refuse('LBL_MOBILE_EMAIL_FILE_REFUSED', { name: refused.join(', ') });
    if (isWaiting) return this.#refuse('LBL_MOBILE_EMAIL_STILL_WAITS');
    if (!(await this.#checkRecipients())) return 'cancelled';
    const warnings = this.#getWarnings(model.attributes).map((label) => app.lang.get(label, 'Emails'));
    if (!warnings.length) return undefined;
    return (await app.dialogs.showConfirm(warnings.join('\n'))) ? undefined : 'cancelled';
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
    return this.way === 'archive' ? options : { ...options, endpoint: sendMail, forceAlert: true };
  }

  /**
   * An e-mail must only be sent once. After a lost response, only the server knows whether it was sent. It doesn't always
   * refuse to send it again: the form may have loaded the sent version in the meantime, so there is no conflict.
   */
  override async _saveModel(fields: string[]): Promise<undefined> {
    const { model, unsaved } = this;
    const id = model?.id ?? unsaved?.newId;
    const isAsked = this.way !== 'archive' && unsaved?.isUnanswered;
    try {
      const sent = id && isAsked && (await findSent(id));
      if (sent) throw new SentBefore(sent);
      await super._saveModel(fields);
    } catch (error) {
      if (!(error instanceof SentBefore) || !model || !id) throw error;
      // It doesn't matter that a colleague has sent it from their own account, unless the user has chosen another one.
      const isChosen = unsaved?.enteredFields.includes(ACCOUNT.name ?? '');
      const content = omit(getContent(model), isChosen ? [] : (ACCOUNT.name ?? ''));
      if (findDifferences(error.sent, content).length) throw error;
      await fileSent(model, id, error.sent);
    }
  }

  override handleSaveError(outcome: SaveOutcome): void {
    super.handleSaveError(outcome);
    if (outcome.result === 'error' && outcome.error instanceof SentBefore) this.#offerNewMail(outcome.error);
  }

  /** What was sent can't be changed any more. The user's last changes can only become part of another e-mail. */
  async #offerNewMail({ sent }: SentBefore): Promise<void> {
    this.#isSentBefore = true;
    const { model } = this;
    const message = app.lang.get('LBL_MOBILE_EMAIL_SENT_BEFORE', undefined, { people: nameRecipients(sent) });
    if (!canCreateModule('Emails')) {
      await app.dialogs.showAlert(message);
      return;
    }
    const action =
      this.way === 'draft' ? 'LBL_MOBILE_EMAIL_SAVE_DRAFT_CONFIRM' : 'LBL_MOBILE_EMAIL_SEND_AS_NEW';
    const isWanted = await app.dialogs.showConfirm(message, { action: app.lang.get(action) });
    if (!isWanted || !model || this.disposed) return;
    this.discardChanges();
    app.controller.goUp();
    const form = await openForm('Emails', { create: true });
    if (!form?.model) return;
    form.unsaved?.begin();
    enterAsNew(form.model, model, sent);
    form.save();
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

/** Whether the server can't tell the accounts. Other errors are about the connection, the session or the app's version. */
function isAboutAccounts({ status }: HttpError): boolean {
  return status === 403 || status === 404 || status >= 500;
}

/** Reads all of the user's signatures. */
async function readSignatures(): Promise<string[]> {
  const signatures = app.data.createBeanCollection('UserSignatures');
  const fields = ['signature_html'];
  const params = { skipOfflineRead: true };
  await signatures.fetchAsync({ fields, params, limit: 100, backgroundSync: true }).catch(() => {});
  return signatures.map((signature) => String(signature.get('signature_html') ?? ''));
}

function getPeople(source: TarvoBean, name: string): Attributes[] {
  return (
    source.getRecords(name)?.map(({ attributes }) => ({ ...attributes, _module: 'EmailParticipants' })) ?? []
  );
}

/** Recognizes the user by an address, too: an e-mail from another app may only have that. */
function isUser(person: Attributes): boolean {
  const { id, email } = app.user.attributes;
  const address = readAddress(person);
  const isOwnAddress = readAddresses(email).some((entry) => address && readAddress(entry) === address);
  return isOwnAddress || (Boolean(id) && person.parent_id === id);
}

function readAddress({ email_address }: Attributes): string {
  return String(email_address ?? '').toLowerCase();
}

function toAttributes(person: unknown): Attributes {
  return person instanceof TarvoBean ? { _module: person.module, ...person.attributes } : membersOf(person);
}
