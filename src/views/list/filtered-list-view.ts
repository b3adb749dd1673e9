import type { EventHandler } from 'backbone';
import { pick } from 'lodash-es';
import { takeFailureText } from '../../app/errors/take-failure-text';
import type { HeaderConfig } from '../../app/screens/header-config';
import { isReturning } from '../../app/screens/layout-loading';
import { isOnline } from '../../app/utils/connection';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { SyncOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { LatestLoad } from '../../framework/utils/latest-load';
import { ContainerView } from '../../ui/container/container-view';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import type { TarvoView } from '../../ui/tarvo-view';
import { setCurrentLocation } from '../filters/current-location';
import type { FiltersOptions } from '../filters/filters-options';
import { FiltersView } from '../filters/filters-view';
import type { SavedFilter } from '../filters/saved-filter';
import { SearchBoxView } from '../filters/search-box-view';
import { type TagFilterChange, TagPanelView } from '../filters/tag-panel-view';
import { type InnerListOptions, InnerListView } from './inner-list-view';
import { hasConditions, type ListLoadOptions, type ListState } from './list-state';
import { MultiSelectPanelView } from './multi-select-panel-view';
import { MultiSelection } from './multi-selection';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    list: typeof FilteredListView;
  }
}

/** Options of a list screen and of the views it contains. */
export interface FilteredListOptions extends ContainerViewOptions, FiltersOptions, InnerListOptions {
  isSearchEnabled?: boolean;
  isTagsFilterEnabled?: boolean;
  /** If false, the bar only offers the sort order. */
  isFilterSelectorEnabled?: boolean;
  initOptions?: FiltersOptions['initOptions'];
}

/** Options passed on to the bar with the filter and sort order. */
const BAR_OPTIONS = [
  'subType',
  'initOptions',
  'isSortEnabled',
  'isConfigurableListEnabled',
  'sortingConfig',
  'sortingMetaRef',
  'defaultSortingField',
  'lastStateStoreKey',
  'listViewMetaRef',
] as const;

/** Options passed on to the list. */
const LIST_OPTIONS = [
  'collection',
  'korvelLogicEnabled',
  'listMeta',
  'onItemClick',
  'contextMenuDisabled',
  'defaultFieldsLayout',
  'itemsConfig',
  'onPullDownToRefresh',
  'navigationName',
  'contextMenuActions',
  'contextMenuOnSwipeDisabled',
  'buildRecordRoute',
  'listViewMetaRef',
  'initOptions',
] as const;

const WITHOUT_SEARCH = ['Dashboards', 'TxLog'];
const WITHOUT_FILTERS = ['Activities', 'Teams', 'TxLog'];

/** A list of a module's records, with a search box, tags, filter and sort order above it. */
export class FilteredListView extends ContainerView {
  declare options: FilteredListOptions;
  declare collection: BeanCollection;
  override _stringType = 'filtered-list';
  override className = 'view__filtered-list';
  isSearchEnabled = true;
  isFilterEnabled = true;
  isTagsFilterEnabled = false;
  isMultiSelectAvailable = true;
  listItemDataProvider?: string;
  listItemTpl?: string;
  /** The search box is open. */
  searchActivated = false;
  isTagPanelVisible = false;
  /** The user has opened the search box since the tags were closed. */
  _canShowTagPanel = false;
  readonly #selection = new MultiSelection(this);
  readonly #reloads = new LatestLoad();
  /** The list hasn't loaded with the selected filter yet. */
  #isFilterNew = false;

  override initialize(options: FilteredListOptions): void {
    this.isSearchEnabled = this.isSearchAvailable(options);
    this.isFilterEnabled = this.isFiltersAvailable(options);
    this.isTagsFilterEnabled = this.isTagsFilterAvailable(options);
    this.isMultiSelectAvailable = this.isMultiSelectModeAvailable(options);
    super.initialize(options);
  }

  // Layout of the screen: runs before anything else exists, so it only depends on the options

  isSearchAvailable(options: FilteredListOptions): boolean {
    const { isSearchEnabled = this.isSearchEnabled, subType, module = '' } = options;
    return isSearchEnabled && !WITHOUT_SEARCH.includes(module) && subType !== 'relationships';
  }

  isFiltersAvailable(options: FilteredListOptions): boolean {
    const { isFilterEnabled = this.isFilterEnabled, module = '' } = options;
    if (typeof isFilterEnabled === 'function') return isFilterEnabled();
    const isExcluded = [...WITHOUT_FILTERS, ...app.config.modules.readonlyModules].includes(module);
    return isFilterEnabled && !isExcluded && Boolean(app.metadata.getView(module, 'list'));
  }

  isTagsFilterAvailable({ isTagsFilterEnabled }: FilteredListOptions): boolean {
    return isTagsFilterEnabled ?? this.isTagsFilterEnabled;
  }

  /** Selection mode needs at least one action for the selected records. */
  isMultiSelectModeAvailable({ isMultiSelectAvailable }: FilteredListOptions): boolean {
    return (isMultiSelectAvailable ?? this.isMultiSelectAvailable) && Boolean(app.multiSelectActions);
  }

