import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { parseDisplayDefault } from '../../framework/format/display-default';
import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';
import { formatDay, readDate, toDay } from './date-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    date: typeof DateField;
  }
}

/** A day, without a time. The phone's own input takes it, which shows days in the phone's format. */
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

  /** A new record starts with the day that the definition asks for, such as "+1 week"; once cleared it stays empty. */
  setDefaultValue(): void {
    const { display_default } = this.def;
    if (!display_default || !this.context.isCreate() || this.model.has(this.name)) return;
    const date = parseDisplayDefault(String(display_default));
    if (date instanceof Date) this.model.set(this.name, this.toRecordValue(date), { silent: true });
  }

  protected toRecordValue(date: Date): string {
    return toDay(date);
  }

  /** Shows the hint and the clear button as the value asks for them. */
  toggleControls(): void {
    const isEmpty = this.isValueEmpty();
    this.$(this.fieldTag).toggleClass('empty', isEmpty).parent().toggleClass('not-empty', !isEmpty);
    this.updatePlaceholder();
  }

  /** An iPhone reports a change at every turn of its wheels; there the value counts when the user is done. */
  override bindDomChange(): void {
    const event = app.platform.ios && app.platform.phone ? 'blur' : 'change';
    this.$(this.fieldTag).on(`${event}.input${this.cid}`, () => this.handleValueChange());
  }

  /** Takes over what the user has entered. The input stays as it is: it may still be in use. */
  handleValueChange(): void {
    const value = this.#isHalfEntered() ? undefined : this.readInputs();
    if (value === undefined) return;
    this.model.set(this.name, value, { disableRenderForContext: this.view });
    this.toggleControls();
  }

  /** What the inputs say, in the form in which the record keeps it; nothing when they say what it has. */
  protected readInputs(): string | undefined {
    const day = String(this.$(this.fieldTag).val());
    return day === this.getFormattedValue() ? undefined : day;
  }

  /** Whether the inputs show a day that doesn't exist, or only a part of one: the year 20 is on the way to 2026. */
  #isHalfEntered(): boolean {
    return this.$('input:invalid').length > 0;
  }

  onBlur(): void {
    if (this.#isHalfEntered()) this.render();
  }

  onClear(): boolean {
    this.model.set(this.name, '');
    return false;
  }

  override format(value: unknown): unknown {
    if (!this.isInput) return formatDay(value);
    const date = readDate(value);
    return date ? toDay(date) : '';
  }
}
