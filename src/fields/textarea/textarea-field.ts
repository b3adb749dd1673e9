import { TarvoField } from '../base/tarvo-field';
import { type ListText, toPlainText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    textarea: typeof TextareaField;
  }
}

/** A text of several lines. */
export class TextareaField extends TarvoField {
  static override listText?: ListText = toPlainText;
  override fieldTag = 'textarea';
}
