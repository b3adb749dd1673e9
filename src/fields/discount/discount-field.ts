/*
 * Shows, reads, converts and validates a discount that is an amount or a percentage, depending on
 * the record's discount_select flag. The flag is read from the record at each use and never
 * cached, so formatting, reading and conversion follow it at once. Amounts are left to the
 * currency field, while percentages take their own path. The validation task lives on the record,
 * from the field's initialization until its disposal.
 */
import { isNil } from 'lodash-es';
import { app } from '../../framework/app';
import type { FieldOptions } from '../../framework/components/field';
import type { FieldSettings } from '../../framework/components/field-settings';
import type { ValidationTask } from '../../framework/records/bean-validation';
import type { CurrencyChange, TarvoBean } from '../../framework/records/tarvo-bean';
import { toDecimal } from '../../framework/utils/decimals';
import { isOn } from '../../framework/utils/is-on';
import {
  formatNumberLocale,
  toPlainNumberLocale,
  unformatNumberStringLocale,
} from '../../framework/utils/number-format';
import { formatFieldAmount } from '../currency/amount-text';
import { CurrencyField } from '../currency/currency-field';
import { countDecimals, formatFieldNumber, isBlank } from '../int/number-text';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    discount: typeof DiscountField;
    'discount-amount': typeof DiscountField;
  }
}

const PERCENT_SIGN = '%';

const DECIMAL = { isFloat: true };

/** The user's currency may have no decimals. That doesn't make 13 percent of 12.5. */
const getPercentFormat = () => ({ precision: Math.max(2, countDecimals({}, true)) });

const isPercentage = (record: TarvoBean) => isOn(record.get('discount_select'));

/**
 * The check for a blank value has to come before the number is examined: Number('') is 0, which
 * would show as a discount of zero percent. With a precision of 0, 5 gives "5%" and 12.5 gives
 * "12.50%".
 */
const formatDiscount: ListText = (value, field, record) => {
  if (!isPercentage(record)) return String(formatFieldAmount(value, field, record));
  if (isBlank(value)) return '';
  const isWhole = Number.isInteger(Number(value));
  const text = isWhole ? formatNumberLocale(value) : formatFieldNumber(value, getPercentFormat(), DECIMAL);
  return text + PERCENT_SIGN;
};

/** The discount on a quote or a product: an amount, or a percentage if the record says so. */
export class DiscountField extends CurrencyField {
  static override listText?: ListText = formatDiscount;
  readonly #validationTask = `isNumeric_validator_${this.cid}`;

  /**
   * The task's name contains the field's cid, so two fields on one record don't replace or remove
   * each other's task.
   */
  override initialize(options: FieldOptions): void {
    super.initialize(options);
    this.model.addValidationTask(this.#validationTask, this._validateAsNumber);
  }

  override bindDataChange(): void {
    super.bindDataChange();
    this.listenTo(this.model, 'change:discount_select', this.render);
    this.listenTo(this.model, 'change:currency_id', this._onCurrencyIdChange);
  }

  /** The record only converts the fields that it knows as amounts, so the field converts the discount. */
  _onCurrencyIdChange({ prevCurrencyId, newCurrencyId }: CurrencyChange): void {
    const value = this.model.get(this.name);
    const isConverted = this.model.getFieldDefinition(this.name)?.type === 'currency';
    // Without both currencies there is no rate to apply, such as when a record gets its first
    // currency. A field of type currency was already converted by the record, and a second
    // conversion would falsify it.
    if (!prevCurrencyId || !newCurrencyId || !value || isConverted || isPercentage(this.model)) return;
    this.model.set(this.name, app.currency.convertAmount(value, prevCurrencyId, newCurrencyId));
  }

  /** A percentage is the same in every currency. */
  protected override isLacking(): boolean {
    return !isPercentage(this.model) && super.isLacking();
  }

  /**
   * An input gets the bare number to edit. The percent sign only belongs to the text for reading.
   */
  override format(value: unknown): unknown {
    return this.isInput ? super.format(value) : formatDiscount(value, this.def, this.model);
  }

  protected override get inputFormat(): Partial<FieldSettings> {
    return isPercentage(this.model) ? getPercentFormat() : super.inputFormat;
  }

  /**
   * The text is made plain first, so the pattern only has to know one percent sign. Trimming comes
   * next, because the pattern looks at the very start and end: " 7.5%" becomes "7.5".
   */
  protected override readNumber(text: string): string {
    return isPercentage(this.model)
      ? unformatNumberStringLocale(toPlainNumberLocale(text).trim().replace(/^%|%$/, ''))
      : super.readNumber(text);
  }

  /**
   * An arrow function, so it still refers to this field when the record calls it. It always calls
   * next and keeps the errors of earlier tasks.
   */
  _validateAsNumber: ValidationTask = (fields, errors, next) => {
    const value = this.model.get(this.name);
    // Without a discount there is none. The user may not even see it.
    const isNone = isNil(value) || value === '';
    // Access is checked at each validation, so a change of rights counts without reopening the
    // form.
    const isFine = isNone || toDecimal(value) || !app.acl.hasAccessToModel('edit', this.model, this.name);
    const error = isFine ? {} : { [this.name]: { number: value } };
    next(null, fields, { ...errors, ...error });
  };

  /**
   * The record can outlive the field. A task left behind would keep refusing a value that the form
   * no longer shows.
   */
  protected override _dispose(): void {
    this.model.removeValidationTask(this.#validationTask);
    super._dispose();
  }
}
