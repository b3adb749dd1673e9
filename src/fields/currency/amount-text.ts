import { app } from '../../framework/app';
import type { FieldSettings } from '../../framework/components/field-settings';
import { isKnown } from '../../framework/records/known-values';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { formatNumberLocale } from '../../framework/utils/number-format';
import { isBlank, nameGap } from '../int/number-text';

/** Formats an amount with its currency symbol in the user's format. */
export function formatFieldAmount(value: unknown, field: FieldSettings, record: TarvoBean): unknown {
  if (isBlank(value)) return nameGap(value);
  return isCurrencyHidden(field, record) || isCurrencyUnread(field, record)
    ? formatNumberLocale(value)
    : app.currency.formatAmountLocale(value, getCurrencyId(field, record));
}

/** The user may see the amount but not its currency. A new record is in the base currency then. */
export function isCurrencyHidden(field: FieldSettings, record?: TarvoBean): boolean {
  const canDiffer = Boolean(record?.id) && !field.is_base_currency;
  return canDiffer && !app.acl.hasAccessToModel('view', record, 'currency_id');
}

/** The app has the amount, but not its currency. Lists and the device can lack it. */
export function isCurrencyUnread(field: FieldSettings, record?: TarvoBean): boolean {
  if (!record?.getFieldDefinition('currency_id') || field.is_base_currency) return false;
  return !isKnown(record, 'currency_id') && !isCurrencyHidden(field, record);
}

/** The currency of an amount. A record without a currency uses the base currency. */
export function getCurrencyId(field: FieldSettings, record?: TarvoBean): string {
  const own = field.is_base_currency ? undefined : record?.get('currency_id');
  return String(own || app.currency.getBaseCurrencyId());
}

/** Whether it is clear what an amount is worth. Otherwise nobody can enter or convert it. */
export function isCurrencyKnown(field: FieldSettings, record?: TarvoBean): boolean {
  return !isCurrencyUnread(field, record) && app.currency.isKnown(getCurrencyId(field, record));
}

/** The amount in the user's preferred currency. Empty if the record uses it, or if the user doesn't want to see it. */
export function formatPreferredAmount(value: unknown, field: FieldSettings, record?: TarvoBean): string {
  if (isCurrencyHidden(field, record) || !isCurrencyKnown(field, record)) return '';
  const own = getCurrencyId(field, record);
  const preferred = app.user.getPreference('currency_id') ? app.currency.getUserCurrencyId() : own;
  const isWanted = Boolean(app.user.getPreference('currency_show_preferred'));
  if (!isWanted || own === preferred || isBlank(value)) return '';
  const amount = app.currency.convertAmount(value, own, preferred);
  return String(app.currency.formatAmountLocale(amount, preferred));
}
