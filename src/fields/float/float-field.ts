import { IntField } from '../int/int-field';
import { formatFieldNumber } from '../int/number-text';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    float: typeof FloatField;
  }
}

/** A number with decimals. Showing it rounds it for the eye only: the record keeps its value. */
export class FloatField extends IntField {
  static override listText?: ListText = (value, field) =>
    String(formatFieldNumber(value, field, { isFloat: true }));
  override isFloat = true;
}
