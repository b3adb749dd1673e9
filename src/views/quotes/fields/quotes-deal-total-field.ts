import { isNil } from 'lodash-es';
import { CurrencyField } from '../../../fields/currency/currency-field';
import { formatNumberLocale } from '../../../framework/utils/number-format';

const PERCENTAGE = 'deal_tot_discount_percentage';

/** An amount of a quote. The total discount is also shown as a percentage. */
export class QuotesDealTotalField extends CurrencyField {
  static override listText = CurrencyField.listText;
  discountPercent: unknown = '';

  override bindDataChange(): void {
    super.bindDataChange();
    if (this.name === 'deal_tot') this.listenTo(this.model, `change:${PERCENTAGE}`, this.render);
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    if (this.name !== 'deal_tot') return;
    const value = this.model.get(PERCENTAGE);
    this.discountPercent = isNil(value) || value === '' ? value : `${formatNumberLocale(value)}%`;
    if (this.def.isSummary) this.setViewName('deal-total');
  }
}
