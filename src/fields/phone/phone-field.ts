import { TarvoField } from '../base/tarvo-field';
import { type ListText, toPlainText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    phone: typeof PhoneField;
  }
}

/** A phone number. */
export class PhoneField extends TarvoField {
  static override listText?: ListText = toPlainText;
  override direction = 'ltr' as const;
}
