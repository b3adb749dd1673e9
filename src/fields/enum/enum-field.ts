import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { isolate } from '../../framework/language/isolate';
import { lookUp } from '../../framework/metadata/look-up';
import type { EnumFetchItem } from '../../framework/records/enum-options';
import { getCurrentField } from '../base/current-field';
import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';
import {
  arrangeChoices,
  type Choice,
  getDefaultKey,
  getRoleFilter,
  isRuntimeFilter,
  type OptionSource,
  type Options,
  toChoices,
} from './choices';
import { getOptionText } from './option-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    enum: typeof EnumField;
  }
}

/** The win probability that the server calculates. Users can see it but not change it. */
const SCORE_FIELDS = ['ai_conv_score_classification_c', 'ai_opp_conv_score_enum_c'];
const SCORE_STYLES: Record<string, string> = {
  '01_not_likely': 'badge--notlikely',
  '02_less_likely': 'badge--lesslikely',
  '04_more_likely': 'badge--morelikely',
  '05_very_likely': 'badge--verylikely',
};

/** One option from a list. */
export class EnumField extends TarvoField {
  static override listText?: ListText = getOptionText;
  override cacheDisabled = true;
  /** Shows the options in an action sheet on phones without a usable dropdown. */
  readonly _viaActionSheet = Boolean(app.supportedFeatures.enumViaActionSheet);
  override fieldTag = this._viaActionSheet ? '.actionsheet-select' : 'select';
  /** Options that override those of the definition. */
  items?: Options;
  /** The options that the user can select. */
  renderItems: Choice[] = [];
  #isLoading = false;
  #hasLoadFailed = false;
  /** The user is choosing by touch. A tablet can have a keyboard, too. */
  #isTouched = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      ...(this._viaActionSheet
        ? { 'click .actionsheet-select': this.onFocus }
        : { 'focusin select': this.onFocus, 'focusout select': this.onBlur }),
      [`pointerdown ${this.fieldTag}`]: ({ pointerType }: JQuery.TriggeredEvent) => {
        this.#isTouched = pointerType === 'touch';
      },
      [`keydown ${this.fieldTag}`]: () => {
        this.#isTouched = false;
      },
      ...own,
    });
  }

  // The value

  /** The key of the record's value, or an empty text. */
  getValue(): string {
    return this.toKey(this.model.get(this.name));
  }

  protected toKey(value: unknown): string {
    return String(value ?? '');
  }

  /** Returns the key on a form, and the text elsewhere. */
  override format(value: unknown): unknown {
    const key = this.toKey(value);
    if (this.isInput) return key;
    return this.#isLoading ? app.lang.get('LBL_LOADING') : this.#getText(key);
  }

  #getText(key: string): string {
    return getOptionText(key, { options: this.items ?? this.def.options }, this.model);
  }

  get valueText(): string {
    return this.#getText(this.getValue());
  }

  get _isBadge(): boolean {
    return SCORE_FIELDS.includes(this.name);
  }

  get _badgeStyle(): string {
    return SCORE_STYLES[this.getValue()] ?? 'badge--default';
  }

  /** The default for a new record. If the user can't change the value, it's never the first option by chance. */
  getDefaultValue(): string {
    const wanted = String(this.def.default ?? '');
    if (this._isBadge || this.isDisabled()) return wanted;
    const choices = toChoices(this.items ?? this.def.options);
    return getDefaultKey(wanted, choices, getRoleFilter(this.def.options));
  }

  /** Skips records that exist on the server, because their value may still be loading. */
  #fillNewRecord(): void {
    const isNew = this.context.isCreate() || !this.model.id;
    const value = isNew && !this.model.has(this.name) && this.getDefaultValue();
    if (!value) return;
    this.model.set(this.name, this.unformat(value), { silent: true });
    // Report the default, because the options can arrive after the user has started to edit.
    this.model.trigger('default:taken', this.name);
  }

  // The options

  /** Returns the options that are known so far, and loads those that only the server knows. */
  getItems(): Options {
    if (this.#isLoadNeeded()) this.#load();
    return this.items ?? this.def.options;
  }

  #isLoadNeeded(): boolean {
    if (this.items || this.#isLoading || this.#hasLoadFailed) return false;
    if (isRuntimeFilter(this)) return !this.def.options;
    const definition = this.model.getFieldDefinition(this.name);
    if (!definition || definition.options) return false;
    return !toChoices(this.def.options).some(([key]) => key === this.getValue());
  }

  #load(): void {
    const { module = this.module ?? '', field = this.name }: OptionSource = this.viewDefs.initOptions ?? {};
    const request = { inMemory: true, module, field, value: this.getValue() };
    const present = app.enumOptionsManager.getEnumOptions(request);
    // Retry if the request failed for another field.
    const item = present.isFailed
      ? app.enumOptionsManager.getEnumOptions({ ...request, shouldRefresh: true })
      : present;
    if (item.isComplete) this.#takeOptions(item);
    else this.#waitFor(item);
  }

  async #waitFor(item: EnumFetchItem): Promise<void> {
    this.#isLoading = true;
    await item.promise?.catch(() => {});
    this.#isLoading = false;
    if (this.disposed) return;
    this.#takeOptions(item);
    this.render();
  }

  #takeOptions({ items, isFailed }: EnumFetchItem): void {
    const options = items?.();
    this.def = { ...this.def, options };
    this.#hasLoadFailed = lookUp(options, this.getValue()) === undefined;
    if (isFailed) this.listenToOnce(app.events, 'network:changed', this.#loadAgain);
  }

  /** The options may have failed to load because there was no connection. */
  readonly #loadAgain = (): void => {
    this.#hasLoadFailed = false;
    this.render();
  };

  /** Prepares the options that the user can select. */
  setRenderItems(items: Options): void {
    const status = this.module === 'Leads' ? this.model.get('status') : undefined;
    const choices = arrangeChoices(toChoices(items, this.module), {
      value: this.getValue(),
      roleFilter: getRoleFilter(this.def.options),
      // A lead can only be converted by its own process.
      withheld: status && status !== 'Converted' ? ['Converted'] : [],
      isSortedByText: Boolean(this.def.sort_alpha),
    });
    this.renderItems = choices.map(([key, text]) => [key, isolate(text)]);
  }

  // Display

  override onBeforeRender(): void {
    const items = this.getItems();
    if (this.isEdit) {
      if (toChoices(items).length) this.#fillNewRecord();
      this.setRenderItems(items);
    }
    super.onBeforeRender();
  }

  override onAfterRender(): void {
    super.onAfterRender();
    if (!this.isInput) return;
    const isEmpty = !this.renderItems.length;
    // Options that are on their way keep their place free, so that the fields below don't move under the finger.
    this.$('.field')
      .toggleClass('hide', isEmpty && !this.#isLoading)
      .toggleClass('field--coming', isEmpty && this.#isLoading);
  }

  onFocus(): void {
    if (this._viaActionSheet) this.#openActionSheet();
    else this.$('.placeholder').addClass('hide');
  }

  onBlur(): void {
    this.syncPlaceholderVisible();
  }

  #openActionSheet(): void {
    const choices = this.renderItems;
    const texts = choices.map(([, text]) => text);
    const onSelectCb = (index: number) => {
      const field = getCurrentField(this);
      if (field) field.#choose(choices[index]);
    };
    app.dialogs.showActionSheet(texts, { title: this.label, onSelectCb });
  }

  #choose([key, text]: Choice = ['', '']): void {
    this.$(this.fieldTag).val(key).find('.actionsheet-select__value').text(text);
    this.onFieldChange();
  }

  override onFieldChange(): void {
    this.value = this.$(this.fieldTag).val();
    this.model.set(this.name, this.unformat(this.value), { disableRenderForContext: this.view });
    this.syncPlaceholderVisible();
    // The phone's dropdown has closed. Keep the focus for users with a keyboard.
    if (this.#isTouched) this.$(this.fieldTag).trigger('blur');
  }
}
