import { canChangeCurrency } from '../../fields/currency/choose-currency';
import { isSameCurrency } from '../../framework/records/amounts';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/**
 * Converts the prices of line items when their quote or opportunity gets another currency. Leaves items that weren't in
 * the former one, or with a price that the user may not change.
 */
export function followCurrency(items: TarvoBean[], former: string, currency: string): void {
  for (const item of items) {
    const isFormer = isSameCurrency(item.attributes, { currency_id: former });
    if (isFormer && canChangeCurrency(item)) item.changeCurrencyId(currency);
  }
}
