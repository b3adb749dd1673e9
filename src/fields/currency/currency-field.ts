import { app } from '../../framework/app';
import type { FieldSettings } from '../../framework/components/field-settings';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { IntField } from '../int/int-field';
import { isBlank } from '../int/number-text';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    currency: typeof CurrencyField;
  }
}

/** An amount in the record's currency. */
export class CurrencyField extends IntField {
  static override listText?: ListText = (value, field, record) => String(formatAmount(value, field, record));
  override isFloat = true;
  isUserPreferredCurrencyVisible = false;
  /** The amount in the currency that the user thinks in. */
  preferredValue: unknown = '';

  override onBeforeRender(): void {
    super.onBeforeRender();
    const value = this.model?.get(this.name);
    const own = getCurrencyId(this.def, this.model);
    const preferred = String(app.user.getPreference('currency_id') || own);
    const isWanted = Boolean(app.user.getPreference('currency_show_preferred'));
    this.isUserPreferredCurrencyVisible = isWanted && own !== preferred && !isBlank(value);
    this.preferredValue = this.isUserPreferredCurrencyVisible
      ? app.currency.formatAmountLocale(app.currency.convertAmount(value, own, preferred), preferred)
      : '';
  }

  override format(value: unknown): unknown {
    return formatAmount(value, this.def, this.model);
  }
}

function formatAmount(value: unknown, field: FieldSettings, record: TarvoBean): unknown {
  return isBlank(value) ? '' : app.currency.formatAmountLocale(value, getCurrencyId(field, record));
}

/** A record without a currency is in the base currency. */
function getCurrencyId(field: FieldSettings, record?: TarvoBean): string {
  const own = field.is_base_currency ? undefined : record?.get('currency_id');
  return String(own || app.currency.getBaseCurrencyId());
}
