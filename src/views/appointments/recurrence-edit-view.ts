/*
 * Lets the user edit a recurrence rule and hands it on as record values. The parent class turns
 * the record's values into a rule and shows the fields that it needs; here each change of a
 * deciding field first completes the rule and then refreshes the fields. Saving validates the
 * visible fields of a repeating rule, keeps the changes and goes back. What is handed on comes
 * from getValues, which converts the rule and resets the values it doesn't use.
 */
import { pick } from 'lodash-es';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { toChoices } from '../../fields/enum/choices';
import { EnumField } from '../../fields/enum/enum-field';
import { RepeatFieldNames } from '../../fields/recurrence/repeat-fields';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { discardUnasked } from '../drafts/leave-guard';
import { EditedValues } from '../edit/edited-values';
import { RecurrenceDetailView } from './recurrence-detail-view';
import { completeRule, isRepeating, toRecordValues } from './recurrence-rule';
import { validateRule } from './validate-rule';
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
  readonly #edited = new EditedValues(this);
  readonly askToDiscard = discardUnasked;

  override initialize(options: TarvoViewOptions): void {
    super.initialize(options);
    this.action = 'edit';
    // The rule is read through a function, so each validation sees the current values.
    if (this.model) validateRule(this.model, () => this.model?.attributes ?? {});
    this.#edited.begin();
  }

  override isEditView(): boolean {
    return true;
  }

  override bindDataChange(): void {
    super.bindDataChange();
    // These three decide which fields are visible. Completing a rule can change the selector and
    // so call manageFields again; that call finds a valid selector, which ends the loop.
    const deciding = [TYPE, SELECTOR, REPEAT].map((name) => `change:${name}`).join(' ');
    if (this.model) this.listenTo(this.model, deciding, this.manageFields);
  }

  override manageFields(): void {
    const { model } = this;
    if (!model) return;
    this.#offerSelectors();
    // Must come before the parent's part, which reads the completed rule to choose the visible
    // fields. For example, a yearly rule with "Each" gets "None" first.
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

  onHeaderSaveClick(): boolean {
    this.save();
    return true;
  }

  /** An existing series must keep a rule. Without one, it would turn into many single events. */
  getValues(): Attributes {
    const { attributes = {} } = this.model ?? {};
    // Only a parent record that is new may lose its rule. Without a parent record the rule is kept
    // too.
    const canEnd = Boolean(this.context.get('parentModel')?.isNew());
    return isRepeating(attributes) || canEnd ? toRecordValues(attributes) : {};
  }

  async save(): Promise<void> {
    const { model } = this;
    // A rule that doesn't repeat has nothing to validate and is kept at once.
    if (model && isRepeating(model.attributes)) {
      app.syncAlertManager.showOverlay();
      const isValid = await model.doValidateAsync(this.#getRules());
      app.syncAlertManager.hideOverlay();
      if (!isValid) return;
    }
    this.#edited.keepChanges();
    app.controller.goBack();
  }

  onBeforeLeave(question: LeaveQuestion): void {
    this.#edited.leaveGuard.answer(question);
  }

  #getRules(): Record<string, FieldDefinition> {
    const rules = this.displayFields.map((field) => [field.name, { name: '', ...field }]);
    // Hidden fields are left out, so a required field that the rule doesn't use can't block
    // saving.
    return pick(Object.fromEntries(rules), this.getVisibleFieldsNames());
  }
}
