import Handlebars from 'handlebars/runtime';
import { app } from '../../framework/app';
import type { Field } from '../../framework/components/field';
import { toViewField } from '../../framework/components/panel-fields';
import type { Attributes } from '../../framework/records/model';
import { TarvoField } from '../base/tarvo-field';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    fieldset: typeof FieldsetField;
  }
}

/**
 * A group of related fields. Horizontal ones share an element and stand side by side. All others appear in the view as
 * if they were separate fields.
 */
export class FieldsetField extends TarvoField {
  /** The member fields, created when the view asks for their placeholders. */
  fields: Field[] = [];
  /** The placeholders of the members, if the fieldset has its own element. */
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

  /** The controls belong to the members, which store their values themselves. */
  override bindDomChange(): void {}

  override readInput(): Attributes {
    return {};
  }

  protected override get isDrawnByView(): boolean {
    return this._render === FieldsetField.prototype._render;
  }

  /** Skips the redraw, which would remove the members from the page. */
  protected override _render(): void {
    if (this.template === app.template.empty) super._render();
  }
}