  override getViewDefs(options: FilteredListOptions): ViewDefinition[] {
    const { def, module, subType, initOptions, isFilterSelectorEnabled } = options;
    const bar = { ...pick(options, BAR_OPTIONS), isFilterEnabled: isFilterSelectorEnabled };
    const definitions: [isEnabled: boolean, ViewDefinition][] = [
      [this.isMultiSelectAvailable, { viewId: 'multiSelectPanel', view: MultiSelectPanelView, initOptions }],
      [this.isSearchEnabled, { viewId: 'search', view: SearchBoxView, subType }],
      [this.isTagsFilterEnabled, { viewId: 'tags', view: TagPanelView, initOptions }],
      [this.isFilterEnabled, { viewId: 'filter', view: FiltersView, ...bar }],
    ];
    const above = definitions.filter(([isEnabled]) => isEnabled).map(([, definition]) => definition);
    return [...above, ...[this.getListViewDef(options)].flat()].map((each) => ({ def, module, ...each }));
  }

  /** Defines the list, or several lists. */
  getListViewDef(options: FilteredListOptions): ViewDefinition | ViewDefinition[] {
    const { extendLoadOptions, listItemDataProvider, listItemTpl } = options;
    const definition: ViewDefinition & InnerListOptions = {
      viewId: 'list',
      view: this.getListViewClass(options),
      ...pick(options, LIST_OPTIONS),
      isMultiSelectAvailable: this.isMultiSelectAvailable,
      listItemDataProvider: listItemDataProvider ?? this.listItemDataProvider,
      listItemTpl: listItemTpl ?? this.listItemTpl,
      extendLoadOptions: async (loadOptions, list) => {
        // Adds the device's position to the conditions in the options.
        await this.handleCurrentLocationFilters();
        const hasOwnFilter = this.filterBar?.getActiveFilter()?.custom;
        const settings = hasOwnFilter ? { ...loadOptions, hasOwnFilter } : loadOptions;
        return (await extendLoadOptions?.(settings, list)) ?? settings;
      },
    };
    return definition;
  }

  /** Waits for the device's position if a filter asks for records nearby. Without it, restores the previous filter. */
  async handleCurrentLocationFilters(): Promise<void> {
    const filter = this.filterBar?.getActiveFilter();
    const isUsable = !filter || (await setCurrentLocation(filter, () => this.el.isConnected));
    if (isUsable || this.disposed || this.filterBar?.getActiveFilter()?.id !== filter.id) return;
    this.filterBar.resetToPreviousFilter();
    this.loadData({ forceFetch: true });
  }

  getListViewClass({ module }: FilteredListOptions): typeof InnerListView {
    return app.componentRegistry.getViewClass({ baseType: 'inner-list', module }) ?? InnerListView;
  }

  override getDataView(): string | null {
    return 'list';
  }

  // Its parts

  get searchBox(): SearchBoxView | undefined {
    return this.getViews().find((view) => view instanceof SearchBoxView);
  }

  get filterBar(): FiltersView | undefined {
    return this.getViews().find((view) => view instanceof FiltersView);
  }

  get tagPanel(): TagPanelView | undefined {
    return this.getViews().find((view) => view instanceof TagPanelView);
  }

  get multiSelectPanel(): MultiSelectPanelView | undefined {
    return this.getViews().find((view) => view instanceof MultiSelectPanelView);
  }

  getListViews(): InnerListView[] {
    return this.getViews().filter((view) => view instanceof InnerListView);
  }

  /** The visible list. */
  getCurrentList(): InnerListView | undefined {
    return this.getListViews()[0];
  }

  override headerConfig(config: HeaderConfig = {}): HeaderConfig {
    return super.headerConfig({ ...config, search: this.isSearchEnabled });
  }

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

