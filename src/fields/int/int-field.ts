import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldOptions } from '../../framework/components/field';
import type { FieldSettings } from '../../framework/components/field-settings';
import {
  completeNumberFormat,
  getUserNumberFormat,
  unformatNumberStringLocale,
} from '../../framework/utils/number-format';
import { formatNumber } from '../../framework/utils/numbers';
import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';
import { formatFieldNumber, toInvalidNumber } from './number-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    int: typeof IntField;
  }
}

/** A whole number. */
export class IntField extends TarvoField {
  static override listText?: ListText = (value, field) => String(formatFieldNumber(value, field));
  /** The field accepts decimals. */
  isFloat = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'keypress input[type="number"]': this.onNumericKeyPress,
      'paste input[type="number"]': this.onItemPaste,
      ...own,
    });
  }

  override initialize(options: FieldOptions): void {
    super.initialize(options);
    this.fieldType = chooseNumberInput();
  }

  /** Blocks keys of the phone's number keyboard that don't form a valid number. */
  onNumericKeyPress(event: JQuery.KeyPressEvent): boolean {
    const input: HTMLInputElement = event.currentTarget;
    if (event.key !== '.') return /^\d$|.{2}/.test(event.key);
    // The point replaces the selected text. The value of an incomplete number such as "5." reads as empty text.
    const selected = String(getSelection());
    const hasPoint = input.value.includes('.') || input.validity.badInput;
    if (!this.isFloat || (hasPoint && !selected.includes('.'))) return false;
    if (input.value === selected) input.value = '0';
    return true;
  }

  /** The input drops pasted text that isn't a number. Restores the previous value then. */
  onItemPaste(event: JQuery.TriggeredEvent): void {
    const input: HTMLInputElement = event.currentTarget;
    const { value } = input;
    setTimeout(() => {
      if (!input.value) input.value = value;
    }, 1);
  }

  override format(value: unknown): unknown {
    const { isFloat, isInput } = this;
    return isInput ? this.formatForInput(value, this.def) : formatFieldNumber(value, this.def, { isFloat });
  }

  /** Invalid text stays in the input. The record doesn't store it. */
  protected formatForInput(value: unknown, format: Partial<FieldSettings>): unknown {
    if (Number.isNaN(value)) return this.getInputElement().val();
    return formatFieldNumber(value, format, { isFloat: this.isFloat, isInput: true });
  }

  override unformat(value: unknown): unknown {
    const typed = String(value ?? '');
    const text = unformatNumberStringLocale(typed);
    if (!text) return toInvalidNumber(typed);
    // The record stores the number that the field shows.
    return this.isFloat ? Number(text) : formatNumber(text, 0, 0);
  }
}

/** Number keyboards on phones only offer a decimal point. Users with a decimal comma get the full keyboard. */
function chooseNumberInput(): string {
  const { ios, android } = app.platform;
  const { decimalSeparator } = completeNumberFormat(getUserNumberFormat());
  if (decimalSeparator !== '.' || !(ios || android)) return 'text';
  return ios ? 'number' : 'tel';
}
