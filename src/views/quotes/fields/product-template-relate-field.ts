import { RelateField } from '../../../fields/relate/relate-field';
import { callAfterItself } from '../quote-line-items';

/**
 * A record that a line item refers to, usually its product. A line item without a product from the catalog shows its
 * own name.
 */
export class ProductTemplateRelateField extends RelateField {
  static override listText = RelateField.listText;

  get #isProduct(): boolean {
    return this.name === 'product_template_name' && this.def.module === 'ProductTemplates';
  }

  override onBeforeRender(): void {
    if (this.#isProduct) callAfterItself(this.model);
    super.onBeforeRender();
    if (this.#isProduct) this.link = this.buildLink(this.model.module, this.model.id);
  }
}
