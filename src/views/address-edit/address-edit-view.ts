import { pick } from 'lodash-es';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { app } from '../../framework/app';
import { FieldStates, followRules } from '../../framework/components/field-states';
import type { FieldDefinition, ViewField } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { discardUnasked } from '../drafts/leave-guard';
import { EditedValues } from '../edit/edited-values';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'address-edit': typeof AddressEditView;
  }
}

/** Edits an address in a copy of the record. The record gets all changes at once when the user is done. */
export class AddressEditView extends StaticView {
  override _stringType = 'address-edit';
  override template = 'address-edit';
  override className = 'edit-address scroll';
  override fallbackFieldTemplate = 'edit';
  override _bodyScroll = true;
  override plugins = ['KorvelLogic'];
  readonly #edited = new EditedValues(this);
  readonly askToDiscard = discardUnasked;

  override initialize(options: TarvoViewOptions): void {
    // The validation rules recognize an edit screen by this name.
    options.name = 'edit';
    options.meta = { ...app.metadata.getView(options.module, 'edit'), panels: [], action: 'edit' };
    super.initialize(options);
    const { fieldStates } = options.data ?? {};
    if (fieldStates instanceof FieldStates) this.fieldStates = fieldStates;
    this.#edited.begin();
  }

  override isEditView(): boolean {
    return true;
  }

  override getDisplayFields(): ViewField[] {
    const fields: unknown = this.context.get('addressFields');
    // The street is short enough to be edited here.
    const adjust = (field: ViewField) => (field.type === 'textarea' ? { ...field, type: 'street' } : field);
    return Array.isArray(fields) ? fields.map(adjust) : [];
  }

  get addressFieldsNames(): string[] {
    return this.displayFields.flatMap(({ name }) => name ?? []);
  }

  getValues(): Attributes {
    return pick(this.model?.attributes, this.addressFieldsNames);
  }

  onHeaderSaveClick(): boolean {
    this.save();
    return true;
  }

  async save(): Promise<void> {
    app.syncAlertManager.showOverlay();
    const isValid = await this.model?.doValidateAsync(this.#getRules());
    app.syncAlertManager.hideOverlay();
    if (!isValid) return;
    this.#edited.keepChanges();
    app.controller.goBack();
  }

  onBeforeLeave(question: LeaveQuestion): void {
    this.#edited.leaveGuard.answer(question);
  }

  #getRules(): Record<string, FieldDefinition> {
    const { model } = this;
    const fields = this.displayFields.flatMap(({ name = '', required }) =>
      followRules({ ...model?.getFieldDefinition(name), name, required }, this.getFieldState(model, name)),
    );
    return Object.fromEntries(fields.map((field) => [field.name, field]));
  }
}
