import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { parseDisplayDefault } from '../../framework/format/display-default';
import type { Attributes } from '../../framework/records/model';
import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';
import { formatDay, readDate, toDay } from './date-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    date: typeof DateField;
  }
}

/** A day without a time. Uses the phone's native date input, which shows days in the phone's format. */
export class DateField extends TarvoField {
  static override listText?: ListText = formatDay;
  override fieldTag = 'input:not([type="checkbox"])';

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .clear-button': this.onClear, 'focusout input': this.onBlur, ...own });
  }

  override onBeforeRender(): void {
    this.setDefaultValue();
    super.onBeforeRender();
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.toggleControls();
  }

  /** Sets the default of a new record, such as "+1 week". It stays empty once the user clears it. */
  setDefaultValue(): void {
    const { display_default } = this.def;
    if (!display_default || !this.context.isCreate() || this.model.has(this.name)) return;
    const date = parseDisplayDefault(String(display_default));
    if (date instanceof Date) this.model.set(this.name, this.toRecordValue(date), { silent: true });
  }

  protected toRecordValue(date: Date): string {
    return toDay(date);
  }

  override isValueEmpty(): boolean {
    return !readDate(this.model?.get(this.name));
  }

  /** Shows or hides the placeholder and the clear button. */
  toggleControls(): void {
    const isEmpty = this.isValueEmpty();
    this.$(this.fieldTag).toggleClass('empty', isEmpty).parent().toggleClass('not-empty', !isEmpty);
    this.updatePlaceholder();
  }

  /**
   * An iPhone fires a change event at every turn of its wheels, so the value is read when the user leaves the input.
   */
  override bindDomChange(): void {
    const event = app.platform.ios && app.platform.phone ? 'blur' : 'change';
    this.$(this.fieldTag).on(`${event}.input${this.cid}`, () => this.handleValueChange());
  }

  /** Saves the entered value to the record. Doesn't redraw the input, because the user may still be typing. */
  handleValueChange(): void {
    const value = this.#isHalfEntered() ? undefined : this.readInputs();
    if (value === undefined) return;
    this.model.set(this.name, value, { disableRenderForContext: this.view });
    this.toggleControls();
  }

  override readInput(): Attributes {
    return this.#isHalfEntered() ? {} : { [this.name]: String(this.$(this.fieldTag).val()) };
  }

  /** Reads the inputs in the record's format. Returns nothing if they match the current value. */
  protected readInputs(): string | undefined {
    const day = String(this.$(this.fieldTag).val());
    return day === this.getFormattedValue() ? undefined : day;
  }

  /**
   * Whether the input holds an invalid or incomplete day. Someone who types 2026 passes the year 20. In Safari's engine,
   * the selector ":invalid" also finds an input that was just cleared.
   */
  #isHalfEntered(): boolean {
    return [...this.el.querySelectorAll('input')].some(({ validity }) => !validity.valid);
  }

  onBlur(): void {
    if (this.#isHalfEntered()) this.render();
  }

  /** The record may not have the day yet. */
  onClear(): boolean {
    this.$(this.fieldTag).val('');
    this.handleValueChange();
    this.toggleControls();
    return false;
  }

  override format(value: unknown): unknown {
    if (!this.isInput) return formatDay(value);
    const date = readDate(value);
    return date ? toDay(date) : '';
  }
}
