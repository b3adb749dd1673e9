import { RelateField } from '../../../fields/relate/relate-field';

/** A record that a line item names, above all the product. One without a product from the list shows its own name. */
export class ProductTemplateRelateField extends RelateField {
  static override listText = RelateField.listText;

  get #isProduct(): boolean {
    return this.name === 'product_template_name' && this.def.module === 'ProductTemplates';
  }

  override onBeforeRender(): void {
    if (this.#isProduct) this.#takeOwnName();
    super.onBeforeRender();
    if (this.#isProduct) this.link = this.buildLink(this.model.module, this.model.id);
  }

  /** What the app fills in here is no change of the line item. */
  #takeOwnName(): void {
    const { model, name, def } = this;
    const ownName = model.get(def.rname ?? 'name');
    if (model.get(name) || !ownName) return;
    model.set({ [name]: ownName }, { silent: true });
    if (model.id) model.setSyncedAttributes({ ...model.getSynced(), [name]: ownName });
  }
}
