import { TarvoField } from '../base/tarvo-field';
import { type ListText, toPlainText } from '../list-text';

/** The name of a document. Older documents store it in another field. */
export class DocumentNameField extends TarvoField {
  static override listText?: ListText = (value, _field, record) =>
    toPlainText(value || record.get('document_name'), _field, record);

  override format(value: unknown): unknown {
    return value || this.model.get('document_name') || '';
  }
}
