import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { Context } from '../../framework/records/context';
import { TarvoField } from '../base/tarvo-field';
import { getOptionText } from '../enum/option-text';
import { getRepeatFields } from './repeat-fields';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    recurrence: typeof RecurrenceField;
  }
}

/** How a call or meeting repeats; the rule is kept in several fields of the record. */
export class RecurrenceField extends TarvoField {
  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .recurrence__open': this.onClick, ...own });
  }

  override bindDataChange(): void {
    this.listenTo(this.model, 'change:repeat_type', this.render);
  }

  override isValueEmpty(): boolean {
    const type = this.model.get('repeat_type');
    return !type || type === 'none';
  }

  override getFormattedValue(): unknown {
    const field = this.model.getFieldDefinition('repeat_type');
    return this.isValueEmpty() ? '' : getOptionText(this.model.get('repeat_type'), { ...field });
  }

  /** Shows the whole rule on a screen of its own. */
  onClick(): void {
    const { module = '', label: title } = this;
    const view = app.componentRegistry.getViewClass('recurrence-detail');
    if (!view) return;
    const context = new Context({
      module,
      model: app.data.createBean(module, this.model.attributes),
      collection: app.data.createBeanCollection(module),
      recurrenceFields: getRepeatFields(module),
      skipFetch: true,
    });
    app.controller.loadScreen({ view, context, isDynamic: true, headerConfig: { title, cancel: true } });
  }
}
