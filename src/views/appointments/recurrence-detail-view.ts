import type { ViewField } from '../../framework/metadata/metadata-types';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { toRule } from './recurrence-rule';
import { getVisibleRepeatFields } from './visible-repeat-fields';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'recurrence-detail': typeof RecurrenceDetailView;
  }
}

/** The recurrence of a call or meeting, read-only. Its context contains a copy of the record and the fields to show. */
export class RecurrenceDetailView extends StaticView {
  override _stringType = 'recurrence-detail';
  override className = 'view__recurrence scroll';
  override _bodyScroll = true;

  override initialize(options: TarvoViewOptions): void {
    options.meta = { action: 'disabled' };
    super.initialize(options);
    this.model?.set(toRule(this.model.attributes));
  }

  override getDisplayFields(): ViewField[] {
    const fields: unknown = this.context.get('recurrenceFields');
    return Array.isArray(fields) ? fields : [];
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.manageFields();
  }

  /** Shows the fields that the rule needs. */
  manageFields(): void {
    const names = this.getVisibleFieldsNames();
    for (const field of this.fields.values()) {
      if (names.includes(field.name)) field.show();
      else field.hide();
    }
  }

  getVisibleFieldsNames(): string[] {
    return getVisibleRepeatFields(this.model?.attributes ?? {});
  }
}
