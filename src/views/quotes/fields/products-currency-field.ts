import { CurrencyField } from '../../../fields/currency/currency-field';

/** An amount of a line item. Shows its currency where the user can't choose one. */
export class ProductsCurrencyField extends CurrencyField {
  static override listText = CurrencyField.listText;

  override onBeforeRender(): void {
    super.onBeforeRender();
    this.isCurrencyLabelVisible = !this.isCurrencySelectorVisible;
    if (this.name === 'total_amount' && this.isEdit && this.isDisabled()) this.setViewName('line-item-total');
  }
}
