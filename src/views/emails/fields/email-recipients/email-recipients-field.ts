import { debounce } from 'lodash-es';
import { ServerAnswers } from '../../../../app/field-rules/server-answers';
import { checkConnection, isOnline } from '../../../../app/utils/connection';
import { getCurrentField } from '../../../../fields/base/current-field';
import { CollectionField } from '../../../../fields/collection/collection-field';
import type { ListText } from '../../../../fields/list-text';
import { HttpError } from '../../../../framework/api/http-error';
import { app } from '../../../../framework/app';
import type { DomEvents } from '../../../../framework/components/element-owner';
import type { FieldOptions } from '../../../../framework/components/field';
import { Context } from '../../../../framework/records/context';
import { getLinkNames } from '../../../../framework/records/link-names';
import { MixedBeanCollection } from '../../../../framework/records/mixed-bean-collection';
import type { Attributes } from '../../../../framework/records/model';
import type { TarvoBean } from '../../../../framework/records/tarvo-bean';
import { isComposing } from '../../../../framework/utils/browser';
import { dropDirectionMarks } from '../../../../framework/utils/text';
import { PopupListPickerView } from '../../popup-list-picker-view';
import { openAddressBook } from './address-book';
import { fitNames } from './fit-names';
import { RecipientEntry } from './recipient-entry';

declare module '../../../../ui/component-registry' {
  interface FieldTypes {
    'email-recipients': typeof EmailRecipientsField;
  }
}

/** Which match an arrow key marks, from the last one. */
const STEPS: Record<string, 1 | -1 | undefined> = { ArrowDown: 1, ArrowUp: -1 };

/**
 * The recipients of an e-mail. The user finds them by typing or chooses them from the address book. While the field
 * isn't being edited, it shows the names in one line.
 */
export class EmailRecipientsField extends CollectionField {
  static override listText?: ListText = (value) =>
    value instanceof MixedBeanCollection ? value.map(getRecipientName).join(', ') : '';

