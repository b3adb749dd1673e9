import { TarvoField } from '../base/tarvo-field';
import { type ListText, toPlainText } from '../list-text';
import { buildRecordLink } from './record-link';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    relate: typeof RelateField;
  }
}

/** The name of a related record. */
export class RelateField extends TarvoField {
  static override listText?: ListText = toPlainText;
  /** Leads to the related record's screen. */
  link: string | null = null;

  override onBeforeRender(): void {
    super.onBeforeRender();
    const { module = '', id_name = '' } = this.def;
    this.link = buildRecordLink(module, this.model?.get(id_name), this.context.get('module'));
  }
}
