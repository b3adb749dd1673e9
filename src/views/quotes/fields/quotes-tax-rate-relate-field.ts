import { isNil } from 'lodash-es';
import { RelateField } from '../../../fields/relate/relate-field';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';

/** A record that a quote refers to. The tax is calculated with the value of the selected rate. */
export class QuotesTaxRateRelateField extends RelateField {
  static override listText = RelateField.listText;

  override async onRelatedItemSelected(record: TarvoBean): Promise<void> {
    await super.onRelatedItemSelected(record);
    const value = record.get('value');
    const isTax = this.name === 'taxrate_name' && !isNil(value) && value !== '';
    if (isTax) this.model.set('taxrate_value', value);
  }

  /** Without a rate there is no tax. */
  override onClearButtonClick(): false {
    if (this.name === 'taxrate_name') this.model.set('taxrate_value', 0);
    return super.onClearButtonClick();
  }
}
