import { mapValues, merge, pick } from 'lodash-es';
import { toChoices } from '../../fields/enum/choices';
import { EnumField } from '../../fields/enum/enum-field';
import { RepeatFieldNames } from '../../fields/recurrence/repeat-fields';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { ValidationTask } from '../../framework/records/bean-validation';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { RecurrenceDetailView } from './recurrence-detail-view';
import { checkRule, completeRule, isRepeating, toRecordValues } from './recurrence-rule';
import { getSelectors } from './visible-repeat-fields';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'recurrence-edit': typeof RecurrenceEditView;
  }
}

const { TYPE, SELECTOR, REPEAT } = RepeatFieldNames;

/**
 * Edits the recurrence of a call or meeting in a copy of the record. The record gets the whole rule when the user is
 * done.
 */
export class RecurrenceEditView extends RecurrenceDetailView {
  override _stringType = 'recurrence-edit';
  override fallbackFieldTemplate = 'edit';

  override initialize(options: TarvoViewOptions): void {
    super.initialize(options);
    this.action = 'edit';
    this.model?.addValidationTask('recurrence', this.#checkRule);
  }

  override isEditView(): boolean {
    return true;
  }

  override bindDataChange(): void {
    super.bindDataChange();
    const deciding = [TYPE, SELECTOR, REPEAT].map((name) => `change:${name}`).join(' ');
    if (this.model) this.listenTo(this.model, deciding, this.manageFields);
  }

  override manageFields(): void {
    const { model } = this;
    if (!model) return;
    this.#offerSelectors();
    model.set(completeRule(model.attributes));
    super.manageFields();
  }

  /** Not every type of rule can list days. */
  #offerSelectors(): void {
    const field = this.getField(SELECTOR);
    if (!(field instanceof EnumField)) return;
    const selectors = getSelectors(this.model?.get(TYPE));
    field.items = Object.fromEntries(toChoices(field.def.options).filter(([key]) => selectors.includes(key)));
    field.render();
  }

  readonly #checkRule: ValidationTask = (fields, errors, next) => {
    const found = mapValues(checkRule(this.model?.attributes ?? {}), (broken) =>
      mapValues(broken, (detail) => (typeof detail === 'string' ? app.lang.get(detail) : detail)),
    );
    next(null, fields, merge(errors, found));
  };

  onHeaderSaveClick(): boolean {
    this.save();
    return true;
  }

  /** An existing series must keep a rule. Without one, it would turn into many single events. */
  async save(): Promise<void> {
    const { model, context } = this;
    const record = context.get('parentModel');
    if (!model || !record) return;
    if (isRepeating(model.attributes)) {
      app.syncAlertManager.showOverlay();
      const isValid = await model.doValidateAsync(this.#getRules());
      app.syncAlertManager.hideOverlay();
      if (!isValid) return;
    }
    if (isRepeating(model.attributes) || record.isNew()) record.set(toRecordValues(model.attributes));
    app.controller.goBack();
  }

  #getRules(): Record<string, FieldDefinition> {
    const rules = this.displayFields.map((field) => [field.name, { name: '', ...field }]);
    return pick(Object.fromEntries(rules), this.getVisibleFieldsNames());
  }
}
