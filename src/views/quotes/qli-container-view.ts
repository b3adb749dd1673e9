import { isOnline } from '../../app/utils/connection';
import { getQuotesQLIFooterFields, quotesSummaryFieldMapper } from '../../app/utils/quotes';
import type { RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { Field } from '../../framework/components/field';
import { getTypedInput } from '../../framework/components/redraw-field';
import { isolate } from '../../framework/language/isolate';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { isSameCurrency } from '../../framework/records/amounts';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import { ADOPTED } from '../../framework/records/record-versions';
import type { CurrencyChange, TarvoBean } from '../../framework/records/tarvo-bean';
import { ComingValues, LACK_CHANGE, type Lack } from '../../ui/coming-values';
import { ContainerView } from '../../ui/container/container-view';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import { holdTyping, passFocusOn } from '../../ui/keep-focus';
import { confirmItemDeletion, QliGroupEditView } from './qli-group-edit-view';
import type { QuoteLineItems } from './quote-line-items';

interface LineItemsViewOptions extends ContainerViewOptions {
  lineItems: QuoteLineItems;
  /** The line item to show first. */
  activeModelId?: unknown;
  /** Applies the restrictions of the quote's form to its other fields, such as the delivery costs. */
  restrictFields?: (fields: ViewField[]) => ViewField[];
}

/** The line items of a quote in their groups, with the totals below. */
export class QliContainerView extends ContainerView {
  declare options: LineItemsViewOptions;
  override template = 'qli-container';
  override className = 'qli-container scroll';
  override plugins = ['KorvelLogic'];
  summaryFields: ViewField[] = [];
  totalField?: ViewField;
  #activeModelId: unknown;
  #isWorkedOut = false;
  #shownRecords = '';

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .qli-container__add': () => this.addNewGroup(),
      ...own,
    });
  }

  override initialize(options: LineItemsViewOptions): void {
    // The server's rules recognize an edit view by this name.
    options.name = 'edit';
    options.meta = { ...app.metadata.getView('Quotes', 'record'), panels: [] };
    const footer = getQuotesQLIFooterFields();
    const fields = options.restrictFields?.(footer) ?? footer;
    this.totalField = fields.find(({ name }) => name === 'total');
    this.summaryFields = fields.filter((field) => field !== this.totalField).map(quotesSummaryFieldMapper);
    this.#activeModelId = options.activeModelId;
    super.initialize(options);
    // The user may save a new quote without looking at the line items.
    if (this.context.isCreate()) options.lineItems.applyRules();
  }

  override isEditView(): boolean {
    return true;
  }

  override getContextFields(): string[] {
    return ['bundles', ...[...this.summaryFields, this.totalField].flatMap((field) => field?.name ?? [])];
  }

  /** The form of the screen loads the quote. */
  override bindDataChange(): void {
    const { model } = this;
    if (!model) return;
    const begin = () => {
      this.#isWorkedOut = false;
      if (!this._rendered) return;
      // Don't draw the input again in which the user is typing.
      if (this.#getShownRecords() !== this.#shownRecords) this.#redraw();
      else this.#workOut();
    };
    // While the answer is applied, the server's rules don't run.
    this.listenTo(model, 'data:sync:complete', (method: RequestMethod) => {
      if (method === 'read') begin();
    });
    this.listenTo(model, ADOPTED, () => {
      this.#followMerge(model);
      begin();
    });
    this.listenTo(model, 'change:currency_id', ({ prevCurrencyId, newCurrencyId }: CurrencyChange) => {
      if (prevCurrencyId && newCurrencyId)
        this.options.lineItems.changeCurrency(prevCurrencyId, newCurrencyId);
    });
    this.listenTo(model, LACK_CHANGE, () => {
      if (!this.options.lineItems.groups.length) this.#redraw();
    });
  }

  /** A quote that keeps the user's amounts has their currency. The line items are in that of the server's version. */
  #followMerge(quote: TarvoBean): void {
    const server = quote.getSynced();
    if (!('currency_id' in server) || isSameCurrency(server, quote.attributes)) return;
    const read = ({ currency_id }: Attributes) => String(currency_id || app.currency.getBaseCurrencyId());
    this.options.lineItems.changeCurrency(read(server), read(quote.attributes));
  }

  /** The line items are unknown until the form has loaded the quote. */
  get isLoaded(): boolean {
    return this.context.isCreate() || (this.context.has('_modelBackup') && this.#lack === 'empty');
  }

  /** The device has the quote only in part, and the rest couldn't be loaded. */
  get isMissing(): boolean {
    return this.#lack === 'missing';
  }

  /** Without any group, the device may lack the line items. Adding others would then replace the quote's totals. */
  get #lack(): Lack {
    const { model, options } = this;
    return !model || options.lineItems.groups.length
      ? 'empty'
      : ComingValues.of(model).getListLack('bundles');
  }

  get canAddGroups(): boolean {
    return app.acl.hasAccess('create', 'ProductBundles');
  }

  // The groups

  override getViewDefs({ lineItems }: LineItemsViewOptions): ViewDefinition[] {
    return lineItems.groups.map((group) => ({
      viewId: `qli-edit-${group.cid}`,
      view: QliGroupEditView,
      module: 'ProductBundles',
      model: group,
      lineItems,
      onDelete: () => this.deleteGroup(group),
      onDeleteItem: (item: TarvoBean) => this.#deleteItem(item),
      findField: (name: string, record?: TarvoBean) => this.#findField(name, record),
    }));
  }

  override getViewContext(definition: ViewDefinition): Context {
    const model = this.options.lineItems.groups.find((group) => group === definition.model);
    return new Context({ module: 'ProductBundles', model, create: model?.isNew(), dataView: 'record' });
  }

  override onBeforeRender(): void {
    if (this.isLoaded) {
      const { lineItems } = this.options;
      const isUntouched = !lineItems.hasChanges();
      lineItems.ensureDefaultGroup();
      lineItems.applyRules();
      this.#workOut();
      // The group and the totals that the app adds to a new quote don't count as changes.
      if (isUntouched) lineItems.noteBeginning();
      this.initViewDefs(this.options);
    }
    this.#shownRecords = this.#getShownRecords();
    super.onBeforeRender();
  }

  /** A form can have changes that the server's totals don't include. */
  #workOut(): void {
    const { lineItems } = this.options;
    if (!this.#isWorkedOut && (!isOnline() || lineItems.hasChanges())) lineItems.recalculate();
    this.#isWorkedOut = true;
  }

  /** Identifies the groups and items in their order. */
  #getShownRecords(): string {
    const { lineItems } = this.options;
    const records = lineItems.groups.flatMap((group) => [group, ...lineItems.getItems(group)]);
    return [this.isLoaded, ...records.map(({ cid }) => cid)].join();
  }

  override onAfterRender(): void {
    super.onAfterRender();
    if (this.isLoaded) this.#showActiveItem();
  }

  #showActiveItem(): void {
    const items = [...this.el.querySelectorAll<HTMLElement>('[data-model-id]')];
    const item = items.find(({ dataset }) => dataset.modelId && dataset.modelId === this.#activeModelId);
    if (!item) return;
    this.#activeModelId = undefined;
    // The tab may still be hidden. Wait until it is shown.
    requestAnimationFrame(() => item.scrollIntoView({ block: 'center' }));
  }

  /** Renders again, and keeps the scroll position and the text that is being typed. */
  #redraw(): void {
    if (!this._rendered) return;
    const { scrollTop } = this.el;
    const { activeElement } = document;
    const { name, model } = this.#shownFields.find(({ el }) => el.contains(activeElement)) ?? {};
    const goOnTyping = holdTyping(activeElement);
    this.render();
    this.el.scrollTop = scrollTop;
    if (!model) return;
    // The items that were loaded again are other objects.
    const isSame = (other: TarvoBean) => other === model || (model.id && other.id === model.id);
    const field = this.#shownFields.find((other) => other.name === name && isSame(other.model));
    goOnTyping(field?.$(`[name="${activeElement?.getAttribute('name')}"]`).get(0));
  }

  get #shownFields(): Field[] {
    return [this, ...this.getViews()].flatMap(({ fields }) => [...fields.values()]);
  }

  /** Names of the quote's own fields being typed in, such as the delivery costs. */
  getTypingFields(): string[] {
    return [...this.fields.values()].filter(getTypedInput).map(({ name }) => name);
  }

  addNewGroup(): void {
    const group = this.options.lineItems.addGroup();
    this.#redraw();
    const [view] = this.getViews().filter(({ model }) => model === group);
    view?.el.scrollIntoView({ block: 'nearest' });
    view?.$('input').first().trigger('focus');
  }

  async deleteGroup(group: TarvoBean): Promise<void> {
    const name = group.get('name');
    const question = app.lang.get('LBL_QLI_GROUP_DELETE', 'Quotes', [
      name ? `"${isolate(String(name))}"` : '',
    ]);
    const action = app.lang.get('LBL_DELETE_BUTTON');
    if (!(await app.dialogs.showConfirm(question, { action, isDestructive: true })) || this.disposed) return;
    this.options.lineItems.removeGroup(group);
    passFocusOn(this.$el, '.qli-group__delete, .qli-container__add', () => this.#redraw());
  }

  async #deleteItem(item: TarvoBean): Promise<void> {
    if (!(await confirmItemDeletion(item)) || this.disposed) return;
    this.options.lineItems.removeItem(item);
    passFocusOn(this.$el, '.qli-item__delete, .qli-group__add', () => this.#redraw());
  }

  #findField(name: string, record?: TarvoBean): Field | undefined {
    const present = record && this.options.lineItems.findPresent(record);
    const fields = present && this.getViews().map((view) => view.getField(name, present));
    return fields?.find((field) => field !== undefined);
  }

  protected override _dispose(): void {
    this.options.lineItems.endRules();
    super._dispose();
  }
}
