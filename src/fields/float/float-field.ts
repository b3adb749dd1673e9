import { toDecimal } from '../../framework/utils/decimals';
import { IntField } from '../int/int-field';
import { formatFieldNumber } from '../int/number-text';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    float: typeof FloatField;
  }
}

/** A decimal number. A record keeps one with more decimals than the field shows until the user types another. */
export class FloatField extends IntField {
  static override listText?: ListText = (value, field) =>
    String(formatFieldNumber(value, field, { isFloat: true }));
  override isFloat = true;

  override unformat(value: unknown): unknown {
    const number = super.unformat(value);
    return toDecimal(number) ? Number(number) : number;
  }
}
