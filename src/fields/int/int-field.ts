import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';
import { formatFieldNumber } from './number-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    int: typeof IntField;
  }
}

/** A whole number. */
export class IntField extends TarvoField {
  static override listText?: ListText = (value, field) => String(formatFieldNumber(value, field));
  /** The field takes decimals. */
  isFloat = false;

  override format(value: unknown): unknown {
    return formatFieldNumber(value, this.def, this.isFloat);
  }
}