  override globalEvents(): GlobalEvents {
    // Without a connection, the list has left out the tags. It loads again now.
    const followConnection = () => {
      if (this.#hasTags) this.updateListViewState();
    };
    return { ...super.globalEvents(), 'network:changed': followConnection };
  }

  // Loading

  /** Loads the list with the current search, filter, order and tags. Never rejects. */
  override async loadData(options: ListLoadOptions = {}): Promise<void> {
    // The device can't tell which records have the tags.
    if (!options.forceFetch && this.#hasTags && this.collection.length && !isOnline()) return;
    this.updateListViewState();
    this.#watchFilter();
    await this.getCurrentList()?.loadData(options);
  }

  /** Reloads the list from the first page. */
  async reloadData(options?: ListLoadOptions): Promise<void> {
    this.disableMultiSelectMode();
    if (this.#hasTags && !isOnline()) this.#explainMissingTags();
    const isDone = await this.#reloads.run(async () => {
      await this.loadData({ forceFetch: true, ...options });
      return true;
    });
    // A canceled load must not hide the progress of the next one.
    if (isDone) this.searchBox?.hideProgress();
  }

  /** Passes the current conditions to the list. If two views set the same condition, the later one wins. */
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

  /** The list no longer matches the text in the search box. */
  onSearchTyping(): void {
    this.getCurrentList()?.loads.expectSearch(Boolean(this.searchBox?.isSearchNear));
  }

  async onSearch(text: string): Promise<void> {
    // Tags are optional: the records don't wait for them, and an error doesn't matter.
    await Promise.allSettled([this.search(), this.searchTags(text)]);
  }

  search(): Promise<void> {
    return this.reloadData();
  }

  async searchTags(text: string): Promise<void> {
    if (!this._canShowTagPanel || !this.searchActivated) return;
    await this.tagPanel?.loadData({ query: text });
    if (!this.searchActivated) return;
    // Only say that there are no matching tags if the user has seen tags before.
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
    this.#explainMissingTags();
  }

  #explainMissingTags(): void {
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

  filterChanged(): void {
    this.updateSearchPlaceholder();
    this.#isFilterNew = true;
    this.reloadData();
  }

  /** If the list can't be loaded with a new filter, restores the previous filter. */
  #watchFilter(): void {
    const isNew = this.#isFilterNew;
    this.#stopWatchingFilter();
    this.#isFilterNew = isNew;
    this.listenTo(this.collection, 'sync', this.#onFilterLoaded);
    this.listenTo(this.collection, 'data:sync:error', this._onFilterListFailed);
  }

  /** The collection also fires this event for single records. */
  #onFilterLoaded(target: unknown): void {
    if (target === this.collection) this.#stopWatchingFilter();
  }

  #stopWatchingFilter(): void {
    this.#isFilterNew = false;
    this.stopListening(undefined, 'sync', this.#onFilterLoaded);
    this.stopListening(undefined, 'data:sync:error', this._onFilterListFailed);
  }

  _onFilterListFailed(method: string, options: SyncOptions, { status, isRefusal }: HttpError): void {
    if (method !== 'read') return;
    const filter = this.filterBar?.getActiveFilter();
    const isRejected = isRefusal && status === 422 && filter?.filter_definition?.length;
    if (filter && (isRejected || this.filterBar?.isFilterOutdated)) {
      this.#giveUpFilter(filter);
      return;
    }
    // The server may reject a filter that used to work.
    const isRefused = status === 400 && options.hasOwnFilter;
    if (!this.#isFilterNew && !isRefused) return;
    this.#stopWatchingFilter();
    if (app.offlineEnabled && !isRefused) {
      // The filter stays if the device was asked, too.
      if (!options.params?.skipOfflineRead) return;
      this.#explainMissingFilter(options);
    }
    this.filterBar?.resetToPreviousFilter();
    // The list still has the records of the previous filter, unless they were never loaded.
    this.loadData({ forceFetch: !this.collection.dataFetched });
  }

  /** The filter uses a field that no longer exists, or that the user may not see. */
  #giveUpFilter({ name }: SavedFilter): void {
    if (!this.filterBar?.giveUpFilter()) return;
    takeFailureText();
    const messages = app.lang.get('LBL_MOBILE_FILTER_OUTDATED', undefined, { filter: name });
    app.alert.show('outdated_filter', { level: 'warning', messages, autoClose: true });
    this.loadData({ forceFetch: true });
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

  /** Shows or hides the bar with the filter and sort order. */
  toggleFiltersView(isShown: boolean): void {
    this.filterBar?.toggle(isShown);
    this.$el.toggleClass('filters-hidden', !isShown);
    this.getCurrentList()?.reflowScroller();
  }

  // Several records at once

  toggleMultiSelect(isOn: boolean, record?: TarvoBean): void {
    this.#selection.toggle(isOn, record);
  }

  onAddToMultiSelect(added: TarvoBean | BeanCollection): void {
    this.#selection.add(added);
  }

  onRemoveFromMultiSelect(record: TarvoBean | string): void {
    this.#selection.remove(record);
  }

  openMultiSelectActionSheet(): void {
    this.#selection.offerActions();
  }

  disableMultiSelectMode(): void {
    this.toggleMultiSelect(false);
  }

  override handleBackButtonAction(): boolean {
    const isSelecting = this.#selection.isOn;
    this.disableMultiSelectMode();
    return isSelecting;
  }

  // Life on the screen

  override onAfterShow(): void {
    super.onAfterShow();
    // The user may have travelled since. With Back, they find the list as they left it.
    const isNearby = this.filterBar?.getActiveFilter()?.requiresCurrentLocation;
    if (isNearby && isOnline() && !isReturning()) this.context.resetLoadFlag();
    if (!this.tagPanel) return;
    this.toggleTagsView(this.#hasTags);
    if (this.#hasTags) this.#updateSearchMode();
  }

  override onDetachFromDom(): void {
    super.onDetachFromDom();
    this.disableMultiSelectMode();
    this.#stopWatchingFilter();
  }

  // For extensions

  unbindCollectionEvents(): void {
    this.getCurrentList()?.unbindCollectionEvents();
  }

  /** Lets the current list follow its records. For screens that switch between several lists. */
  resetCollectionEvents(): void {
    this.unbindCollectionEvents();
    this.getCurrentList()?.bindCollectionEvents();
  }
}
