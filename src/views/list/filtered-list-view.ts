import type { EventHandler } from 'backbone';
import { pick } from 'lodash-es';
import type { HeaderConfig } from '../../app/screens/header-config';
import { isOnline } from '../../app/utils/connection';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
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

/** What the opener of a list can decide, for the screen and for the views it consists of. */
export interface FilteredListOptions extends ContainerViewOptions, FiltersOptions, InnerListOptions {
  isSearchEnabled?: boolean;
  isTagsFilterEnabled?: boolean;
  /** False shows the order of the records alone. */
  isFilterSelectorEnabled?: boolean;
  initOptions?: FiltersOptions['initOptions'];
}

/** Options of the screen that are meant for the bar with filter and order. */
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

/** Options of the screen that are meant for the list. */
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

/** The list of a module's records with search box, tags, filter and order above it. */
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
  /** The search box has been opened since the tags were closed. */
  _canShowTagPanel = false;
  readonly #selection = new MultiSelection(this);
  readonly #reloads = new LatestLoad();
  /** The list hasn't been loaded yet with the filter that the user has chosen. */
  #isFilterNew = false;

  override initialize(options: FilteredListOptions): void {
    this.isSearchEnabled = this.isSearchAvailable(options);
    this.isFilterEnabled = this.isFiltersAvailable(options);
    this.isTagsFilterEnabled = this.isTagsFilterAvailable(options);
    this.isMultiSelectAvailable = this.isMultiSelectModeAvailable(options);
    super.initialize(options);
  }

  // What the screen consists of: decided by the options, before anything else is there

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

  /** There must be something that can be done with the selected records. */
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

  /** Describes the list, or several of them. */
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
        // Writes into the conditions that the options already hold.
        await this.handleCurrentLocationFilters();
        const hasOwnFilter = this.filterBar?.getActiveFilter()?.custom;
        const settings = hasOwnFilter ? { ...loadOptions, hasOwnFilter } : loadOptions;
        return (await extendLoadOptions?.(settings, list)) ?? settings;
      },
    };
    return definition;
  }

  /** A filter that asks for records near the device waits for its position. */
  async handleCurrentLocationFilters(): Promise<void> {
    const filter = this.filterBar?.getActiveFilter();
    if (filter) await setCurrentLocation(filter);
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

  /** The list that is on show. */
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
      'multiselect:toggle': (isOn: boolean, record?: TarvoBean) => this.#selection.toggle(isOn, record),
      'multiselect:select:show': () => this.#selection.offerActions(),
      'multiselect:add': (added: TarvoBean | BeanCollection) => this.#selection.add(added),
      'multiselect:remove': (record: TarvoBean) => this.#selection.remove(record),
      'multiselect:list:reload': () => this.reloadData(),
    };
  }

  // Loading

  /** Loads the list as search box, filter, order and tags want it now. Ends well in any case. */
  override async loadData(options: ListLoadOptions = {}): Promise<void> {
    this.updateListViewState();
    this.#watchFilter();
    await this.getCurrentList()?.loadData(options);
  }

  /** Loads the list anew, from its first page. */
  async reloadData(options?: ListLoadOptions): Promise<void> {
    this.disableMultiSelectMode();
    const isDone = await this.#reloads.run(async () => {
      await this.loadData({ forceFetch: true, ...options });
      return true;
    });
    // One that was given up doesn't end the progress of the next.
    if (isDone) this.searchBox?.hideProgress();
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
    this.getCurrentList()?.loads.expectSearch(Boolean(this.searchBox?.isSearchNear));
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

  filterChanged(): void {
    this.updateSearchPlaceholder();
    this.#isFilterNew = true;
    this.reloadData();
  }

  /** A filter that the list can't be loaded with makes way for the one before. */
  #watchFilter(isNew = this.#isFilterNew): void {
    this.#stopWatchingFilter();
    this.#isFilterNew = isNew;
    this.listenTo(this.collection, 'sync', this.#onFilterLoaded);
    this.listenTo(this.collection, 'data:sync:error', this._onFilterListFailed);
  }

  /** The collection also tells what happens to its single records. */
  #onFilterLoaded(target: unknown): void {
    if (target === this.collection) this.#stopWatchingFilter();
  }

  #stopWatchingFilter(): void {
    this.#isFilterNew = false;
    this.stopListening(undefined, 'sync', this.#onFilterLoaded);
    this.stopListening(undefined, 'data:sync:error', this._onFilterListFailed);
  }

  _onFilterListFailed(method: string, options: SyncOptions, { status }: HttpError): void {
    // One that has worked before can have become useless on the server.
    const isRefused = status === 400 && options.hasOwnFilter;
    if (method !== 'read' || !(this.#isFilterNew || isRefused)) return;
    this.#stopWatchingFilter();
    const isFromServer = Boolean(options.params?.skipOfflineRead);
    if (app.offlineEnabled && !isFromServer && !isRefused) return;
    if (app.offlineEnabled && !isRefused) this.#explainMissingFilter(options);
    this.filterBar?.resetToPreviousFilter();
    // Its records are still there, unless they were never loaded.
    this.loadData({ forceFetch: !this.collection.dataFetched });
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

  // Several records at once

  disableMultiSelectMode(): void {
    this.#selection.toggle(false);
  }

  override handleBackButtonAction(): boolean {
    const isSelecting = this.#selection.isOn;
    this.disableMultiSelectMode();
    return isSelecting;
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
