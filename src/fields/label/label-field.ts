import { TarvoField } from '../base/tarvo-field';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    label: typeof LabelField;
  }
}

/** A heading. With the class "label_<name>", it only shows while the record has a value in that field. */
export class LabelField extends TarvoField {
  get #followed(): string | undefined {
    return /\blabel_(\S+)/.exec(String(this.def.css_class ?? ''))?.[1];
  }

  override bindDataChange(): void {
    if (this.model && this.#followed) this.listenTo(this.model, `change:${this.#followed}`, this.render);
  }

  override onAfterRender(): void {
    super.onAfterRender();
    if (!this.#followed) return;
    const value: unknown = this.model.get(this.#followed) ?? false;
    this.getFieldElement().toggle(value !== false && !Number.isNaN(value));
  }
}
