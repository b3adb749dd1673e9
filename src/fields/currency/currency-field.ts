import { ifFewCurrenciesAreAvailable } from '../../app/utils/quotes';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldOptions } from '../../framework/components/field';
import type { FieldSettings } from '../../framework/components/field-settings';
import type { FieldState } from '../../framework/components/field-states';
import { ComingValues, LACK_CHANGE } from '../../ui/coming-values';
import { getCurrentField } from '../base/current-field';
import { IntField } from '../int/int-field';
import type { ListText } from '../list-text';
import {
  formatFieldAmount,
  formatPreferredAmount,
  getCurrencyId,
  isCurrencyHidden,
  isCurrencyKnown,
  isCurrencyUnread,
} from './amount-text';
import {
  type CurrencyChoice,
  canChangeCurrency,
  getCurrencyChoices,
  takePreferredCurrency,
} from './choose-currency';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    currency: typeof CurrencyField;
  }
}

/** An amount in the record's currency. */
export class CurrencyField extends IntField {
  static override listText?: ListText = (value, field, record) => {
    const preferred = formatPreferredAmount(value, field, record);
    return `${formatFieldAmount(value, field, record)}${preferred && ` (${preferred})`}`;
  };
  /** The field also has a control for the currency. */
  override fieldTag = 'input';
  override isFloat = true;
  isCurrencySelectorVisible = false;
  /** Shows the name of the currency where the user can't change it. */
  isCurrencyLabelVisible = false;
  availableCurrencies: Record<string, CurrencyChoice> = {};
  /** The amount in the user's preferred currency, if the user also wants to see that. */
  preferredValue = '';
  /** The amount was drawn without its currency. */
  #wasLacking = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'change select': this.onCurrencySelection,
      'click .actionsheet-select': this.#openCurrencySheet,
      ...own,
    });
  }

  override initialize(options: FieldOptions): void {
    super.initialize(options);
    const canShowCurrency = !this.def.is_base_currency && !isCurrencyHidden(this.def, this.model);
    this.isCurrencySelectorVisible = canShowCurrency && ifFewCurrenciesAreAvailable();
    if (this.model && this.context.isCreate()) takePreferredCurrency(this.model);
  }

  /** The name of the selected currency, for example "EUR". */
  get currencyLabel(): string {
    return Object.values(this.availableCurrencies).find(({ selected }) => selected)?.iso4217 ?? '';
  }

  get isUserPreferredCurrencyVisible(): boolean {
    return this.preferredValue !== '';
  }

  /** Without its currency, an amount is locked, like a field that one of the server's rules locks. */
  override get ruledState(): FieldState {
    const state = super.ruledState;
    return this.isLacking() ? { ...state, isLocked: true } : state;
  }

  protected isLacking(): boolean {
    const { def, model } = this;
    if (!model || isCurrencyKnown(def, model)) return false;
    // It can still arrive while the record is loading.
    return !isCurrencyUnread(def, model) || ComingValues.of(model).lack === 'missing';
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    this.#wasLacking = this.isLacking();
    const isHidden = isCurrencyHidden(this.def, this.model);
    this.availableCurrencies = isHidden ? {} : getCurrencyChoices(getCurrencyId(this.def, this.model));
    this.preferredValue = formatPreferredAmount(this.model?.get(this.name), this.def, this.model);
  }

  /** The same number in another currency is a different amount, so the field also listens to the currency. */
  override bindDataChange(): void {
    super.bindDataChange();
    if (!this.model) return;
    this.listenTo(this.model, 'change:currency_id', this.render);
    this.listenTo(this.model, LACK_CHANGE, this.#followLack);
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#lockCurrency();
  }

  #followLack(): void {
    if (this.isLacking() === this.#wasLacking) this.#lockCurrency();
    else this.redraw();
  }

  #lockCurrency(): void {
    const $choice = this.$('select, .actionsheet-select');
    if ($choice.length) $choice.prop('disabled', !canChangeCurrency(this.model));
  }

  override format(value: unknown): unknown {
    return this.isInput ? this.formatForInput(value) : formatFieldAmount(value, this.def, this.model);
  }

  protected override get inputFormat(): Partial<FieldSettings> {
    return {};
  }

  protected override readNumber(text: string): string {
    return app.currency.unformatAmountLocale(text);
  }

  /** Converts all amounts of the record to the selected currency. */
  onCurrencySelection(): void {
    this.#changeCurrency(String(this.$('select').val()));
  }

  #openCurrencySheet(): void {
    const choices = Object.values(this.availableCurrencies);
    const labels = choices.map(({ iso4217 = '' }) => iso4217);
    const onSelectCb = (index: number) => {
      const field = getCurrentField(this);
      if (field) field.#changeCurrency(choices[index]?.id);
    };
    app.dialogs.showActionSheet(labels, { title: this.label, onSelectCb });
  }

  #changeCurrency(id?: string): void {
    if (id && id !== getCurrencyId(this.def, this.model)) this.model.changeCurrencyId(id);
  }
}
