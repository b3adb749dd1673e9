import { type DebouncedFunc, debounce } from 'lodash-es';
import type { HeaderConfig } from '../../app/screens/header-config';
import { isOnline } from '../../app/utils/connection';
import { buildFilterDef } from '../../app/utils/model-search';
import type { SelectedTag } from '../../app/utils/records';
import { showValidationMessages } from '../../fields/base/validation-messages';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils/uuid';
import { type SelectionListOptions, SelectionListView } from '../pickers/selection-list-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'tag-selection': typeof TagSelectionView;
  }
}

declare module '../../ui/pick' {
  interface PickOptions {
    /** Tags that aren't offered. */
    excludeRecords?: KnownTag[];
  }
}

/** A tag that the record already has. */
export type KnownTag = Pick<SelectedTag, 'id' | 'name' | 'name_lower'>;

export interface TagSelectionOptions extends SelectionListOptions {
  /** Tags that aren't offered. */
  excludeRecords?: KnownTag[];
}

/** Shows the tags that start with the typed text, and offers to create a new one. */
export class TagSelectionView extends SelectionListView {
  declare options: TagSelectionOptions;
  override _stringType = 'tag-selection';
  override template = 'tag-selection';
  override className = 'view__filtered-list view__tag-selection';
  override listItemTpl = 'list-item-picker';
  /** Characters that a tag's name must not contain. */
  restrictedChars = [','];
  /** Identifies the item for a new tag. */
  readonly #newId = generateUUID();
  #name = '';
  #searchSoon?: DebouncedFunc<() => void>;

  override events(own?: DomEvents): DomEvents {
    const searchSoon = () => this.#searchSoon?.();
    return super.events({ 'input input': searchSoon, 'change input': searchSoon, ...own });
  }

  override initialize(options: TagSelectionOptions): void {
    super.initialize(
      Object.assign(options, { preset: 'none', isSearchEnabled: false, isFilterEnabled: false }),
    );
    this.#searchSoon = debounce(() => this.search(), app.config.ui.searchDelay);
    this.context.addFields(['name_lower']);
    // The device and the server may both answer. Each answer goes through this function.
    this.collection.parse = (found, options) => this.#offer(found, options?.offset ? '' : this.#name);
  }

  override headerConfig(): HeaderConfig {
    return { title: app.lang.get('LBL_TAG_ADD'), cancel: true, save: false };
  }

  override onAfterShow(): void {
    super.onAfterShow();
    this.$('input').trigger('focus');
  }

  get #typedName(): string {
    return String(this.$('input').val()).trim();
  }

  #isValid(name: string): boolean {
    return !this.restrictedChars.some((character) => name.includes(character));
  }

  /** Searches for tags with the typed text. An invalid name leaves the list unchanged. */
  override async search(): Promise<void> {
    const name = this.#typedName;
    const isValid = this.#isValid(name);
    const forbiddenChars = this.restrictedChars.join(',');
    showValidationMessages(this.$el, isValid ? undefined : { tagNameInvalid: { forbiddenChars } });
    if (!isValid) return;
    this.#name = name;
    await this.reloadData();
  }

  /** Sorts by name, so that an exact match comes first. */
  override updateListViewState(): void {
    const filter = this.#name ? { filter: [buildFilterDef('name_lower', '$starts', this.#name)] } : {};
    this.getCurrentList()?.setCurrentState({ order_by: 'name_lower:asc', ...filter });
  }

  /** Removes the record's own tags, and puts a new tag first if no tag has this name. */
  #offer(found: Attributes[], name: string): Attributes[] {
    const { excludeRecords = [] } = this.options;
    const name_lower = name.toLowerCase();
    const isKnown = [...excludeRecords, ...found].some((tag) => tag.name_lower === name_lower);
    const others = found.filter(
      (tag) => !excludeRecords.some((known) => known.id === tag.id || known.name_lower === tag.name_lower),
    );
    if (!name || isKnown || !isOnline()) return others;
    const label = `${name} ${app.lang.get('LBL_TAG_NEW_TAG')}`;
    return [{ id: this.#newId, name: label, name_lower }, ...others];
  }

  /** A new tag gets its id from the server. Its name can have become longer since the list offers it. */
  override onSelectionChange(records: TarvoBean[]): void {
    const typed = this.#typedName;
    const chosen = records.map((record) => {
      if (record.id !== this.#newId) return record;
      const name = typed && this.#isValid(typed) ? typed : this.#name;
      return app.data.createBean('Tags', { name, name_lower: name.toLowerCase() });
    });
    super.onSelectionChange(chosen);
  }

  protected override _dispose(): void {
    this.#searchSoon?.cancel();
    super._dispose();
  }
}
