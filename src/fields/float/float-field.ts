import { IntField } from '../int/int-field';
import { formatFieldNumber } from '../int/number-text';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    float: typeof FloatField;
  }
}

/** A decimal number. Only the displayed number is rounded. The record keeps its exact value. */
export class FloatField extends IntField {
  static override listText?: ListText = (value, field) =>
    String(formatFieldNumber(value, field, { isFloat: true }));
  override isFloat = true;
}
