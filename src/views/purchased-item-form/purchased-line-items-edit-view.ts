import { isEqual } from 'lodash-es';
import { ServerAnswers } from '../../app/field-rules/server-answers';
import { askServerFirst } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { Attributes, SetOptions } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { EditView } from '../edit/edit-view';
import { getDuration, getPeriod, takeProduct } from './service-period';

/** When a service ends follows from these. A product has only the day on which it was bought. */
const SERVICE_TERMS = ['service_start_date', 'service_duration_value', 'service_duration_unit'];
const PRODUCT_TERMS = ['date_closed'];

/** The form for something that was bought: it knows what the product is, and how long a service runs. */
export class PurchasedLineItemsEditView extends EditView {
  override className = 'view__edit pli-edit';

  override bindDataChange(): void {
    super.bindDataChange();
    if (!this.model) return;
    this.listenTo(this.model, 'change:service', this.handleServiceChange);
    this.listenTo(this.model, 'change', this.#onTermsChange);
    this.listenTo(this.model, 'change:purchase_name', this.handlePurchaseChange);
  }

  /** What belongs to a purchase is of the same product. */
  override _populateParentInfo(parent: Attributes, module: string, link: string): void {
    super._populateParentInfo(parent, module, link);
    if (module !== 'Purchases' || !this.model) return;
    const { product_template_name = '', product_template_id = '', name: purchase_name } = parent;
    this.model.set({ product_template_name, product_template_id });
    this.model.set({ purchase_name });
    this.handleServiceChange(this.model);
    this.handlePurchaseChange(this.model);
  }

  /** What was read is as the server wants it. */
  handleServiceChange(item: TarvoBean): void {
    if (item.inSync) return;
    item.set(getDuration(item.attributes));
    item.set(getPeriod(item.attributes));
  }

  /** The end that the user has entered stays, until its terms change again. */
  #onTermsChange(item: TarvoBean, { isDraft }: SetOptions = {}): void {
    if (item.inSync || isDraft || item.hasChanged('service_end_date')) return;
    const terms = item.get('service') ? SERVICE_TERMS : PRODUCT_TERMS;
    if (terms.some((name) => item.hasChanged(name))) item.set(getPeriod(item.attributes));
  }

  handlePurchaseChange(item: TarvoBean): void {
    const id = item.get('product_template_id');
    if (item.inSync || !id) return;
    const list = item.getFieldDefinition('product_template_name')?.populate_list;
    this.setProductAutoPopulateFields(String(id), Object.keys(membersOf(list)));
  }

  /**
   * Copies values of the product, and has a save wait for them. What the user has entered meanwhile stays. Without the
   * product they enter all, and have heard why.
   */
  setProductAutoPopulateFields(id: string, names: string[]): void {
    const { model } = this;
    if (!model) return;
    const before = { ...model.attributes };
    const isUntouched = (name: string) =>
      isEqual(model.get(name), before[name]) && !this.isTyping(name, model);
    const product = app.data.createBean('ProductTemplates', { id });
    const arrival = product.fetchAsync({ params: askServerFirst() }).then(() => {});
    ServerAnswers.of(model).wait('product', arrival, () => {
      if (this.disposed || model.get('product_template_id') !== id) return;
      takeProduct(model, product.attributes, names.filter(isUntouched));
    });
  }
}
