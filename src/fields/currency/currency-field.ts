import { ifFewCurrenciesAreAvailable } from '../../app/utils/quotes';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldOptions } from '../../framework/components/field';
import { IntField } from '../int/int-field';
import { isBlank } from '../int/number-text';
import type { ListText } from '../list-text';
import { formatFieldAmount, getCurrencyId } from './amount-text';
import { type CurrencyChoice, getCurrencyChoices, takePreferredCurrency } from './choose-currency';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    currency: typeof CurrencyField;
  }
}

/** An amount in the record's currency. */
export class CurrencyField extends IntField {
  static override listText?: ListText = (value, field, record) =>
    String(formatFieldAmount(value, field, record));
  override isFloat = true;
  isCurrencySelectorVisible = false;
  /** Shows the name of the currency where the user can't change it. */
  isCurrencyLabelVisible = false;
  availableCurrencies: Record<string, CurrencyChoice> = {};
  isUserPreferredCurrencyVisible = false;
  /** The amount in the user's preferred currency. */
  preferredValue: unknown = '';

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'change select': this.onCurrencySelection,
      'click .actionsheet-select': this.#openCurrencySheet,
      ...own,
    });
  }

  override initialize(options: FieldOptions): void {
    super.initialize(options);
    this.isCurrencySelectorVisible = !this.def.is_base_currency && ifFewCurrenciesAreAvailable();
    if (this.model && this.context.isCreate()) takePreferredCurrency(this.model);
  }

  /** The name of the selected currency, for example "EUR". */
  get currencyLabel(): string {
    return Object.values(this.availableCurrencies).find(({ selected }) => selected)?.iso4217 ?? '';
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    const value = this.model?.get(this.name);
    const own = getCurrencyId(this.def, this.model);
    this.availableCurrencies = getCurrencyChoices(own);
    const preferred = String(app.user.getPreference('currency_id') || own);
    this.isUserPreferredCurrencyVisible = isPreferredCurrencyWanted() && own !== preferred && !isBlank(value);
    this.preferredValue = this.isUserPreferredCurrencyVisible
      ? app.currency.formatAmountLocale(app.currency.convertAmount(value, own, preferred), preferred)
      : '';
  }

  /** The same number in another currency is a different amount, so the field also listens to the currency. */
  override bindDataChange(): void {
    super.bindDataChange();
    if (this.model) this.listenTo(this.model, 'change:currency_id', this.render);
  }

  override format(value: unknown): unknown {
    return this.isInput ? this.formatForInput(value, {}) : formatFieldAmount(value, this.def, this.model);
  }

  override unformat(value: unknown): unknown {
    return app.currency.unformatAmountLocale(String(value ?? '')) || super.unformat(value);
  }

  /** Converts all amounts of the record to the selected currency. */
  onCurrencySelection(): void {
    this.#changeCurrency(String(this.$('select').val()));
  }

  #openCurrencySheet(): void {
    const choices = Object.values(this.availableCurrencies);
    const labels = choices.map(({ iso4217 = '' }) => iso4217);
    const onSelectCb = (index: number) => this.#changeCurrency(choices[index]?.id);
    app.dialogs.showActionSheet(labels, { title: this.label, onSelectCb });
  }

  #changeCurrency(id?: string): void {
    if (this.disposed) return;
    if (id && id !== getCurrencyId(this.def, this.model)) this.model.changeCurrencyId(id);
  }
}

/** Whether the user also wants to see amounts in their preferred currency. */
function isPreferredCurrencyWanted(): boolean {
  return Boolean(app.user.getPreference('currency_show_preferred'));
}
