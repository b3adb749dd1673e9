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

/** The selection after a tap. Whoever hears of it can cancel it. */
export interface TagFilterChange {
  tags: SelectedTag[];
  cancel: boolean;
}

interface TagSearch {
  query?: string;
  /** Asks the device alone. */
  skipServerSync?: boolean;
}

interface Tag extends SelectedTag {
  isSelected: boolean;
}

/**
 * A row of tags to choose from while the user searches. It says "tagfilter:changed" with a `TagFilterChange`, and
 * "tagpanel:closed".
 */
export class TagPanelView extends TarvoView {
  declare collection: BeanCollection;
  override _stringType = 'tag-panel';
  override template = 'tag-panel';
  override className = 'view__tag-panel';
  searchRecordsLimit = 15;
  tagSearchQuery = { searchQuery: '' };
  /** The selected tags, and those of the last search. */
  tags: Tag[] = [];
  hasFoundNothing = false;
  readonly #searches = new LatestLoad();
  /** The tags that the screen was opened with, as far as they were taken over. */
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

  /** Tags have nothing to do with the records of the screen. */
  override initViewContext(): Context {
    const fields = ['name', 'name_lower'];
    return new Context({ module: 'Tags', fields, limit: this.searchRecordsLimit }).prepare();
  }

  // Searching

  /** Finds the tags that begin with a text; the selected ones stay in front. Fails with the error of the search. */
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

  /** The server has added to the tags of the device, which had answered the search. */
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

  /** The row stays where the user has scrolled it to. */
  protected override _render(): void {
    const position = this.$('.field--selectable').scrollLeft() ?? 0;
    super._render();
    this.$('.field--selectable').scrollLeft(position);
  }

  // Selecting

  getSelectedTags(): SelectedTag[] {
    return this.tags.filter(({ isSelected }) => isSelected).map(({ isSelected, ...tag }) => tag);
  }

  /** Nothing while the device has no connection: only the server knows the tags of records. */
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

  /** False when somebody objects. */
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

  /** Takes over the tags that the screen was opened with, once: what the user chooses after that holds. */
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
