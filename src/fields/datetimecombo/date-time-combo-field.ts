import { DateField } from '../date/date-field';
import { formatMoment, formatRecent } from '../date/date-text';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    datetimecombo: typeof DateTimeComboField;
  }
}

/** Written by the server whenever a record is made or changed. */
const HISTORY = ['date_modified', 'date_entered'];

/** A day with a time. */
export class DateTimeComboField extends DateField {
  static override listText?: ListText = (value, { name }) =>
    HISTORY.includes(name) ? formatRecent(value) : formatMoment(value);

  override format(value: unknown): unknown {
    return formatMoment(value);
  }
}
