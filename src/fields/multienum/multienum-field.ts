import { compact, isEqual, isString, noop, union, without } from 'lodash-es';
import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { lookUp } from '../../framework/metadata/look-up';
import type { Endpoint, SyncCallbacks } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { PickerEntry } from '../../ui/pick';
import { pickSeveral } from '../base/pick-several';
import { TarvoField } from '../base/tarvo-field';
import { type Choice, getRoleFilter, isRuntimeFilter, type OptionSource, toChoices } from '../enum/choices';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    multienum: typeof MultienumField;
  }
}

const joinOptions: ListText = (value, { options }, { module }) =>
  joinTexts(readKeys(value), isString(options) ? getListChoices(options) : toChoices(options, module));

/** Any number of options from a list. */
export class MultienumField extends TarvoField {
  static override listText?: ListText = joinOptions;
  /** The options that are known so far. */
  enumOptions: Choice[] = [];
  /** The options are loading. */
  isLoading = false;
  #isLoadTried = false;
  /** The options are from an earlier response of the server. */
  #areCached = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .multienum-list__remove': this.onRemoveClick,
      'click .field': this.onClick,
      ...own,
    });
  }

  override onBeforeRender(): void {
    if (this.isEdit && isEqual(this.model.get(this.name), [''])) {
      this.model.set(this.name, [], { silent: true });
    }
    this.enumOptions = this.#findOptions();
    const isMissing = !this.enumOptions.length && !this.isValueEmpty() && this.view.name !== 'list';
    if (isMissing || (this.#areCached && isOnline())) this.#followServer(isMissing);
    super.onBeforeRender();
  }

  /**
   * Returns each selected option on a form, and their texts elsewhere. Only a form shows an option that is no longer in the
   * list, by its key, so that the user can remove it.
   */
  override format(value: unknown): unknown {
    const keys = this.isLoading ? [] : readKeys(value);
    if (!this.isInput) return joinTexts(keys, this.enumOptions);
    const texts = new Map(this.enumOptions);
    return keys.map((key) => ({ key, text: texts.get(key) ?? key }));
  }

  override getPlaceholderText(): string {
    return super.getPlaceholderText() || String(this.def.placeholder ?? '');
  }

  // The options

  /** Finds the options in the definition, in one of the app's lists, or in an earlier response of the server. */
  #findOptions(): Choice[] {
    const { options } = this.def;
    if (options && !isString(options)) return toChoices(options, this.module);
    const listed = isString(options) ? getListChoices(options) : [];
    if (!listed.length) {
      const cached = this.#readCache();
      this.#areCached = cached.length > 0;
      return cached;
    }
    const own = this.model.getFieldDefinition(this.name)?.options;
    const allowed = isString(own) ? [] : toChoices(own).map(([key]) => key);
    return allowed.length ? listed.filter(([key]) => allowed.includes(key)) : listed;
  }

  get #source(): Required<OptionSource> {
    return { module: this.module ?? '', field: this.name, ...this.viewDefs.initOptions };
  }

  get #cacheKey(): string {
    const { module, field } = this.#source;
    return `enumoptions:${module}:${field}`;
  }

  #readCache(): Choice[] {
    const text = app.cache.get(this.#cacheKey);
    return isString(text) ? toChoices(JSON.parse(text)) : [];
  }

  /**
   * Since the options were cached, the company may have changed them, or the user the language. So the first field that needs them
   * after a start or a sync loads them. Until then, and if that fails, the cached ones stay.
   */
  async #followServer(isMissing: boolean): Promise<void> {
    if (this.#isLoadTried) return;
    this.#isLoadTried = true;
    const { enumOptionsManager } = app;
    const present = enumOptionsManager.getEnumOptions(this.#source);
    const { promise } =
      isMissing && present.isFailed
        ? enumOptionsManager.getEnumOptions({ ...this.#source, shouldRefresh: true })
        : present;
    if (!promise) return;
    this.isLoading = isMissing;
    await promise.catch(noop);
    this.isLoading = false;
    if (isMissing || !isEqual(this.#findOptions(), this.enumOptions)) this.redraw();
  }

  /** Loads the options from the server and caches them. */
  #load({ success, error, complete }: SyncCallbacks) {
    const { module, field } = this.#source;
    this.#isLoadTried = true;
    this.isLoading = true;
    return app.api.enumOptions(module, field, {
      success: (options, request) => {
        app.cache.set(this.#cacheKey, JSON.stringify(options));
        success?.(options, request);
      },
      error,
      complete: (request) => {
        this.isLoading = false;
        complete?.(request);
        this.redraw();
      },
    });
  }

  // Selection

  async onClick(event: JQuery.TriggeredEvent): Promise<void> {
    if (event.isDefaultPrevented() || this.isDisabled()) return;
    await pickSeveral(this, {
      title: app.lang.get('LBL_CHOOSE_ITEMS'),
      fullScreen: isRuntimeFilter(this),
      isPaginationEnabled: false,
      ...(this.enumOptions.length ? { entries: this.#getEntries() } : { endpoint: this.#loadEntries }),
    });
  }

  override enterChosen(records: TarvoBean[]): void {
    const keys = records.map((record) => String(record.get('value')));
    this.model.set(this.name, union(readKeys(this.model.get(this.name)), keys));
  }

  /** The options that aren't selected yet and that the user's role allows. */
  #getEntries(): PickerEntry[] {
    const chosen = readKeys(this.model.get(this.name));
    const withheld = getRoleFilter(this.def.options).flatMap(([key, isOffered]) => (isOffered ? [] : key));
    return this.enumOptions
      .filter(([key]) => ![...chosen, ...withheld, ''].includes(key))
      .map(([value, label]) => ({ value, label }));
  }

  readonly #loadEntries: Endpoint = (_method, _list, _options, callbacks) =>
    this.#load({
      ...callbacks,
      success: (_answer, request) => {
        this.enumOptions = this.#findOptions();
        callbacks.success({ records: this.#getEntries(), next_offset: -1 }, request);
      },
    });

  onRemoveClick({ currentTarget }: JQuery.TriggeredEvent): false {
    const key = currentTarget.closest('[item-id]').getAttribute('item-id');
    this.model.set(this.name, without(readKeys(this.model.get(this.name)), key));
    return false;
  }
}

/** The options of one of the app's lists. If it has no keys, the texts are the values. */
function getListChoices(name: string): Choice[] {
  const list = lookUp(app.metadata.getStrings('app_list_strings'), name);
  const texts = Array.isArray(list) ? list.filter(isString) : [];
  return texts.length ? texts.map((text) => [text, text]) : toChoices(name);
}

/** Joins the texts of the options that are in the list. If the list isn't known, the keys are all there is. */
function joinTexts(keys: string[], choices: Choice[]): string {
  const texts = new Map(choices);
  return compact(texts.size ? keys.map((key) => texts.get(key)) : keys).join(', ');
}

/** Older servers send the keys as one text: "^Food^,^Retail^". */
function readKeys(value: unknown): string[] {
  const keys = isString(value) ? value.replaceAll('^', '').split(',') : value;
  return Array.isArray(keys) ? keys.map(String).filter(Boolean) : [];
}
