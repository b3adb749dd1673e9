import { difference, intersection } from 'lodash-es';
import { app } from '../../framework/app';
import type { Attributes, SetOptions } from '../../framework/records/model';
import {
  leaveAmountsToServer,
  type Population,
  readPopulateList,
} from '../../framework/records/populate-list';
import { ADOPTED } from '../../framework/records/record-versions';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { EditView } from '../edit/edit-view';
import { type AwaitedPart, TakenValues } from '../edit/taken-values';
import { getDuration, getPeriod, takeProduct } from './service-period';

/** The end of a service depends on these fields. A product without a service only has its purchase date. */
const SERVICE_TERMS = ['service_start_date', 'service_duration_value', 'service_duration_unit'];
const PRODUCT_TERMS = ['date_closed'];

const getTerms = (item: TarvoBean) => (item.get('service') ? SERVICE_TERMS : PRODUCT_TERMS);

/** What the form waits for after the user has chosen a purchase. */
const PRODUCT = 'product';

/** The form for a purchased item. Fills in the values of its product, and calculates how long a service runs. */
export class PurchasedLineItemsEditView extends EditView {
  override className = 'view__edit pli-edit';

  override bindDataChange(): void {
    super.bindDataChange();
    if (!this.model) return;
    // A restored draft already has the right dates.
    this.listenTo(this.model, 'change:service', (item: TarvoBean, _service, { isDraft }: SetOptions = {}) => {
      if (!isDraft) this.handleServiceChange(item);
    });
    this.listenTo(this.model, 'change', this.#onTermsChange);
    this.listenTo(this.model, ADOPTED, this.#onMerge);
    this.listenTo(this.model, 'change:purchase_name', this.handlePurchaseChange);
  }

  /** Items of a purchase have the same product. */
  override _populateParentInfo(parent: Attributes, module: string, link: string): void {
    const enteredFields = this.unsaved?.enteredFields;
    super._populateParentInfo(parent, module, link);
    if (module !== 'Purchases' || !this.model) return;
    const { product_template_name = '', product_template_id = '', name: purchase_name } = parent;
    this.model.set({ product_template_name, product_template_id });
    this.model.set({ purchase_name });
    this.handleServiceChange(this.model);
    this.#copyProduct(this.model, enteredFields);
  }

  /** Skips values that were just loaded. The server has already calculated them. */
  handleServiceChange(item: TarvoBean): void {
    if (item.inSync) return;
    item.set(getDuration(item.attributes));
    item.set(getPeriod(item.attributes));
  }

  /** Keeps an end date that the user entered until the other terms change again. */
  #onTermsChange(item: TarvoBean, { isDraft }: SetOptions = {}): void {
    if (item.inSync || isDraft || item.hasChanged('service_end_date')) return;
    if (getTerms(item).some((name) => item.hasChanged(name))) item.set(getPeriod(item.attributes));
  }

  /** The end depends on what both people have changed, so neither of them has entered it. */
  #onMerge(own: string[], news: string[]): void {
    const { model } = this;
    const terms = model ? getTerms(model) : [];
    const isShared = [own, news].every((names) => intersection(names, terms).length);
    if (isShared) model?.set(getPeriod(model.attributes));
  }

  /** Another purchase doesn't change what the user has entered, nor for how much a saved item was bought. */
  handlePurchaseChange(item: TarvoBean, _name?: unknown, { isDraft }: SetOptions = {}): void {
    if (item.isNew() && !item.inSync && !isDraft) this.#copyProduct(item, this.unsaved?.enteredFields);
  }

  #copyProduct(item: TarvoBean, enteredFields: string[] = []): void {
    const id = item.get('product_template_id');
    const list = item.getFieldDefinition('product_template_name')?.populate_list;
    const names = difference(Object.keys(membersOf(list)), enteredFields);
    if (id) this.setProductAutoPopulateFields(String(id), names);
  }

  /** Copies values from the product. If it can't be loaded, the error is reported. */
  setProductAutoPopulateFields(id: string, names: string[]): void {
    const { model } = this;
    if (!model) return;
    const populations = readPopulateList(names);
    // The form can fill in the same product again, so the item keeps what it has until the product arrives.
    model.set(leaveAmountsToServer(model, populations, { id, idName: 'product_template_id' }));
    this.#awaitProduct(model, id, populations);
  }

  override awaitAgain(part: AwaitedPart): void {
    const { model } = this;
    const id = String(model?.get('product_template_id'));
    if (model && part.purpose === PRODUCT) this.#awaitProduct(model, id, part.populations);
    else super.awaitAgain(part);
  }

  #awaitProduct(model: TarvoBean, id: string, populations: Population[]): void {
    const product = app.data.createBean('ProductTemplates', { id });
    TakenValues.of(model).waitFor(this, {
      purpose: PRODUCT,
      populations,
      ask: async () => {
        await product.fetchAsync({ isServerFirst: true });
        return product.attributes;
      },
      isChosenFor: () => model.get('product_template_id') === id,
      take: (values) => takeProduct(model, values, this.unsaved?.enteredFields),
    });
  }
}
