import { isEmpty, isString } from 'lodash-es';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { Field } from '../../framework/components/field';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { getLinkFields, getShowableFields } from '../../ui/view-field-lists';
import { RecordView, type RecordViewOptions } from '../record/record-view';
import { describeHiddenErrors, readRefusal, revealFirstError } from './field-errors';
import { copyForDuplicate, fillNewRecord } from './new-record';
import { nameAfterParent, takeFromParent } from './parent-values';

export interface EditViewOptions extends RecordViewOptions {
  /** False: what is entered is checked, but sent by somebody else. */
  serverSync?: boolean;
  /** False for a view that scrolls together with others. */
  hasScrollWrapper?: boolean;
}

/** A field that consists of others. */
interface CompositeField extends Field {
  getSubfield?(name: string): Field | undefined;
}

/** Guests are invited with a new record: of those that one has already a form is not told. */
const INVITATION_FIELDS = ['invitees', 'send_invites'];

/** Alerts that speak of what is entered here. */
const OWN_ALERTS = ['validation_error', 'changes_merged'];

/** The form in which a record is created or changed: which fields it has, and what they start with. */
export class EditFormView extends RecordView {
  declare options: EditViewOptions;
  override _stringType = 'edit';
  override className = 'view__edit';
  override fallbackFieldTemplate = 'edit';
  override _bodyScroll = true;
  hasScrollWrapper = true;
  isCreate = false;
  /** The user may see the record and not change it. */
  isReadOnly = false;
  /** Fields of the link through which the record was opened, such as a contact's role. */
  relationshipFields: ViewField[] = [];
  #isParentTaken = false;

  override initialize(options: EditViewOptions): void {
    if (options.context?.get('duplicate')) this._setDuplicateOptions(options);
    options.context?.get('model')?.set(Object(options.data?.defaultFieldsValues));
    super.initialize(options);
    this.isCreate = this.context.isCreate();
    this.hasScrollWrapper = options.hasScrollWrapper ?? true;
    this.relationshipFields = getLinkFields(this);
    if (!this.model) return;
    if (this.isCreate) fillNewRecord(this.model, 'create');
    this.listenTo(this.model, 'error:validation', this.onValidationError);
    this.trackFormChange(this.model);
  }

  /** Has a new record begin as a copy of the one that the context names. */
  _setDuplicateOptions({ context }: EditViewOptions): void {
    if (context) copyForDuplicate(context);
  }

  override isEditView(): boolean {
    return true;
  }

  override getDataView(): string {
    return 'edit';
  }

  // Fields

  override getDisplayFields(): ViewField[] {
    const omitted = this.context.isCreate() ? [] : INVITATION_FIELDS;
    return getShowableFields(super.getDisplayFields(), this.module)
      .filter(({ name = '' }) => !omitted.includes(name))
      .filter((field) => this.canDisplay(field));
  }

  /** Behind a link the parent is settled: fields that name it are left out. */
  canDisplay({ name, type }: ViewField): boolean {
    const { link, parentModule } = this.context.attributes;
    if (!link || !parentModule) return true;
    const relateFields = app.data.getRelateFields(parentModule, link).map((field) => field.name);
    return type !== 'parent' && !relateFields.includes(name ?? '');
  }

  /** Tells the user why the form has become another one. */
  override setActiveForm(): void {
    const former = this.displayFields;
    super.setActiveForm();
    if (this.displayFields === former || !this._rendered || this.model?.inSync) return;
    const messages = app.lang.get('LBL_DROPDOWN_VIEW_CHANGE_INFO');
    app.alert.show('drop_down_change', { level: 'info', messages, autoClose: true });
  }

  /** The field of that name, also one inside another field. */
  override getField(name: string, model?: TarvoBean): Field | undefined {
    const found = super.getField(name, model);
    if (found) return found;
    const composites: CompositeField[] = [...this.fields.values()];
    return composites.map((field) => field.getSubfield?.(name)).find((field) => field !== undefined);
  }

  /** The fields whose markup an element belongs to. */
  protected getFieldsAround(element: Element | null): Field[] {
    const fields = [...this.fields.values(), ...this.nestedFields.values()];
    return fields.filter(({ el }) => el.contains(element));
  }

  // Drawing

  override onBeforeRender(): void {
    super.onBeforeRender();
    if (this.isCreate) {
      this.action = 'create';
      return;
    }
    this.isReadOnly = !this.model?.hasEditAccess();
    this.action = this.isReadOnly ? 'disabled' : 'edit';
    this.name = this.action;
  }

  /** The user stays at the same place when the fields change. */
  protected override _render(): void {
    const scrollTop = this.$('.scroll').scrollTop() ?? 0;
    const focused = this.getFieldsAround(document.activeElement)[0]?.name;
    super._render();
    this.$('.scroll').scrollTop(scrollTop);
    if (focused) this.getField(focused)?.$('input, select, textarea, button').first().trigger('focus');
  }

  override onAfterRender(): void {
    super.onAfterRender();
    if (this.isCreate && !this.#isParentTaken) this.#takeParent();
  }

  // What a new record has from the one that it is made for

  #takeParent(): void {
    const { link, parentModel, parentModule } = this.context.attributes;
    if (!link || !parentModule || !parentModel?.id) return;
    this.#isParentTaken = true;
    const fill = () => {
      if (!this.disposed) this.fillFromParent(parentModel.attributes, parentModule, link);
    };
    if (parentModel.dataFetched) fill();
    else parentModel.fetch({ success: fill });
  }

  protected fillFromParent(parent: Attributes, parentModule: string, link: string): void {
    if (this.model && !this.context.get('duplicate')) nameAfterParent(this.model, parent);
    const given: object = Object(this.options.data?.defaultFieldsValues);
    const isParentGiven = ['parent_id', 'parent_name', 'parent_type'].every((name) => name in given);
    if (!isParentGiven) this._populateParentInfo(parent, parentModule, link);
  }

  /** Fills a new record from the one that it belongs to. */
  _populateParentInfo(values: Attributes, module: string, link: string): void {
    if (this.model) takeFromParent(this.model, { values, module, link });
  }

  override onDetachFromDom(): void {
    this.dismissAlerts();
    super.onDetachFromDom();
  }

  // What is wrong with the values

  /** Takes away what was said of the values: they are changed or left. */
  protected dismissAlerts(): void {
    for (const key of OWN_ALERTS) app.alert.dismiss(key);
  }

  /** Shows the way to the first wrong value, and says what no field can say. */
  onValidationError(error: ValidationErrors | { responseText: string }): void {
    revealFirstError(this.el);
    const { responseText } = error;
    const others = isString(responseText) ? [responseText] : describeHiddenErrors(this, Object(error));
    const messages = [app.lang.get('ERR_MOBILE_VALIDATION'), ...others];
    app.alert.show('validation_error', { level: 'error', messages, autoClose: true });
  }

  /** Marks the values that the server has refused. */
  showRefusal(error: HttpError): void {
    const refused = readRefusal(this, error);
    for (const [name, broken] of Object.entries(refused)) {
      this.model?.trigger(`error:validation:${name}`, broken);
    }
    this.onValidationError(isEmpty(refused) ? { responseText: error.message } : refused);
  }
}
