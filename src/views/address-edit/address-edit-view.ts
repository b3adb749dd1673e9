import { pick } from 'lodash-es';
import { app } from '../../framework/app';
import { FieldStates, followRules } from '../../framework/components/field-states';
import type { FieldDefinition, ViewField } from '../../framework/metadata/metadata-types';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';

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

  override initialize(options: TarvoViewOptions): void {
    // The validation rules recognize an edit screen by this name.
    options.name = 'edit';
    options.meta = { ...app.metadata.getView(options.module, 'edit'), panels: [], action: 'edit' };
    super.initialize(options);
    const { fieldStates } = options.data ?? {};
    if (fieldStates instanceof FieldStates) this.fieldStates = fieldStates;
  }

  override isEditView(): boolean {
    return true;
  }

  override getDisplayFields(): ViewField[] {
    const fields: unknown = this.context.get('addressFields');
    return Array.isArray(fields) ? fields : [];
  }

  get addressFieldsNames(): string[] {
    return this.displayFields.flatMap(({ name }) => name ?? []);
  }

  onHeaderSaveClick(): boolean {
    this.save();
    return true;
  }

  async save(): Promise<void> {
    const { model, context, addressFieldsNames: names } = this;
    app.syncAlertManager.showOverlay();
    const isValid = await model?.doValidateAsync(this.#getRules());
    app.syncAlertManager.hideOverlay();
    if (!isValid || !model) return;
    context.get('parentModel')?.set(pick(model.attributes, names));
    app.controller.goBack();
  }

  #getRules(): Record<string, FieldDefinition> {
    const { model } = this;
    const fields = this.displayFields.flatMap(({ name = '', required }) =>
      followRules({ ...model?.getFieldDefinition(name), name, required }, this.getFieldState(model, name)),
    );
    return Object.fromEntries(fields.map((field) => [field.name, field]));
  }
}
