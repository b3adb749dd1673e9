import { CurrencyField } from '../../../fields/currency/currency-field';
import { isBlank } from '../../../fields/int/number-text';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import { formatNumberLocale } from '../../../framework/utils/number-format';

const TOTAL_DISCOUNT = 'deal_tot';

/** The field with the total discount as a percentage. */
export const DISCOUNT_PERCENTAGE = 'deal_tot_discount_percentage';

/** The percentage that belongs to an amount of a quote. Only the total discount has one. */
export function formatPercentage(quote: TarvoBean, name: string): string {
  const value = name === TOTAL_DISCOUNT ? quote.get(DISCOUNT_PERCENTAGE) : '';
  return isBlank(value) ? '' : `${formatNumberLocale(value)}%`;
}

/** An amount of a quote. The total discount is also shown as a percentage. */
export class QuotesDealTotalField extends CurrencyField {
  static override listText = CurrencyField.listText;
  discountPercent = '';

  override bindDataChange(): void {
    super.bindDataChange();
    if (this.name === TOTAL_DISCOUNT) this.listenTo(this.model, `change:${DISCOUNT_PERCENTAGE}`, this.render);
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    this.discountPercent = formatPercentage(this.model, this.name);
    if (this.name === TOTAL_DISCOUNT && this.def.isSummary) this.setViewName('deal-total');
  }
}
