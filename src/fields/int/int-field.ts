import { isNil } from 'lodash-es';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldOptions } from '../../framework/components/field';
import type { FieldSettings } from '../../framework/components/field-settings';
import { isAwaited, isLeftOut, isSetByServer } from '../../framework/records/known-values';
import { toDecimal } from '../../framework/utils/decimals';
import {
  completeNumberFormat,
  getUserNumberFormat,
  toPlainNumberLocale,
  unformatNumberStringLocale,
} from '../../framework/utils/number-format';
import { formatNumber } from '../../framework/utils/numbers';
import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';
import { countDecimals, formatFieldNumber, nameGap, toInvalidNumber } from './number-text';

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
  /** The keys that an iPhone offers. Empty for all of them. */
  inputMode = '';

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'keypress input[inputmode]': this.onNumericKeyPress,
      'paste input[inputmode]': this.onItemPaste,
      'beforeinput input': this.#typeOverSeparator,
      ...own,
    });
  }

  /** Number keyboards on phones only offer a decimal point. Users with a decimal comma get the full keyboard. */
  override initialize(options: FieldOptions): void {
    super.initialize(options);
    const { decimalSeparator } = completeNumberFormat(getUserNumberFormat());
    if (decimalSeparator !== '.') return;
    // Unlike an input of type "number", these tell where the cursor is.
    if (app.platform.ios) this.inputMode = this.isFloat ? 'decimal' : 'numeric';
    else if (app.platform.android) this.fieldType = 'tel';
  }

  override onAfterRender(): void {
    this.$el.addClass('typed-over');
    super.onAfterRender();
  }

  /** Blocks keys that don't form a valid number. */
  onNumericKeyPress(event: JQuery.KeyPressEvent): boolean {
    const key = toPlainNumberLocale(event.key);
    const { value, selectionStart, selectionEnd }: HTMLInputElement = event.currentTarget;
    if (key !== '.') return (this.isFloat ? /^[\d,]$|.{2}/ : /^\d$|.{2}/).test(key);
    // The point replaces the selected text, and a point directly behind it.
    const behind = toPlainNumberLocale(value.slice(selectionEnd ?? 0)).replace(/^\./, '');
    const rest = toPlainNumberLocale(value.slice(0, selectionStart ?? 0)) + behind;
    if (!this.isFloat || rest.includes('.')) return false;
    if (!rest) document.execCommand('insertText', false, '0');
    return true;
  }

  /**
   * After Enter, "45" reads "45.00" with the cursor behind the 5, and the user can go on with the decimals. A decimal
   * separator replaces the one that follows, so that there is only one.
   */
  #typeOverSeparator(event: JQuery.TriggeredEvent): void {
    const { currentTarget: input, originalEvent } = event;
    const isTyped = originalEvent instanceof InputEvent && !originalEvent.isComposing;
    const { decimalSeparator } = completeNumberFormat(getUserNumberFormat());
    const typed = isTyped && toPlainNumberLocale(originalEvent.data ?? '');
    const isSeparator = typed === decimalSeparator || (typed === ',' && this.inputMode === 'decimal');
    const { value, selectionStart, selectionEnd }: HTMLInputElement = input;
    if (!isSeparator || !value.startsWith(decimalSeparator, selectionEnd ?? 0)) return;
    event.preventDefault();
    input.setSelectionRange(selectionStart, Number(selectionEnd) + 1);
    // Unlike a new value, this counts as typed: the field notices the change.
    document.execCommand('insertText', false, decimalSeparator);
  }

  /** Keeps the number when the user pastes other text. */
  onItemPaste({ originalEvent }: JQuery.TriggeredEvent): boolean {
    const pasted = originalEvent instanceof ClipboardEvent && originalEvent.clipboardData?.getData('text');
    return toDecimal(this.unformat(pasted)) !== undefined;
  }

  /** A result that only the server can calculate isn't missing or removed. The user can enter another one. */
  override getPlaceholderText(): string {
    const isAwaited = this.isInput && this.model && this.#isLeftToServer();
    return isAwaited ? nameGap(Number.NaN) : super.getPlaceholderText();
  }

  #isLeftToServer(): boolean {
    const { model, name } = this;
    const hadValue = !isNil(model.getSynced(name));
    return isSetByServer(model, name) && (hadValue || isLeftOut(model, name) || isAwaited(model, name));
  }

  override format(value: unknown): unknown {
    const { isFloat, isInput } = this;
    return isInput ? this.formatForInput(value) : formatFieldNumber(value, this.def, { isFloat });
  }

  /** The definition that sets the format in the input, where it differs from the user's. */
  protected get inputFormat(): Partial<FieldSettings> {
    return this.def;
  }

  /** Invalid text stays in the input. The record doesn't store it. */
  protected formatForInput(value: unknown): unknown {
    if (Number.isNaN(value)) return this.getInputElement().val();
    return formatFieldNumber(value, this.inputFormat, { isFloat: this.isFloat, isInput: true });
  }

  /** The record stores the number that the field shows. */
  override unformat(value: unknown): unknown {
    const typed = String(value ?? '');
    // An iPhone offers the decimal separator of its region. A comma that can't separate thousands is meant as a point.
    const meant = this.inputMode === 'decimal' ? typed.replace(',', '.') : typed;
    const number = this.readNumber(typed) || this.readNumber(meant);
    return number
      ? formatNumber(number, countDecimals(this.inputFormat, this.isFloat))
      : toInvalidNumber(typed);
  }

  /** Reads a number in the user's format as plain decimal text, which is empty if it isn't one. */
  protected readNumber(text: string): string {
    return unformatNumberStringLocale(text);
  }
}
