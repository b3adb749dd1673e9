import { app } from '../../framework/app';
import type { FieldSettings } from '../../framework/components/field-settings';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isBlank, nameGap } from '../int/number-text';

/** Formats an amount with its currency symbol in the user's format. */
export function formatFieldAmount(value: unknown, field: FieldSettings, record: TarvoBean): unknown {
  return isBlank(value)
    ? nameGap(value)
    : app.currency.formatAmountLocale(value, getCurrencyId(field, record));
}

/** The currency of an amount. A record without a currency uses the base currency. */
export function getCurrencyId(field: FieldSettings, record?: TarvoBean): string {
  const own = field.is_base_currency ? undefined : record?.get('currency_id');
  return String(own || app.currency.getBaseCurrencyId());
}

/** The amount in the user's preferred currency. Empty if the record uses it, or if the user doesn't want to see it. */
export function formatPreferredAmount(value: unknown, field: FieldSettings, record?: TarvoBean): string {
  const own = getCurrencyId(field, record);
  const preferred = String(app.user.getPreference('currency_id') || own);
  const isWanted = Boolean(app.user.getPreference('currency_show_preferred'));
  if (!isWanted || own === preferred || isBlank(value)) return '';
  const amount = app.currency.convertAmount(value, own, preferred);
  return String(app.currency.formatAmountLocale(amount, preferred));
}
