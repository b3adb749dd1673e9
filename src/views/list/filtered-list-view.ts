import type { EventHandler } from 'backbone';
import { isOnline } from '../../app/utils/connection';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { SyncOptions } from '../../framework/records/sync-options';
import type { TarvoView } from '../../ui/tarvo-view';
import { FiltersView } from '../filters/filters-view';
import { SearchBoxView } from '../filters/search-box-view';
import { type TagFilterChange, TagPanelView } from '../filters/tag-panel-view';
import { type FilteredListOptions, ListPartsView } from './list-parts-view';
import { hasConditions, type ListLoadOptions, type ListState } from './list-state';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    list: typeof FilteredListView;
  }
}

export type { FilteredListOptions };

/** The list of a module's records with search box, tags, filter and order above it. */
export class FilteredListView extends ListPartsView {
  declare collection: BeanCollection;
  override _stringType = 'filtered-list';
  override className = 'view__filtered-list';
  /** The search box is open. */
  searchActivated = false;
  isTagPanelVisible = false;
  /** The search box has been opened since the tags were closed. */
  _canShowTagPanel = false;
  #lastReload?: Promise<void>;

  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    return { ...super.getChildViewEvents(child), ...this.#getOwnEvents(child) };
  }

  #getOwnEvents(child: TarvoView): Record<string, EventHandler> {
    if (child instanceof SearchBoxView) {
      return {
        'search:toggle': this.onToggleSearch,
        'search:typing': this.onSearchTyping,
        'search:text': this.onSearch,
      };
    }
    if (child instanceof FiltersView) {
      return { 'filter:changed': this.filterChanged, 'sort:changed': this.sortingChanged };
    }
    if (child instanceof TagPanelView) {
      return { 'tagfilter:changed': this.tagFilterChanged, 'tagpanel:closed': this.onTagPanelClosed };
    }
    if (!this.isMultiSelectAvailable) return {};
    return {
      'multiselect:toggle': this.toggleMultiSelect,
      'multiselect:select:show': this.openMultiSelectActionSheet,
      'multiselect:add': this.onAddToMultiSelect,
      'multiselect:remove': this.onRemoveFromMultiSelect,
      'multiselect:list:reload': () => this.reloadData(),
    };
  }

  // Loading

  /** Loads the list as search box, filter, order and tags want it now. Ends well in any case. */
  override async loadData(options: ListLoadOptions = {}): Promise<void> {
    this.updateListViewState();
    await this.getCurrentList()?.loadData(options);
  }

  /** Loads the list anew, from its first page. */
  async reloadData(options?: ListLoadOptions): Promise<void> {
    this.disableMultiSelectMode();
    const reload = this.loadData({ forceFetch: true, ...options });
    this.#lastReload = reload;
    await reload;
    // One that was given up doesn't end the progress of the next.
    if (reload === this.#lastReload) this.searchBox?.hideProgress();
  }

  /** Tells the list what is asked for. Where two views speak of the same, the later one counts. */
  updateListViewState(): void {
    const parts = [this.searchBox, this.filterBar, this.tagPanel];
    this.#tellList(Object.assign({}, ...parts.map((part) => part?.getPreparedState())));
    this.onSearchTyping();
  }

  #tellList(state: ListState): void {
    const list = this.getCurrentList();
    if (!list) return;
    const bar = this.filterBar;
    list.setCurrentState(state);
    list.setSortByField();
    list.filterName = bar && hasConditions(bar.getPreparedState()) ? bar.getActiveFilter()?.name : undefined;
  }

  // Search and tags

  onHeaderSearchClick(): void {
    this.searchBox?.showSearch();
  }

  onToggleSearch(isOpen: boolean): void {
    this.searchActivated = isOpen;
    if (isOpen) this._canShowTagPanel = true;
    else if (!this.#hasTags) this.toggleTagsView(false);
    this.#updateSearchMode();
    this.updateSearchPlaceholder();
  }

  get #hasTags(): boolean {
    return Boolean(this.tagPanel?.getSelectedTags().length);
  }

  #updateSearchMode(): void {
    const text = this.searchBox?.getPreparedState().searchQuery;
    this.filterBar?.toggleSearchMode(this.searchActivated || this.#hasTags, text);
  }

  updateSearchPlaceholder(): void {
    if (!this.searchActivated) return;
    this.searchBox?.setPlaceholder(this.filterBar?.getActiveFilter()?.name ?? this.modulePlural);
  }

  /** The list no longer answers what stands in the search box. */
  onSearchTyping(): void {
    this.getCurrentList()?.status.expectSearch(Boolean(this.searchBox?.isSearchNear));
  }

  async onSearch(text: string): Promise<void> {
    // Tags are a help: the records don't wait for them, and can do without.
    await Promise.allSettled([this.search(), this.searchTags(text)]);
  }

  search(): Promise<void> {
    return this.reloadData();
  }

  async searchTags(text: string): Promise<void> {
    if (!this._canShowTagPanel || !this.searchActivated) return;
    await this.tagPanel?.loadData({ query: text });
    if (!this.searchActivated) return;
    // That there are no such tags matters to those only who have seen some.
    const isNews = this.isTagPanelVisible && text !== '';
    this.toggleTagsView(isNews || Boolean(this.tagPanel?.tags.length));
  }

  /** Only the server knows the tags of records. */
  tagFilterChanged(change: TagFilterChange): void {
    if (isOnline()) {
      this.searchBox?.clearSearch();
      if (this.#hasTags) this.#updateSearchMode();
      this.reloadData();
      return;
    }
    change.cancel = true;
    app.alert.show('tag_offline_unsupported', {
      level: 'warning',
      messages: app.lang.get('LBL_TAG_OFFLINE_READ_NOT_SUPPORTED'),
      autoClose: true,
      closeable: true,
    });
  }

  onTagPanelClosed(): void {
    this._canShowTagPanel = false;
    this.toggleTagsView(false);
    if (!this.searchActivated) this.#updateSearchMode();
  }

  toggleTagsView(isShown: boolean): void {
    this.isTagPanelVisible = isShown && this.tagPanel !== undefined;
    this.tagPanel?.$el
      .toggleClass('view__tag-panel-visible', isShown)
      .toggleClass('view__tag-panel-hidden', !isShown);
  }

  // Filter and order

  /** A filter that the list can't be loaded with makes way for the one before. */
  filterChanged(): void {
    this.updateSearchPlaceholder();
    this.reloadData();
    this.#stopWatchingFilter();
    this.listenTo(this.collection, 'sync', this.#onFilterLoaded);
    this.listenTo(this.collection, 'data:sync:error', this._onFilterListFailed);
  }

  /** The collection also tells what happens to its single records. */
  #onFilterLoaded(target: unknown): void {
    if (target === this.collection) this.#stopWatchingFilter();
  }

  #stopWatchingFilter(): void {
    this.stopListening(undefined, 'sync', this.#onFilterLoaded);
    this.stopListening(undefined, 'data:sync:error', this._onFilterListFailed);
  }

  _onFilterListFailed(method: string, options: SyncOptions, _error: HttpError): void {
    if (method !== 'read') return;
    this.#stopWatchingFilter();
    const isFromServer = Boolean(options.params?.skipOfflineRead);
    if (app.offlineEnabled && !isFromServer) return;
    if (app.offlineEnabled) this.#explainMissingFilter(options);
    this.filterBar?.resetToPreviousFilter();
    // Its records are still there, unless they were never loaded.
    this.loadData();
  }

  #explainMissingFilter(requestOptions: SyncOptions): void {
    app.alert.show('network_error', {
      level: 'error',
      messages: app.lang.get('LBL_MOBILE_FILTER_IS_NOT_AVAILABLE'),
      autoClose: true,
      forceUpdate: true,
      pageHash: requestOptions.apiOptions?.pageHash,
      requestOptions,
    });
  }

  sortingChanged(): void {
    this.reloadData();
  }

  /** Shows or hides the bar with filter and order. */
  toggleFiltersView(isShown: boolean): void {
    this.filterBar?.toggle(isShown);
    this.$el.toggleClass('filters-hidden', !isShown);
    this.getCurrentList()?.reflowScroller();
  }

  // Life on the screen

  override onAfterShow(): void {
    super.onAfterShow();
    if (!this.tagPanel) return;
    this.toggleTagsView(this.#hasTags);
    if (this.#hasTags) this.#updateSearchMode();
  }

  override onDetachFromDom(): void {
    super.onDetachFromDom();
    this.disableMultiSelectMode();
    this.#stopWatchingFilter();
  }
}
