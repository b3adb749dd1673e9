import { compact, isEqual, map } from 'lodash-es';
import type { OfflineChange } from '../../app/screens/record-events';
import { isOnline } from '../../app/utils/connection';
import { buildFilterDef } from '../../app/utils/model-search';
import { normalizeTagFilterDef, type SelectedTag } from '../../app/utils/records';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { Context } from '../../framework/records/context';
import { LatestLoad } from '../../framework/utils/latest-load';
import { TarvoView, type TarvoViewOptions } from '../../ui/tarvo-view';
import type { ListState } from '../list/list-state';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'tag-panel': typeof TagPanelView;
  }
}

export type { SelectedTag };

/** The selection after a tap. A listener can cancel the change. */
export interface TagFilterChange {
  tags: SelectedTag[];
  cancel: boolean;
}

interface TagSearch {
  query?: string;
  /** Only search on the device. */
  skipServerSync?: boolean;
}

interface Tag extends SelectedTag {
  isSelected: boolean;
}

/**
 * A row of tags that the user can select while searching. It fires "tagfilter:changed" with a `TagFilterChange`, and
 * "tagpanel:closed".
 */
export class TagPanelView extends TarvoView {
  declare collection: BeanCollection;
  override _stringType = 'tag-panel';
  override template = 'tag-panel';
  override className = 'view__tag-panel';
  searchRecordsLimit = 15;
  tagSearchQuery = { searchQuery: '' };
  /** The selected tags, followed by the results of the last search. */
  tags: Tag[] = [];
  hasFoundNothing = false;
  readonly #searches = new LatestLoad();
  /** The tags of the screen that were already applied. */
  #screenFilter: unknown;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .selectable-item': this.onTagClick,
      'click .view__tag-panel-close-icon': this.onClose,
      ...own,
    });
  }

  override initialize(options: TarvoViewOptions): void {
    options.module = 'Tags';
    super.initialize(options);
  }

  override globalEvents(): GlobalEvents {
    return { ...super.globalEvents(), 'offline:data:updated': (change) => this.#readAgain(change) };
  }

  /** Tags need their own context, separate from the screen's records. */
  override initViewContext(): Context {
    const fields = ['name', 'name_lower'];
    return new Context({ module: 'Tags', fields, limit: this.searchRecordsLimit }).prepare();
  }

  // Searching

  /** Finds tags by their first letters and keeps the selected ones at the front. Rejects with the search's error. */
  override async loadData({ query = '', skipServerSync }: TagSearch = {}): Promise<void> {
    this.tagSearchQuery = { searchQuery: query };
    this.collection.abortFetchRequest();
    const isFound = await this.#searches.run(async () => {
      const filter = [buildFilterDef('name_lower', '$starts', query)];
      const params = { skipServerSync };
      if (query) await super.loadData({ forceFetch: true, filter, params, message: null });
      else this.collection.reset();
      return true;
    });
    if (isFound && !this.disposed) this.#showFound();
  }

  /** The device has answered the search, and the server has now added tags to the device's copy. */
  #readAgain({ cid }: OfflineChange): void {
    const { searchQuery: query } = this.tagSearchQuery;
    if (cid === this.collection.cid && query) this.loadData({ query, skipServerSync: true }).catch(() => {});
  }

  #showFound(): void {
    const found = normalizeTagFilterDef(this.collection.toJSON());
    this.#show(this.getSelectedTags(), found);
  }

  #show(selected: SelectedTag[], found: SelectedTag[] = []): void {
    const selectedIds = map(selected, 'id');
    const foundIds = map(found, 'id');
    const others = selected.filter(({ id }) => !foundIds.includes(id));
    this.tags = [...others, ...found].map((tag) => ({ ...tag, isSelected: selectedIds.includes(tag.id) }));
    this.hasFoundNothing = !this.tags.length && this.tagSearchQuery.searchQuery !== '';
    this.render();
  }

  /** Keeps the row's scroll position. Setting it makes the browser lay out the whole page, so only do it if needed. */
  protected override _render(): void {
    const position = this.$('.field--selectable').scrollLeft();
    super._render();
    if (position) this.$('.field--selectable').scrollLeft(position);
  }

  // Selecting

  getSelectedTags(): SelectedTag[] {
    return this.tags.filter(({ isSelected }) => isSelected).map(({ isSelected, ...tag }) => tag);
  }

  /** Returns null without a connection, because only the server knows the tags of records. */
  getPreparedState(): ListState | null {
    return isOnline() ? { tagFilters: compact(map(this.getSelectedTags(), 'id')) } : null;
  }

  onTagClick({ currentTarget }: JQuery.ClickEvent): void {
    const tag = this.tags[Number(currentTarget.dataset.index)];
    if (!tag) return;
    this.toggleTagSelection(tag);
    currentTarget.setAttribute('aria-pressed', String(tag.isSelected));
  }

  toggleTagSelection(tag: Tag): void {
    tag.isSelected = !tag.isSelected;
    if (!this.#announce()) tag.isSelected = !tag.isSelected;
  }

  /** Returns false if a listener cancels the change. */
  #announce(): boolean {
    const change: TagFilterChange = { tags: this.getSelectedTags(), cancel: false };
    this.trigger('tagfilter:changed', change);
    return !change.cancel;
  }

  resetSelections({ silent = false }: { silent?: boolean } = {}): void {
    const hadSelection = this.getSelectedTags().length > 0;
    this.#show([]);
    if (hadSelection && !silent) this.#announce();
  }

  onClose(): void {
    this.resetSelections();
    this.trigger('tagpanel:closed');
  }

  // Life on the screen

  /** Applies the tags of the screen once. After that, the user's selection counts. */
  override onAfterShow(): void {
    super.onAfterShow();
    const filter = app.controller.getScreenContext().data?.tagFilter ?? this.options.initOptions?.tagFilter;
    if (!filter || filter === this.#screenFilter) return;
    this.#screenFilter = filter;
    const former = map(this.getSelectedTags(), 'id');
    const tags = normalizeTagFilterDef(filter);
    this.#show(tags);
    if (!isEqual(map(tags, 'id').sort(), former.sort())) this.#announce();
  }

  protected override _dispose(): void {
    const { context } = this;
    super._dispose();
    context.clear();
  }
}
