import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';
import { getOptionText } from './option-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    enum: typeof EnumField;
  }
}

/** One of the options of a list. */
export class EnumField extends TarvoField {
  static override listText?: ListText = getOptionText;

  override format(value: unknown): unknown {
    return getOptionText(value, this.def);
  }
}
