import { RelateField } from '../../../fields/relate/relate-field';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';

/** A record that a quote names. The tax is worked out with the value of the chosen rate. */
export class QuotesTaxRateRelateField extends RelateField {
  static override listText = RelateField.listText;

  override async onRelatedItemSelected(record: TarvoBean): Promise<void> {
    await super.onRelatedItemSelected(record);
    const value = record.get('value');
    if (this.name === 'taxrate_name' && value) this.model.set('taxrate_value', value);
  }
}
