import { isEmpty, isNumber, isPlainObject, isString, result } from 'lodash-es';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { getEnteredValue } from '../../framework/components/entered-value';
import { Field, type FieldOptions } from '../../framework/components/field';
import type { FieldSettings } from '../../framework/components/field-settings';
import type { FieldState } from '../../framework/components/field-states';
import { isCalculatedByServer } from '../../framework/metadata/calculated-by-server';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import { isAwaited } from '../../framework/records/known-values';
import type { Attributes } from '../../framework/records/model';
import { isNameErased } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { deepCopy } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import { dropDirectionMarks } from '../../framework/utils/text';
import { addVibration } from '../../ui/dom-vibration';
import { keepFocus } from '../../ui/keep-focus';
import type { TarvoView } from '../../ui/tarvo-view';
import { type ListText, toPlainText } from '../list-text';
import { startCascadingEdit } from './cascading-edit';
import { describeControls, ENTRIES } from './describe-controls';
import { showValidationMessages } from './validation-messages';

/** This field is read-only on every screen. */
const ALWAYS_DISABLED = 'mft_part_num';

/** The base class of all field types in the app. Shows plain text by default. */
export class TarvoField extends Field {
  /**
   * Writes the value in list items, where a component for each value would be too slow. A subclass that only inherits
   * this function may do more than write text, as in an extension, so it is drawn as a component.
   */
  static listText?: ListText = toPlainText;

  /** Whether a value was erased for privacy reasons. Lists use this, too. */
  static isErased(record: TarvoBean, { name, type }: FieldSettings): boolean {
    if (type === 'fullname') return isNameErased(record);
    const erased: unknown = record.get('_erased_fields');
    return Array.isArray(erased) && erased.includes(name);
  }

  declare view: TarvoView;
  /** Focuses the input after each render. */
  autoFocus = false;
  disableSpellCheck = false;
  /** The type of the input on edit screens. It decides which keyboard the phone shows. */
  fieldType = 'text';
  /** The field is on an edit screen. */
  isEdit = false;
  /** The value was erased for privacy reasons. */
  isErased = false;
  /** The placeholder for an empty value. */
  inputHint = '';
  showPlaceholder = false;

  /** When the box is checked, a change also goes to the open revenue line items. */
  isCascade = false;
  cascadeCheckBoxEnabled = false;
  cascadeChecked = false;
  checkboxLabel = '';

  /** The template view that the field was created for, before its value was erased. */
  #viewName = '';
  /** One of the server's rules makes the field read-only. */
  #isLockedByRule = false;

  override initialize(options: FieldOptions): void {
    super.initialize(options);
    const { view, def } = this;
    this.isEdit = view.isEditView() || def.view === 'edit';
    this.autoFocus = Boolean(def.autoFocus ?? this.autoFocus);
    this.disableSpellCheck = Boolean(def.disableSpellCheck ?? this.disableSpellCheck);
    this.#viewName = options.viewName ?? '';
    if (this.#startsDisabled()) this.action = 'disabled';
    startCascadingEdit(this);
  }

  #startsDisabled(): boolean {
    const { readonly, required } = this.def;
    const isFixed = isCalculatedByServer(this.def) || (readonly && !required);
    return this.#isNeverEnabled || (this.isEdit && Boolean(isFixed));
  }

