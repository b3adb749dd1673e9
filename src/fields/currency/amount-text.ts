import { app } from '../../framework/app';
import type { FieldSettings } from '../../framework/components/field-settings';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isBlank } from '../int/number-text';

/** Formats an amount with its currency symbol in the user's format. */
export function formatFieldAmount(value: unknown, field: FieldSettings, record: TarvoBean): unknown {
  return isBlank(value) ? '' : app.currency.formatAmountLocale(value, getCurrencyId(field, record));
}

/** The currency of an amount. A record without a currency uses the base currency. */
export function getCurrencyId(field: FieldSettings, record?: TarvoBean): string {
  const own = field.is_base_currency ? undefined : record?.get('currency_id');
  return String(own || app.currency.getBaseCurrencyId());
}
