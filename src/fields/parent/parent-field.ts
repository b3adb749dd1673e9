import { TarvoField } from '../base/tarvo-field';
import { type ListText, toPlainText } from '../list-text';
import { buildRecordLink } from '../relate/record-link';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    parent: typeof ParentField;
  }
}

/** The name of a related record, which can be of one of several modules. */
export class ParentField extends TarvoField {
  static override listText?: ListText = toPlainText;
  /** Leads to the related record's screen. */
  link: string | null = null;

  override onBeforeRender(): void {
    super.onBeforeRender();
    const { id_name = 'parent_id', type_name = 'parent_type' } = this.def;
    this.link = buildRecordLink(String(this.model?.get(type_name) ?? ''), this.model?.get(id_name));
  }
}
