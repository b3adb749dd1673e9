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

/** How a call or meeting repeats. The record stores the rule in several fields. */
export class RecurrenceField extends TarvoField {
  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .recurrence__open, .field': this.onClick, ...own });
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

  override getPlaceholderText(): string {
    return app.lang.get('LBL_RECURRENCE_ADD', this.module);
  }

  /** An existing single event can't be turned into a series. */
  get showOnEdit(): boolean {
    return this.context.isCreate() || !this.isValueEmpty();
  }

  /**
   * Opens the rule on a separate screen. The user can edit it for a new record and for a whole series, but not for a
   * single event of a series.
   */
  async onClick(): Promise<void> {
    if (this.isDisabled()) return;
    const { module = '', label: title, model: parentModel } = this;
    const isOpen = this.isEdit && (this.context.isCreate() || this.context.get('isParentRecurrence'));
    const view = await app.areas.loadViewForUser(isOpen ? 'recurrence-edit' : 'recurrence-detail');
    if (!view) return;
    const context = new Context({
      module,
      parentModel,
      model: app.data.createBean(module, parentModel.attributes),
      collection: app.data.createBeanCollection(module),
      recurrenceFields: getRepeatFields(module),
      skipFetch: true,
    });
    const save = isOpen ? { save: true, saveLabel: 'LBL_DONE_BUTTON_LABEL' } : {};
    app.controller.loadScreen({
      view,
      context,
      isDynamic: true,
      headerConfig: { title, cancel: true, ...save },
    });
  }
}
