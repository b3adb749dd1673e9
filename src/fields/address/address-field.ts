import { compact } from 'lodash-es';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { Field } from '../../framework/components/field';
import type { FieldSettings } from '../../framework/components/field-settings';
import { followRules } from '../../framework/components/field-states';
import { toViewField } from '../../framework/components/panel-fields';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import { Context } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { deepCopy } from '../../framework/utils';
import { TarvoView } from '../../ui/tarvo-view';
import { TarvoField } from '../base/tarvo-field';
import { getValidationMessages, showMessages } from '../base/validation-messages';
import type { ListText } from '../list-text';
import { joinAddress, joinLine } from './address-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    address: typeof AddressField;
  }
}

/** A postal address, stored in several fields of the record. On a form, the user edits them on a separate screen. */
export class AddressField extends TarvoField {
  static override listText?: ListText = (_value, { fields }, record) => joinLine(record, getNames(fields));

  static override isErased(record: TarvoBean, { fields }: FieldSettings): boolean {
    const names = getNames(fields);
    const isAnyErased = names.some((name) => TarvoField.isErased(record, { name }));
    return isAnyErased && !names.some((name) => record.get(name));
  }

  override cacheDisabled = true;
  /** Placeholders for the line fields while the editor is closed. */
  readonly #stands = new Map<string, Field>();
  #editor?: TarvoView;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .field': this.onEditClick,
      'click .field-detail__value': this.onAddressClick,
      'longTap .field-detail': this.onLongTap,
      ...own,
    });
  }

  /** The names of the fields that hold the address lines. */
  get subfields(): string[] {
    return getNames(this.def.fields);
  }

  override getFormattedValue(): unknown {
    return joinAddress(this.model, getNames(this.view.getShownMembers(this.model, this.def.fields)));
  }

  override bindDataChange(): void {
    if (!this.model) return;
    const changes = this.subfields.map((name) => `change:${name}`);
    this.listenTo(this.model, changes.join(' '), this.render);
    this.listenTo(this.model, `acl:change:${this.subfields[0]}`, this.handleAclChange);
    this.listenTo(this.model, 'error:validation', this.#showErrors);
  }

  override isValueEmpty(): boolean {
    return !this.getFormattedValue();
  }

  override isRequired(): boolean {
    return this.#getEditedFields()
      .flatMap((field) => followRules(field, this.view.getFieldState(this.model, field.name ?? '')))
      .some(({ required }) => required);
  }

  /** All lines of an address have the same access rights, so it checks only the first. */
  override _checkAccessToAction(action: string): boolean {
    const [first = this.name] = this.subfields;
    return app.acl.hasAccessToModel(action, this.model, first);
  }

  /** Shows each validation error with the name of its line. */
  #showErrors(errors: ValidationErrors): void {
    const messages = this.subfields.flatMap((name) => {
      const label = app.lang.get(this.model.getFieldDefinition(name)?.vname ?? name, this.module);
      return getValidationMessages(errors[name] ?? {}).map((message) => `${label} : ${message}`);
    });
    showMessages(this.$el, messages);
  }

  // The address lines as fields

  /** Returns the field of a line: the one in the editor, or a placeholder that can be made required or disabled. */
  getSubfield(name: string): Field | undefined {
    if (this.#editor && !this.#editor.disposed) return this.#editor.getField(name);
    const def = this.def.fields?.map(toViewField).find((field) => field.name === name);
    if (!def || this.#stands.has(name)) return this.#stands.get(name);
    const { view, model } = this;
    const field = app.view.createField({ view, model, def, viewDefs: def, nested: true });
    this.listenTo(field, 'field:after:render', this.render);
    this.#stands.set(name, field);
    return field;
  }

  /** The line definitions for the editor, which applies the server's rules itself. */
  #getEditedFields(): ViewField[] {
    return (this.def.fields ?? []).map(toViewField).map((field) => {
      const { name = '' } = field;
      const stand = this.#stands.get(name);
      const definition = { ...this.model.getFieldDefinition(name), ...field, ...stand?.def };
      const { isLocked } = this.view.getFieldState(this.model, name);
      const isFixed = Boolean(stand?.isDisabled() && !isLocked);
      const required = !isFixed && Boolean(definition.required);
      return { ...definition, view: 'edit', required, readonly: isFixed || definition.readonly };
    });
  }

  async onEditClick(): Promise<void> {
    if (this.isDisabled()) return;
    const { model: parentModel, module = '', label: title } = this;
    const view = await app.areas.loadViewForUser('address-edit');
    if (!view || this.disposed) return;
    const model = app.data.createBean(module, deepCopy(parentModel.attributes));
    const { fieldStates } = this.view;
    fieldStates?.copy(parentModel, model);
    const context = new Context({
      module,
      parentModel,
      model,
      create: parentModel.isNew(),
      collection: app.data.createBeanCollection(module),
      editedFieldName: title,
      addressFields: this.#getEditedFields(),
      skipFetch: true,
    });
    const headerConfig = { title, save: true, saveLabel: 'LBL_DONE_BUTTON_LABEL', cancel: true };
    const data = { fieldStates };
    const [editor] = app.controller.loadScreen({ view, context, isDynamic: true, headerConfig, data });
    if (editor instanceof TarvoView) this.#editor = editor;
  }

  // Called by the record's screen

  get #maps() {
    return app.supportedFeatures.maps ? app.tarvo.maps : undefined;
  }

  onAddressClick(): void {
    if (this.isValueEmpty()) return;
    const { model, label } = this;
    if (this.#maps) {
      this.#maps.openMap({ model, addressFieldGroup: label }, 'map');
      return;
    }
    const fields = this.subfields.flatMap((name) => model.getFieldDefinition(name) ?? []);
    app.deviceServices.openAddress({ addresses: model.getAddresses({ [this.name]: fields }) });
  }

  /** Consumes the touch so that lifting the finger doesn't open anything. */
  onLongTap(event: JQuery.TriggeredEvent): void {
    if (this.isValueEmpty()) return;
    event.preventDefault();
    app.deviceServices.copyToClipboard(String(this.getFormattedValue()));
  }

  override dispose(): void {
    for (const field of this.#stands.values()) field.dispose();
    super.dispose();
  }
}

function getNames(fields: (string | { name?: string })[] = []): string[] {
  return compact(fields.map((field) => toViewField(field).name));
}
