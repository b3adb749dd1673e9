import { CurrencyField } from '../../../fields/currency/currency-field';

/** An amount of a line item. It says its currency where nobody chooses one. */
export class ProductsCurrencyField extends CurrencyField {
  static override listText = CurrencyField.listText;

  override onBeforeRender(): void {
    super.onBeforeRender();
    this.isCurrencyLabelVisible = !this.isCurrencySelectorVisible;
    if (this.name === 'total_amount' && this.isEdit && this.isDisabled()) this.setViewName('line-item-total');
  }
}
