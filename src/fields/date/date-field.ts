import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';
import { formatDay } from './date-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    date: typeof DateField;
  }
}

/** A day, without a time. */
export class DateField extends TarvoField {
  static override listText?: ListText = formatDay;

  override format(value: unknown): unknown {
    return formatDay(value);
  }
}
