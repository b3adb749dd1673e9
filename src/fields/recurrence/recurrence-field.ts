import { TarvoField } from '../base/tarvo-field';
import { getOptionText } from '../enum/option-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    recurrence: typeof RecurrenceField;
  }
}

/** How a call or meeting repeats; the rule is kept in several fields of the record. */
export class RecurrenceField extends TarvoField {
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
}
