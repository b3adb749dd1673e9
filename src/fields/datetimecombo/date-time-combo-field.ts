import { isEqual } from 'lodash-es';
import type { Attributes } from '../../framework/records/model';
import { DateField } from '../date/date-field';
import { formatMoment, getDateFormat, getTimeFormat } from '../date/date-text';
import type { ListText } from '../list-text';
import { completeDayAndTime, type DayAndTime, toDayAndTime, toMoment } from './day-and-time';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    datetimecombo: typeof DateTimeComboField;
  }
}

/** A date and a time, each with its own input. */
export class DateTimeComboField extends DateField {
  static override listText?: ListText = formatMoment;
  /** The values in the inputs. */
  values: DayAndTime = toDayAndTime('');

  /** The user's formats for dates, for times, and for both together. */
  static get dateFormat(): string {
    return getDateFormat();
  }

  static get timeFormat(): string {
    return getTimeFormat();
  }

  static get tsFormat(): string {
    return `${getDateFormat()} ${getTimeFormat()}`;
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    this.values = toDayAndTime(this.model.get(this.name));
  }

  /** Other fields follow a time, such as the end of a meeting. The user has to see that before saving. */
  override bindDomChange(): void {
    this.$(this.fieldTag).on(`change.input${this.cid}`, () => this.handleValueChange());
  }

  /** The record has the time already. */
  override readInput(): Attributes {
    return {};
  }

  protected override readInputs(): string | undefined {
    const entered = { date: String(this.#day.val()), time: String(this.#time.val()) };
    // The record's value can be more precise than the inputs.
    if (isEqual(entered, this.values)) return undefined;
    this.#show(completeDayAndTime(entered, this.values));
    return toMoment(this.values);
  }

  /**
   * When the clocks go forward, a time in the missing hour is stored as a later one. Only shows that afterwards, because
   * someone who types another time can pass the missing hour.
   */
  override onBlur(): void {
    super.onBlur();
    const stored = toDayAndTime(this.model.get(this.name));
    if (!isEqual(this.values, stored)) this.#show(stored);
  }

  #show(values: DayAndTime): void {
    this.values = values;
    this.#day.val(values.date);
    this.#time.val(values.time);
  }

  get #day() {
    return this.$('[data-type="date"]');
  }

  get #time() {
    return this.$('[data-type="time"]');
  }

  protected override toRecordValue(date: Date): string {
    return toMoment(toDayAndTime(date.toISOString()));
  }

  override format(value: unknown): unknown {
    return formatMoment(value);
  }
}
