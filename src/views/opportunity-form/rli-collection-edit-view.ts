import { difference, isEqual, pick, pickBy } from 'lodash-es';
import { skipPreferredCurrency } from '../../fields/currency/choose-currency';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { Bean } from '../../framework/records/bean';
import { copyAttributes } from '../../framework/records/bean-changes';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import type { Conversion, CurrencyChange, TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { ContainerView } from '../../ui/container/container-view';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import { passFocusOn } from '../../ui/keep-focus';
import type { Draft } from '../drafts/drafts';
import { describeUnfinished, finish, getFormerValues } from '../drafts/unfinished';
import { EditView } from '../edit/edit-view';
import { followCurrency } from '../edit/follow-currency';
import type { FormParts } from '../edit/form-parts';
import { getUnsavedFields, noteStored, type SaveProgress, sendAlong } from '../edit/save-progress';
import { type EnteredTotals, enterTotals, readEnteredTotals } from './entered-totals';
import { LINE_ITEMS } from './opportunity-profile-edit-view';
import { RliEditView } from './rli-edit-view';

/** The fields that a new line item copies from its opportunity. */
const TAKEN_OVER = [
  'account_id',
  'account_name',
  'assigned_user_id',
  'assigned_user_name',
  'team_name',
  'sales_stage',
  'date_closed',
  'currency_id',
];

interface ItemDraft extends Pick<Draft, 'values' | 'unfinished'> {
  /** The id that the line item has if the server already stored it. */
  newId?: string;
  conversion?: Conversion;
  sentAlong?: Attributes[];
}

interface LineItemsDraft {
  items: ItemDraft[];
  /** Removed line items that the server may have. */
  removed: ItemDraft[];
  /** What the user had entered in the opportunity before it got line items. */
  totals: EnteredTotals;
}

interface LineItemsOptions extends ContainerViewOptions {
  isRequired?: boolean;
  progress: SaveProgress;
}

/** The line items of a new opportunity, each with its own form. */
export class RliCollectionEditView extends ContainerView implements FormParts<LineItemsDraft> {
  declare options: LineItemsOptions;
  declare collection: BeanCollection;
  override _stringType = 'revenue_line_items_collection_edit_view';
  override className = 'rli-container scroll';
  readonly separateFields = [LINE_ITEMS];
  /** Line items that were removed after the server may have stored them. */
  #removed: TarvoBean[] = [];
  /** The line items that the opportunity already had when the form was opened ... */
  #given: TarvoBean[] = [];
  /** ... and how the user found them. */
  #before?: ItemDraft[];
  /** What the user had entered in the opportunity, such as its amount, before line items were added up instead. */
  #totals: EnteredTotals = {};

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .line-item__add': this.addNewRLItem,
      'click .line-item__delete': this.deleteRLItem,
      ...own,
    });
  }

  /** An opportunity that is waiting to be sent already contains its line items. */
  override initialize(options: LineItemsOptions): void {
    const { parentModel, collection } = options.context?.attributes ?? {};
    const { create } = membersOf(parentModel?.get(LINE_ITEMS));
    if (parentModel && collection?.isEmpty() && Array.isArray(create)) {
      const items = create.map(membersOf).map(({ id, ...values }) => ({ values, newId: String(id) }));
      this.#given = items.map((item) => makeItem(parentModel, item));
      collection.add(this.#given);
    }
    super.initialize(options);
    if (!parentModel) return;
    this.listenTo(parentModel, 'change:account_id', this.#passOnAccount);
    this.listenTo(parentModel, 'change:currency_id', ({ prevCurrencyId, newCurrencyId }: CurrencyChange) => {
      if (prevCurrencyId && newCurrencyId) followCurrency(this.records, prevCurrencyId, newCurrencyId);
    });
  }

  override isEditView(): boolean {
    return true;
  }

  override getViewDefs({ context }: ContainerViewOptions): ViewDefinition[] {
    const { models = [] } = context?.get('collection') ?? {};
    return models.map((model, index) => ({
      viewId: `item-${model.cid}`,
      view: RliEditView,
      model,
      index: index + 1,
      hasScrollWrapper: false,
      isPart: true,
      // What a button has filled in is for the opportunity.
      data: {},
    }));
  }

  override getViewContext(definition: ViewDefinition): Context | undefined {
    const model = this.collection.find((item) => item === definition.model);
    const { module, link, parentModule, parentModel, create } = this.context.attributes;
    const collection = app.data.createBeanCollection(module);
    return new Context({ module, link, parentModule, parentModel, create, collection, model });
  }

  // Adding and removing

  addNewRLItem(): void {
    const { parentModel } = this.context.attributes;
    if (!parentModel) return;
    const values = pickBy(pick(copyAttributes(parentModel.attributes), TAKEN_OVER));
    if (this.collection.isEmpty()) this.#totals = readEnteredTotals(parentModel, LINE_ITEMS);
    this.collection.add(makeItem(parentModel, { values }));
    this.#redraw();
    this.$('.line-item').last().find('input').first().trigger('focus');
  }

  /**
   * A line item keeps the account that it took over. It has none if it was added before the opportunity had one, or if
   * somebody else has deleted the account.
   */
  #passOnAccount(opportunity: Bean): void {
    const account = pick(opportunity.attributes, ['account_id', 'account_name']);
    for (const item of this.collection.models) if (!item.get('account_id')) item.set(account);
  }

  deleteRLItem({ currentTarget }: JQuery.ClickEvent): void {
    const { viewId } = currentTarget.closest('.line-item').dataset;
    const { model } = this.getViewById(viewId) ?? {};
    if (!model) return;
    // A line item that was never sent exists only here.
    if (model.id || model.newId) this.#removed.push(model);
    this.collection.remove(model);
    this.#returnTotals();
    passFocusOn(this.$el, '.line-item__delete, .line-item__add', () => this.#redraw());
  }

  /** Without line items, the opportunity is worth what the user had entered. Once the server has it, the server decides. */
  #returnTotals(): void {
    const { parentModel } = this.context.attributes;
    if (parentModel?.isNew() && this.collection.isEmpty()) enterTotals(parentModel, this.#totals);
  }

  /** Renders again, and keeps the remaining forms and the scroll position. */
  #redraw(): void {
    const { scrollTop } = this.el;
    this.initViewDefs(this.options);
    if (!this._rendered) return;
    this.render();
    this.el.scrollTop = scrollTop;
  }

  // Saving them with the opportunity

  get records(): TarvoBean[] {
    return this.collection.models;
  }

  begin(): void {
    this.#before = this.#copyItems();
  }

  hasChanges(): boolean {
    const isUntouched = !this.#before || isEqual(this.#copyItems(), this.#before);
    const entered = difference(this.records, isUntouched ? this.#given : []);
    return this.#removed.length > 0 || entered.some((item) => getUnsavedFields(item).length > 0);
  }

  discardChanges(): void {
    this.collection.reset();
    this.#removed = [];
  }

  get #forms(): EditView[] {
    return this.getViews().filter((view) => view instanceof EditView);
  }

  async isValid(): Promise<boolean> {
    const { parentModel } = this.context.attributes;
    const name = parentModel?.get('name');
    if (name) for (const item of this.collection.models) item.set('opportunity_name', name, { silent: true });
    const forms = this.#forms;
    const outcomes = await Promise.all(forms.map((form) => form._validateRecord()));
    const isMissing = Boolean(this.options.isRequired) && !forms.length;
    if (isMissing) {
      const moduleName = app.lang.getModuleName(this.module ?? '', { plural: true });
      const responseText = app.lang.get('LBL_RLI_MISSING_ERROR', undefined, { moduleName });
      parentModel?.trigger('error:validation', { responseText });
    }
    return !isMissing && !outcomes.includes('invalid');
  }

  /** Puts the line items into the new opportunity, which is sent with them. */
  sendAlong(): string[] {
    const create = this.collection.map((item) => ({
      ...app.data.getEditableFields(item, Object.keys(item.attributes)),
      id: sendAlong(item),
    }));
    // The line items haven't changed. Don't trigger any rules, so that a typed amount stays.
    this.context.get('parentModel')?.set(LINE_ITEMS, { create }, { silent: true });
    return this.separateFields;
  }

  leaveParent(id: string): void {
    for (const item of this.collection.where({ account_id: id }))
      item.set({ account_id: '', account_name: '' });
    // The running save sends the opportunity again.
    this.sendAlong();
  }

  /** Called when the server has stored all line items. */
  noteStored(): void {
    for (const item of this.collection.models) noteStored(item);
  }

  async save(): Promise<void> {
    const { progress } = this.options;
    for (const item of this.#removed) await progress.delete(item);
    this.#removed = [];
    for (const item of this.collection.models) await progress.save(item);
  }

  /** The form saves the line items, and can go on with that without the screen. */
  protected override releaseData(): void {}

  // Keeping them when the screen is closed

  getDraft(): LineItemsDraft {
    const removed = this.#removed.map(({ id, newId }) => ({ values: {}, newId: id ?? newId }));
    return { items: this.#copyItems(), removed, totals: this.#totals };
  }

  #copyItems(): ItemDraft[] {
    return this.collection.map((item) => ({
      values: copyAttributes(item.attributes),
      unfinished: describeUnfinished(item),
      ...pick(item, 'newId', 'conversion', 'sentAlong'),
    }));
  }

  enterDraft({ items, removed, totals }: LineItemsDraft): void {
    const { parentModel } = this.context.attributes;
    if (!parentModel) return;
    this.#totals = items.length ? totals : readEnteredTotals(parentModel, LINE_ITEMS);
    this.collection.reset(items.map((item) => makeItem(parentModel, item)));
    this.#removed = removed.map((item) => makeItem(parentModel, item));
    this.#returnTotals();
    this.#redraw();
    const goOn = () => {
      for (const [index, form] of this.#forms.entries()) {
        const [record, draft] = [this.records[index], items[index]];
        if (record && draft) finish(form, record, draft);
      }
    };
    // Line items have no forms before.
    if (this._rendered) goOn();
    else this.once('view:after:render', goOn);
  }
}

function makeItem(opportunity: Bean, { values, unfinished, ...rest }: ItemDraft): TarvoBean {
  const present = getFormerValues(values, unfinished);
  const item = skipPreferredCurrency(app.data.createRelatedBean(opportunity, null, LINE_ITEMS, present));
  return Object.assign(item, rest);
}
