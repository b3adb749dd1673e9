import Handlebars from 'handlebars/runtime';
import { app } from '../../framework/app';
import type { Field } from '../../framework/components/field';
import { toViewField } from '../../framework/components/panel-fields';
import { TarvoField } from '../base/tarvo-field';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    fieldset: typeof FieldsetField;
  }
}

/**
 * Several fields of a record that belong together. The horizontal ones stand side by side in an element of their own,
 * all others in the view as if they were alone.
 */
export class FieldsetField extends TarvoField {
  /** The members, made when the view asks for their places. */
  fields: Field[] = [];
  /** Their places, where the fieldset has an element of its own. */
  subfields: Handlebars.SafeString | string = '';

  override getPlaceholder(): Handlebars.SafeString {
    const { view, model, options } = this;
    if (!this.fields.length) {
      this.fields = (this.def.fields ?? []).map(toViewField).map((def) => {
        return app.view.createField({ view, model, def, viewDefs: def, viewName: options.viewName });
      });
    }
    const places = new Handlebars.SafeString(this.fields.map((field) => field.getPlaceholder()).join(''));
    if (this.def.orientation !== 'horizontal') return places;
    this.subfields = places;
    return super.getPlaceholder();
  }

  /** To draw it anew would take the members out of the page. */
  protected override _render(): void {
    if (this.template === app.template.empty) super._render();
  }
}