  searchDelay = 600;
  state = { isEditMode: false };
  declare entry: RecipientEntry;
  hidden = false;
  /** The text that the current results belong to. */
  #searchText = '';
  #picker?: PopupListPickerView;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .address-book-icon': this.onAddressBookClick,
      'click .email-recipients__add, .email-recipients__brief': this.onEditClick,
      'click .selectable-action-delete': this.onDeleteClick,
      'keydown input': this.onKeyDown,
      'input input': this.#onTyping,
      'focusout input': this.#onLeaveInput,
      ...own,
    });
  }

  override initialize(options: FieldOptions): void {
    super.initialize(options);
    this.hidden = Boolean(this.def.hidden);
    this.entry = RecipientEntry.of(this.model, this.name);
    this.listenTo(app.events, 'network:changed', this.#searchAgain);
  }

  get recipients(): MixedBeanCollection | undefined {
    return this.model.getRecords(this.name);
  }

  get names(): string[] {
    return this.recipients?.map(getRecipientName) ?? [];
  }

  override format(): unknown {
    return this.state.isEditMode ? this.names : this.names.join(', ');
  }

  override isValueEmpty(): boolean {
    return !this.names.length;
  }

  override getPlaceholderText(): string {
    const hint = app.lang.get('LBL_EMAIL_RECIPIENTS_EMPTY_HINT');
    return this.isRequired() ? `${app.lang.get('LBL_REQUIRED')}. ${hint}` : hint;
  }

  /** The typed text isn't the field's value, only a search text. */
  override bindDomChange(): void {}

  override readInput(): Attributes {
    return {};
  }

  override onBeforeRender(): void {
    if (this.typedText) this.startEditing();
    super.onBeforeRender();
  }

  override onAfterRender(): void {
    super.onAfterRender();
    if (!this.state.isEditMode) this.#showSummary();
  }

  #showSummary(): void {
    const [line] = this.$('.email-recipients__brief');
    const [ruler] = this.$('.email-recipients__brief-invisible');
    if (!line || !ruler) return;
    const measure = (text: string) => {
      ruler.textContent = text;
      return ruler.offsetWidth;
    };
    const describeRest = (count: number) => app.lang.get('LBL_EMAIL_MORE_RECIPIENTS', undefined, { count });
    line.textContent = fitNames(this.names, line.offsetWidth, measure, describeRest);
  }

  // The two modes

  /** Searching needs a connection. */
  #isPossible(): boolean {
    return checkConnection('emails-offline');
  }

  /** Recipients can be removed without a connection. */
  onEditClick(): void {
    if (this.isDisabled() || (this.isValueEmpty() && !this.#isPossible())) return;
    this.startEditing();
    this.render();
    this.getInputElement().trigger('focus');
  }

  /** The next render shows the input. */
  startEditing(): void {
    if (this.state.isEditMode) return;
    this.state.isEditMode = true;
    this.view.el.addEventListener('click', this.#onViewClick, true);
  }

  /** Runs before the handlers of the clicked element, which may redraw it. */
  readonly #onViewClick = (event: Event): void => {
    if (event.target instanceof Node && this.el.contains(event.target)) return;
    this.hideResults();
    // Keep the field open, so that the user doesn't take a text without an address for a recipient.
    if (this.typedText) return;
    this.#stopEditing();
    this.render();
  };

  #stopEditing(): void {
    this.view.el.removeEventListener('click', this.#onViewClick, true);
    this.state.isEditMode = false;
    this.hideResults();
  }

  // Searching

  get typedText(): string {
    return this.entry.text.trim();
  }

  readonly #searchSoon = debounce(() => this.onInput(), this.searchDelay);

  #onTyping(): void {
    this.entry.text = dropDirectionMarks(String(this.getInputElement().val() ?? ''));
    // A tap must not add somebody who was found for another text.
    if (this.typedText !== this.#searchText) this.hideResults();
    this.#searchSoon();
  }

  onInput(): void {
    if (!this.disposed && (!this.typedText || this.#isPossible())) this.search(this.typedText);
  }

  /**
   * The user can also look into another app in the middle of an address, such as "ann@mill.co" for "ann@mill.com". The
   * input then stays the active element, and they go on typing.
   */
  #onLeaveInput({ currentTarget }: JQuery.TriggeredEvent): void {
    if (currentTarget !== document.activeElement) this.enterAddress();
  }

  /**
   * Adds completely typed addresses as recipients, even if the user didn't select them. Saving waits until the server
   * has registered them.
   */
  enterAddress(): void {
    if (!this.entry.addresses.length || !this.#isPossible()) return;
    const arrival = this.#takeFound(this.typedText);
    ServerAnswers.of(this.model).wait(this.name, arrival, () => {});
    arrival.catch((error) => {
      if (error instanceof HttpError) app.error.handleHttpError(error);
    });
  }

  /** Adds everybody whose address was typed, or else the first match. */
  async #takeFound(text: string): Promise<void> {
    const found = await this.entry.find(text);
    if (!found.length || text !== this.typedText) return;
    getCurrentField(this)?.addFound(this.entry.addresses.length ? found : found.slice(0, 1));
  }

  /**
   * The arrow keys mark one of the matches, and Enter adds it. Without a mark, Enter adds the first match for the current text,
   * even if the response takes a while.
   */
  async onKeyDown(event: JQuery.KeyDownEvent): Promise<void> {
    if (isComposing(event.originalEvent)) return;
    const step = STEPS[event.key];
    if (step && this.#picker?.items.length) {
      event.preventDefault();
      this.getInputElement().attr('aria-activedescendant', this.#picker.mark(step) ?? '');
    }
    if (event.key === 'Escape') this.hideResults();
    if (event.key !== 'Enter') return;
    event.preventDefault();
    if (this.#picker?.chooseMarked()) return;
    const text = this.typedText;
    if (!text || !this.#isPossible()) return;
    this.search(text);
    // Keep the text after an error.
    await this.#takeFound(text).catch(() => {});
    this.getInputElement().trigger('focus');
  }

  /** Shows the matches for a text. After an error, the same text can be searched again. */
  search(text: string): void {
    if (text === this.#searchText) return;
    this.hideResults();
    if (!text) return;
    this.#searchText = text;
    this.#getPicker()
      .loadData({ query: text })
      .catch(() => {
        if (text === this.#searchText) this.hideResults();
      });
  }

  /** The connection may be back, and the user may still be waiting for the matches. */
  #searchAgain(): void {
    if (isOnline() && this.getInputElement().is(':focus')) this.search(this.typedText);
  }

  #getPicker(): PopupListPickerView {
    if (!this.#picker) {
      const collection = app.data.createMixedBeanCollection();
      const context = new Context({ collection });
      this.#picker = app.view.createView({ name: PopupListPickerView, context, parentEl: this.el });
      this.#picker.on('items:change', () => this.#tellOfResults());
      this.#picker.setLoader(({ query }) => this.entry.find(String(query)));
      this.#picker.on('item:select', (found: Attributes) => {
        // The text with several addresses goes away, so none of them may be left out.
        if (this.entry.addresses.length) this.enterAddress();
        else this.addFound([found]);
        this.getInputElement().trigger('focus');
      });
    }
    this.#picker.show(this.getInputElement().get(0));
    return this.#picker;
  }

  /** Screen readers don't notice by themselves that there is something below the input. */
  #tellOfResults(): void {
    const { items = [], cid = '' } = this.#picker ?? {};
    this.getInputElement()
      .attr({ 'aria-expanded': String(items.length > 0), 'aria-controls': cid })
      .removeAttr('aria-activedescendant');
    this.$('[role=status]').text(items.map(({ name }) => name).join(', '));
  }

  hideResults(): void {
    this.#searchText = '';
    this.#picker?.hide();
  }

  addFound(found: Attributes[]): void {
    this.#searchSoon.cancel();
    this.hideResults();
    this.entry.text = '';
    this.getInputElement().val('');
    this.addRecipients(found);
  }

  async onAddressBookClick(): Promise<void> {
    if (this.isDisabled() || !this.#isPossible()) return;
    this.startEditing();
    this.render();
    await openAddressBook(this);
  }

  override enterChosen(records: TarvoBean[]): void {
    this.addRecipients(records.map(({ attributes }) => attributes));
  }

  // The recipients

  /** Adds records as recipients if they have an address and aren't in the list yet. */
  addRecipients(records: Attributes[]): void {
    const known = this.recipients?.map((recipient) => recipient.get('email_address_id')) ?? [];
    const added = this.toParticipants(records).filter(
      (each) => !known.includes(each.get('email_address_id')),
    );
    if (added.length) this.recipients?.add(added);
  }

  toParticipants(records: Attributes[]) {
    const [link = ''] = getLinkNames(this.model.getFieldDefinition(this.name)?.links);
    return app.emailParticipants.convertToEmailParticipants(records, link);
  }

  onDeleteClick({ currentTarget }: JQuery.TriggeredEvent): void {
    const index = Number(currentTarget.closest('.selectable-item')?.dataset.index);
    const recipient = this.recipients?.at(index);
    if (recipient) this.recipients?.remove(recipient);
  }

  override dispose(): void {
    this.#stopEditing();
    this.#picker?.dispose();
    super.dispose();
  }
}

function getRecipientName(recipient: TarvoBean): string {
  return String(recipient.get('parent_name') || recipient.get('email_address') || '');
}
