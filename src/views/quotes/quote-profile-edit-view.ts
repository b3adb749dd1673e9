import { without } from 'lodash-es';
import { takeDeletedLinks } from '../../app/errors/deleted-links';
import { tellOfRefusedLink } from '../../app/errors/lost-record-alert';
import { ServerAnswers } from '../../app/field-rules/server-answers';
import { isOnline } from '../../app/utils/connection';
import { RelateField } from '../../fields/relate/relate-field';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { EditView, type EditViewOptions } from '../edit/edit-view';
import type { SaveOutcome, SaveStep } from '../edit/save-chain';
import { type SaveProgress, sendRequest } from '../edit/save-progress';
import type { AwaitedPart } from '../edit/taken-values';
import { ADDRESS_PURPOSE, awaitAddresses, followReceiver, takeAddresses } from './customer-addresses';
import type { QliContainerView } from './qli-container-view';
import type { QuoteLineItems } from './quote-line-items';
import { refreshTotals } from './refresh-totals';
import { readFirstTaxRate } from './tax-rate';

const AUTO_POPULATE = '__auto_populate_billing_address';
const CUSTOMER = 'billing_account_name';

interface QuoteProfileOptions extends EditViewOptions {
  progress: SaveProgress;
  /** The quote was started with a revenue line item, and goes to its customer. */
  isConverted?: boolean;
}

/** The form for the quote's own fields. It also saves the line items. */
export class QuoteProfileEditView extends EditView {
  declare options: QuoteProfileOptions;
  declare parts?: QuoteLineItems;
  /** The tab with the line items. The user enters values of the quote there, too. */
  itemsTab?: QliContainerView;

  override initialize(options: QuoteProfileOptions): void {
    super.initialize(options);
    const { model } = this;
    if (!model) return;
    model.set({ [AUTO_POPULATE]: true }, { silent: true });
    this.listenTo(model, `change:${AUTO_POPULATE}`, this.#passOnChoice);
    this.listenTo(model, 'change:shipping_account_id', () => followReceiver(this));
    // A copy keeps the tax of the original, even if that has no tax rate.
    if (this.isCreate && !this.context.get('duplicate')) this.#takeTaxRate();
    if (options.isConverted) takeAddresses(this);
  }

  // Fields

  override getDisplayFields(): ViewField[] {
    const fields = super.getDisplayFields();
    // The server assigns the number of a new quote.
    const shown = this.context.isCreate() ? fields.filter(({ name }) => name !== 'quote_num') : fields;
    const place = shown.findIndex(({ name }) => name === CUSTOMER);
    const choice = { name: AUTO_POPULATE, type: 'bool', label: 'LBL_QUOTES_POPULATE_ADDRESS' };
    return place < 0 ? shown : [...shown.slice(0, place), choice, ...shown.slice(place)];
  }

  override getFullFieldList(): string[] {
    return without(super.getFullFieldList(), AUTO_POPULATE);
  }

  override getTypingFields(): string[] {
    return [...super.getTypingFields(), ...(this.itemsTab?.getTypingFields() ?? [])];
  }

  override onAfterRender(): void {
    this.#passOnChoice();
    super.onAfterRender();
  }

  /** If the user lets the addresses follow the customer, don't ask again for each new customer. */
  #passOnChoice(): void {
    const field = this.getField(CUSTOMER);
    const shouldPopulate = Boolean(this.model?.get(AUTO_POPULATE));
    if (field instanceof RelateField) field.setAutoPopulate({ shouldPopulate });
  }

  /** Selects the first tax rate, unless the user has chosen one in the meantime. A save waits for it. */
  #takeTaxRate(): void {
    const { model } = this;
    if (!model || model.get('taxrate_id')) return;
    ServerAnswers.of(model).wait('tax rate', readFirstTaxRate(), (rate) => {
      if (!this.disposed && !model.get('taxrate_id') && !model.get('taxrate_name')) model.set(rate);
    });
  }

  /** A quote for an opportunity gets the addresses of that opportunity's customer. */
  override _populateParentInfo(parent: Attributes, module: string, link: string): void {
    const enteredFields = this.unsaved?.enteredFields;
    super._populateParentInfo(parent, module, link);
    if (this.model?.get(AUTO_POPULATE)) takeAddresses(this, enteredFields);
  }

  override awaitAgain(part: AwaitedPart): void {
    if (part.purpose === ADDRESS_PURPOSE) awaitAddresses(this, part.populations);
    else super.awaitAgain(part);
  }

  // Saving

  override _getChangedFields(): string[] {
    return without(super._getChangedFields(), AUTO_POPULATE);
  }

  override _getSavingTasks(extraFields: string[]): SaveStep[] {
    return [
      ...super._getSavingTasks(extraFields),
      { name: 'revenue line items', run: () => this.#linkConvertedItems() },
      { name: 'totals', run: () => this.#refreshTotals() },
    ];
  }

  /** The server may have answered with totals that lack what it hasn't got yet. */
  override handleSaveError(outcome: SaveOutcome): void {
    if (this.parts?.hasChanges()) this.parts.recalculate();
    super.handleSaveError(outcome);
  }

  /** Links a revenue line item to the quote that was created from it. Copies of that quote aren't linked. */
  async #linkConvertedItems(): Promise<undefined> {
    const { id } = this.model ?? {};
    if (!id || !this.serverSync || this.context.get('duplicate')) return;
    for (const item of this.parts?.products ?? []) {
      const sourceId = item.get('revenuelineitem_id');
      if (!sourceId || !this.isCreate) continue;
      const path = { id: String(sourceId), link: 'quotes', relatedId: id, related: { quote_id: id } };
      const source = app.data.createBean('RevenueLineItems', {
        id: String(sourceId),
        name: item.get('name'),
      });
      await this.options.progress.once(`quote of ${sourceId}`, () =>
        sendRequest((callbacks) => app.api.relationships('create', source.module, path, undefined, callbacks))
          .catch((error) => this.#leaveUnlinked(source, error))
          // Its screen offers to quote it as long as it doesn't know the quote. A lost answer doesn't tell.
          .finally(() => app.controller.layoutManager.noteChange({ module: source.module, record: source })),
      );
    }
  }

  /** Somebody else has deleted the revenue line item meanwhile, or taken it over. The quote has its values already. */
  async #leaveUnlinked(source: TarvoBean, error: unknown): Promise<void> {
    if (error instanceof HttpError && error.isForbidden) {
      app.alert.dismiss('not_found_error');
      tellOfRefusedLink(source);
    } else if (!(error instanceof HttpError && error.isGone) || !(await takeDeletedLinks([source])).length) {
      throw error;
    }
    // The rejected request has closed the alert.
    this.syncAlert({ pause: true });
  }

  async #refreshTotals(): Promise<undefined> {
    const { model, parts } = this;
    if (model && parts && this.serverSync && isOnline()) await refreshTotals(model, parts);
  }
}
