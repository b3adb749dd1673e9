import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { Field } from '../../framework/components/field';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ComingValues, LACK_CHANGE } from '../../ui/coming-values';
import { TarvoView, type TarvoViewOptions } from '../../ui/tarvo-view';
import { getFirstPanelFields } from '../../ui/view-field-lists';
import { getItemColumns, type ItemLink, isProduct, type QuoteLineItems } from './quote-line-items';

interface GroupViewOptions extends TarvoViewOptions {
  lineItems: QuoteLineItems;
  onDelete(): void;
  onDeleteItem(item: TarvoBean): void;
  /** Finds a field of a record that was loaded again. */
  findField(name: string, record?: TarvoBean): Field | undefined;
}

/** The template data of a line item or comment. */
interface ShownItem {
  model: TarvoBean;
  fields: ViewField[];
  /** Comments have no number. */
  lineNumber?: number;
  canDelete: boolean;
}

/** One group of a quote's line items. */
export class QliGroupEditView extends TarvoView {
  declare options: GroupViewOptions;
  override template = 'qli-group-edit';
  override className = 'qli-group';
  override fallbackFieldTemplate = 'edit';
  items: ShownItem[] = [];
  /** Undefined for the default group, which has no title and no total. */
  titleField?: ViewField;
  totalField?: ViewField;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .qli-group__delete': () => this.options.onDelete(),
      'click .qli-group__add': () => this.#add('products'),
      'click .qli-group__comment': () => this.#add('product_bundle_notes'),
      'click .qli-item__delete': this.#onDeleteItem,
      ...own,
    });
  }

  override initialize(options: GroupViewOptions): void {
    options.name = 'edit';
    options.meta = { ...app.metadata.getView('ProductBundles', 'record'), panels: [] };
    super.initialize(options);
    if (this.model) options.lineItems.getRules(this.model)?.showIn(this);
    this.listenTo(options.lineItems.quote, LACK_CHANGE, this.#markComingFields);
  }

  /** The phone may have the quote without its prices. */
  readonly #markComingFields = (): void =>
    ComingValues.of(this.options.lineItems.quote).mark(this.fields.values());

  override onAfterRender(): void {
    super.onAfterRender();
    this.#markComingFields();
  }

  get canDelete(): boolean {
    return this.model !== undefined && canDelete(this.model);
  }

  get canAddProducts(): boolean {
    return app.acl.hasAccess('create', 'Products');
  }

  get canAddComments(): boolean {
    return app.acl.hasAccess('create', 'ProductBundleNotes');
  }

  override isEditView(): boolean {
    return true;
  }

  /** The items are loaded with the quote. */
  override async loadData(): Promise<void> {}

  override onBeforeRender(): void {
    super.onBeforeRender();
    const { model, options } = this;
    if (!model) return;
    const columns = getItemColumns();
    let lineNumber = 0;
    this.items = options.lineItems.getItems(model).map((item) => {
      const shown = { model: item, canDelete: canDelete(item) };
      if (!isProduct(item)) return { ...shown, fields: columns.ProductBundleNotes };
      lineNumber += 1;
      return { ...shown, fields: columns.Products, lineNumber };
    });
    const isTitled = !model.get('default_group');
    this.titleField = isTitled
      ? app.metadata.getField({ module: 'ProductBundles', name: 'name' })
      : undefined;
    this.totalField = isTitled && this.items.length ? getGroupTotal() : undefined;
  }

  /** Loading the quote replaces this view and its items, while the user can be choosing something for one of them. */
  override getField(name: string, record?: TarvoBean): Field | undefined {
    return this.disposed ? this.options.findField(name, record) : super.getField(name, record);
  }

  #add(link: ItemLink): void {
    const { model } = this;
    if (!model) return;
    this.options.lineItems.addItem(model, link);
    this.render();
    this.$('.qli-item').last().find('input, textarea, button').first().trigger('focus');
  }

  readonly #onDeleteItem = ({ currentTarget }: JQuery.ClickEvent): void => {
    const { cid } = currentTarget.closest('.qli-item').dataset;
    const item = this.items.find(({ model }) => model.cid === cid)?.model;
    if (item) this.options.onDeleteItem(item);
  };
}

/** The server would refuse the deletion only when the quote is saved, and nothing brings the record back to the form. */
function canDelete(record: TarvoBean): boolean {
  return record.isNew() || app.acl.hasAccessToModel('delete', record);
}

export function confirmItemDeletion(item: TarvoBean): Promise<boolean> {
  const question = isProduct(item) ? 'LBL_QLI_DELETE' : 'LBL_QLI_COMMENT_DELETE';
  const action = app.lang.get('LBL_DELETE_BUTTON');
  return app.dialogs.showConfirm(app.lang.get(question, 'Quotes'), { action, isDestructive: true });
}

function getGroupTotal(): ViewField | undefined {
  const fields = getFirstPanelFields(app.metadata.getView('ProductBundles', 'quote-data-group-footer'));
  return fields.find(({ name }) => name === 'new_sub');
}
