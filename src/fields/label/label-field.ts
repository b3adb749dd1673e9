import { TarvoField } from '../base/tarvo-field';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    label: typeof LabelField;
  }
}

/** A caption. With the class "label_<name>" it is only there while the record has a value of that name. */
export class LabelField extends TarvoField {
  override onAfterRender(): void {
    super.onAfterRender();
    const [, name] = /\blabel_(\S+)/.exec(this.getFieldElement().prop('className')) ?? [];
    if (!name) return;
    const value = this.model.get(name) ?? false;
    this.getFieldElement().toggle(value !== false);
  }
}