  /** The field is always read-only here, for example because the app can't edit its values. */
  get #isNeverEnabled(): boolean {
    return this.def.name === ALWAYS_DISABLED || (this.isEdit && this.def.view === 'readonly');
  }

  /** Whether the value is in an input, in the format in which the user types it. */
  get isInput(): boolean {
    return !this.isDisabled() && (this.isEdit || this.action === 'edit');
  }

  override delegateEvents(events: DomEvents = result(this, 'events')): this {
    return super.delegateEvents(addVibration(events, this));
  }

  /** Closes the alerts, which would cover what the user types. */
  _onFocus(): void {
    app.alert.dismissAll();
  }

  protected override prepareTemplate(): void {
    this.#followRules();
    this.onBeforeRender();
    super.prepareTemplate();
  }

  protected override fill(markup: string): void {
    keepFocus(
      this.$el,
      () => super.fill(markup),
      (former) => this.findAgain(former),
    );
  }

  /** Finds the replacement of a control after a render. By default, that is the one in the same place. */
  protected findAgain(_former: Element): HTMLElement | undefined {
    return undefined;
  }

  protected override finish(): void {
    super.finish();
    this.getFieldElement().toggleClass('vis_action_hidden', Boolean(this.ruledState.isHidden));
    this.onAfterRender();
    this.trigger('field:after:render');
  }

  /** The state that the server's rules give the field in this view. */
  get ruledState(): FieldState {
    return this.view.getFieldState(this.model, this.name);
  }

  #followRules(): void {
    const { isLocked, options } = this.ruledState;
    if (options) this.def = { ...this.def, options };
    if (isLocked && !this.isDisabled()) {
      this._previousAction = this.action;
      this.action = 'disabled';
      this.#isLockedByRule = true;
    } else if (!isLocked && this.#isLockedByRule) {
      this.action = this._previousAction;
      this.#isLockedByRule = false;
    }
  }

  onBeforeRender(): void {
    if (this.view.name === 'edit' && this.getAccess() && !this.isDisabled()) this.action = 'edit';
    this._updateFieldErased();
  }

  onAfterRender(): void {
    this.$('input').on('focusin', () => this._onFocus());
    this.$('select').on('touchstart', () => this._onFocus());
    const $input = this.getInputElement();
    if (this.isInput && this.isRequired()) this.#tellRequired();
    if (this.disableSpellCheck) $input.attr('spellcheck', 'false');
    if (this.autoFocus) $input.trigger('focus');
  }

  /** Only an empty field shows that it is required, but a screen reader says so in any case. */
  #tellRequired(): void {
    const [hint] = this.$('.placeholder');
    if (!hint) return;
    hint.id = `${this.cid}-hint`;
    describeControls(this.$(ENTRIES), hint.id);
  }

  /** The inputs inside the field. */
  getInputElement(): JQuery {
    return this.$(this.fieldTag);
  }

  // Erased values

  /** Erased values have their own templates, except where the user can enter a new value. */
  _updateFieldErased(): void {
    this.isErased = this.getErased();
    this.updatePlaceholder();
    const isShownAsErased = this.isErased && this.#getAction() !== 'edit' && !this.isDisabled();
    this.setViewName(isShownAsErased ? this.#getErasedView() : this.#viewName);
  }

  getErased(): boolean {
    const { isErased } = this.constructor as typeof TarvoField;
    return Boolean(this.model) && isErased(this.model, { ...this.def, type: this.type });
  }

  #getAction(): string {
    return this.action || this.view.action;
  }

  #getErasedView(): string {
    const action = this.#getAction().replace('dupecheck-list', 'list');
    return action.endsWith('-erased') ? action : `${action}-erased`;
  }

  override _getFallbackTemplate(viewName: string): string {
    const isShownAsErased = this.isErased && viewName !== 'disabled' && this.#getAction() !== 'edit';
    return isShownAsErased ? this.#getErasedView() : super._getFallbackTemplate(viewName);
  }

  // The placeholder for an empty value

  updatePlaceholder(): void {
    this.inputHint = this.getPlaceholderText();
    this.syncPlaceholderVisible();
  }

  syncPlaceholderVisible(): boolean {
    this.showPlaceholder = Boolean(this.inputHint) && this.isValueEmpty();
    this.$('.placeholder').toggleClass('hide', !this.showPlaceholder);
    return this.showPlaceholder;
  }

  getPlaceholderText(): string {
    if (this.isErased) return app.lang.get('LBL_VALUE_ERASED', this.module);
    const isWanted = this.isRequired() && !this.def.readonly;
    return isWanted ? app.lang.get('LBL_REQUIRED', this.module) : '';
  }

  /** Whether there is no value to show. 0 counts as a value. */
  isValueEmpty(): boolean {
    const value = this.model?.get(this.name);
    return !isNumber(value) && isEmpty(value);
  }

  // Changes

  override onFieldChange(_event: JQuery.TriggeredEvent): void {
    const { model, name } = this;
    const former = model.get(name);
    model.set(this.readInput());
    this.updatePlaceholder();
    // The input may still have what the value leaves out, such as spaces around a text or further decimals.
    if (model.get(name) === former) this.redraw();
  }

  /**
   * Text that reads the same as before is not a change: the server may format the value differently or store it with
   * more precision.
   */
  override readInput(_input?: Element): Attributes {
    const entered = getEnteredValue(this.getInputElement());
    const stored = membersOf(this.context.get('_modelBackup'))[this.name];
    const isStored = stored !== undefined && entered === String(this.format(stored) ?? '');
    return { [this.name]: isStored ? stored : this.unformat(entered) };
  }

  /** A result that the server has yet to calculate isn't empty. */
  override getFormattedValue(): unknown {
    const isGap = !this.isInput && isAwaited(this.model, this.name);
    return isGap ? app.lang.get('LBL_MOBILE_NOT_CALCULATED') : super.getFormattedValue();
  }

  override format(value: unknown): unknown {
    return toName(value);
  }

  override unformat(value: unknown): unknown {
    if (!isString(value)) return value;
    return (this.direction ? dropDirectionMarks(value) : value).trim();
  }

  override setDisabled(disable: unknown = true, options?: { trigger?: boolean }): void {
    super.setDisabled(this.#isNeverEnabled || disable, options);
  }

  isRequired(): boolean {
    return Boolean(this.def.staysRequired || (this.ruledState.isRequired ?? this.def.required));
  }

  override handleValidationError(errors?: ValidationErrors[string]): void {
    showValidationMessages(this.$el, errors);
    // The user can correct the value that this one is compared with, instead.
    const { compareto } = this.fieldDefs.validation ?? {};
    if (compareto) this.listenToOnce(this.model, `change:${compareto}`, this.removeValidationErrors);
  }

  override removeValidationErrors(): void {
    showValidationMessages(this.$el);
  }

  override dispose(): void {
    this.trigger('field:dispose', this);
    super.dispose();
  }

  // For extensions

  /** Makes the value required or optional for this field only. Other fields share the same definition. */
  setRequired(isRequired: boolean): void {
    this.def = { ...deepCopy(this.def), required: isRequired };
    this.render();
  }
}

/** Shows only the name of a value with members. Field types with their own class show more. */
function toName(value: unknown): unknown {
  return isPlainObject(value) ? membersOf(value).name : value;
}
