import { find, isEqual, result } from 'lodash-es';
import { logError } from '../../app/logger';
import { isOnline } from '../../app/utils/connection';
import { untilPainted } from '../../app/utils/page';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import type { SortOrder } from '../../framework/records/bean-collection';
import type { ViewName } from '../../ui/component-registry';
import { keepFocus } from '../../ui/keep-focus';
import { StaticView } from '../../ui/static-view';
import type { ListState } from '../list/list-state';
import { BarMenuView, type Choice } from './bar-menu-view';
import { chooseFilter } from './choose-filter';
import { type FilterEditorName, openFilterEditor, openListSettings } from './filter-screens';
import { dropStoredFilter, getStoredFilters } from './filter-store';
import type { FilterSettings, FiltersOptions } from './filters-options';
import { type LeftListState, readListState, rememberListState } from './left-list-state';
import { canRead, getListOrder, type ListOrder, type SortableField, sortByLabel } from './list-order';
import {
  getCompatibleFilters,
  getFilterGroups,
  getMetadataFilters,
  getRecentsFilter,
  isSearchModule,
  RECENTLY_VIEWED,
  type ReadyFilters,
} from './ready-filters';
import {
  FILTER_TEMP_ID,
  getDefaultFilterName,
  getTemporaryFilter,
  isTemporaryFilterId,
  listNames,
  type SavedFilter,
} from './saved-filter';
import { ServerFilters } from './server-filters';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    filters: typeof FiltersView;
  }
}

/**
 * The bar above a list with the selected filter and the sort order. It remembers both. It fires "filter:changed" and
 * "sort:changed" with the conditions for the list.
 */
export class FiltersView extends StaticView {
  declare options: FiltersOptions;
  declare module: string;
  override _stringType = 'filters';
  override template = 'filters';
  override className = 'view__filters';

  isFilterEnabled = true;
  /** The available filters, in the order of the menu. */
  filters: SavedFilter[] = [];
  sortableFields: SortableField[] = [];
  sortState?: SortOrder;
  isSortingInactive = false;

  #isSearching = false;
  #readyFilters: ReadyFilters = { filters: [] };
  #activeId?: string;
  #previousId?: string;
  readonly #outdated = new Set<string | undefined>();
  #idBeforeSearch?: string;
  #menu?: BarMenuView;
  #serverFilters?: ServerFilters;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .filter__item-main .chip': this.openFiltersMenu,
      'click .btn-filters__edit': () => this.#openEditor(this.getActiveFilter()),
      'click .filter__item-by button': this.openSortMenu,
      'click .filter__item-sort button': this.onDirectionClick,
      'click .filter__item-settings button': () =>
        openListSettings(this.module, this.options.listViewMetaRef),
      ...own,
    });
  }

  override globalEvents(): GlobalEvents {
    return { ...super.globalEvents(), 'app:filters:changed': (id) => this.onFiltersChanged(id) };
  }

  override initialize(options: FiltersOptions): void {
    super.initialize(options);
    const left = this.#canRemember() ? readListState(this.#stateName) : {};
    this.isFilterEnabled = result(this.#settings, 'isFilterEnabled', true);
    if (this.isFilterEnabled) this.#startFilters(left.filter);
    const { fields, order } = this.getListOrder(left.sorting);
    this.sortableFields = fields;
    this.sortState = order;
  }

  get #settings(): FilterSettings {
    return this.options.initOptions ?? this.options;
  }

  /** The list shows records of all modules. */
  get isSearchBar(): boolean {
    return isSearchModule(this.module);
  }

  // What the template shows

  get activeFilter(): SavedFilter | undefined {
    return this.getActiveFilter();
  }

  /** The button only shows the name of the filter. */
  get isInactive(): boolean {
    return Boolean(this.#settings.isInactive);
  }

  get canEditFilter(): boolean {
    return this.#canEdit(this.getActiveFilter());
  }

  #canEdit(filter?: SavedFilter): boolean {
    return Boolean(filter?.custom && hasScreen(this.editorType));
  }

  get sortLabel(): string | undefined {
    return find(this.sortableFields, { name: this.sortState?.field })?.label;
  }

  get directionLabel(): string {
    return app.lang.get(this.#isAscending ? 'LBL_MOBILE_ASCENDING' : 'LBL_MOBILE_DESCENDING');
  }

  get directionIcon(): string {
    return this.#isAscending ? 'qicon-arrow-up' : 'qicon-arrow-down';
  }

  get #isAscending(): boolean {
    return this.sortState?.direction === 'asc';
  }

  /** The user can arrange the fields of the list items. */
  get isConfigurableListEnabled(): boolean {
    const { isConfigurableListEnabled, listViewMetaRef = 'list' } = this.options;
    const hasFields = app.metadata.getView(this.module, listViewMetaRef)?.panels?.[0]?.fields.length;
    return Boolean(isConfigurableListEnabled ?? hasFields) && hasScreen('list-settings-edit');
  }

  /** Keeps the focus on the focused button. */
  protected override _render(): void {
    keepFocus(this.$el, () => super._render());
  }

  /** Shows or hides the whole bar. */
  toggle(isVisible: boolean): void {
    this.$el.toggleClass('filters-hidden', !isVisible);
  }

  // Conditions for the list, and what is remembered

  /** The conditions that the list sends to the server. */
  getPreparedState(): ListState {
    const { params, filter_definition: filter } = this.getActiveFilter() ?? {};
    const { field, direction } = this.sortState ?? {};
    return {
      ...params,
      ...(filter?.length && { filter }),
      ...(field && { order_by: `${field}:${direction}` }),
    };
  }

  get #stateName(): string {
    const { parentModule, link } = this.context.attributes;
    return this.options.lastStateStoreKey ?? `filters:${parentModule ?? this.module}:${link ?? ''}`;
  }

  /** Choices in a record picker or during a search are not remembered. */
  #canRemember(): boolean {
    const isPicker = this.options.subType === 'selector';
    return this.#settings.isStatePersistent !== false && !isPicker && !this.#isSearching;
  }

  #remember(changes: LeftListState): void {
    if (this.#canRemember()) rememberListState(this.#stateName, changes);
  }

  // The filters, and the selected one

  #startFilters(leftId?: string): void {
    const { initialFilter, predefinedFilters } = this.#settings;
    const hasMetadata = app.supportedFeatures.filters && !this.isSearchBar;
    this.#readyFilters = hasMetadata
      ? getMetadataFilters(this.module, initialFilter)
      : { filters: getCompatibleFilters(this.module) };
    this.filters = this._getAvailableFilters();
    const defaultId = this.isSearchBar ? RECENTLY_VIEWED : this.#readyFilters.defaultId;
    const wishes = [leftId, find(predefinedFilters, 'active')?.id, defaultId];
    this.#activeId = chooseFilter(this.filters, wishes)?.id;
  }

  /** The user's own filters, the default ones, and those of the screen. */
  _getAvailableFilters(): SavedFilter[] {
    if (!this.isFilterEnabled) return [];
    const others = [...this.#readyFilters.filters, ...(this.#settings.predefinedFilters ?? [])];
    if (!app.supportedFeatures.filters) return others;
    const view = this._stringType === 'filters' ? undefined : this._stringType;
    const own = getStoredFilters(this.module).filter((filter) => filter.view === view);
    const recents = this.isSearchBar && !this.#isSearching ? [getRecentsFilter()] : [];
    return [...own, ...others, ...recents];
  }

  getActiveFilter(): SavedFilter | undefined {
    return chooseFilter(this.filters, [this.#activeId]);
  }

  getFilter(id?: string): SavedFilter | undefined {
    return this.filters.find((filter) => filter.id === id);
  }

  setActiveFilter(filter: SavedFilter | undefined): void {
    if (!filter) return;
    const former = this.getActiveFilter();
    if (former?.id !== filter.id) this.#previousId = former?.id;
    this.#activeId = filter.id;
    this.#remember({ filter: filter.id });
    this.render();
  }

  /** The list couldn't be loaded with the filter: returns to the previous one, or shows all records. */
  resetToPreviousFilter(): void {
    const others = this.filters.filter(({ id }) => id !== this.getActiveFilter()?.id);
    this.setActiveFilter(chooseFilter(others, [this.#previousId]));
    // The previous filter may fail as well, so only try it once.
    this.#previousId = undefined;
  }

  /** Whether the filter uses a field that no longer exists or is hidden from the user, as far as the device knows. */
  get isFilterOutdated(): boolean {
    const { module } = this;
    // Lists of several modules have none, and the app's own description of a module lacks some of the server's fields.
    if (!module || app.baseMetadata.modules?.[module]) return false;
    const fields = app.metadata.getField({ module });
    return listNames(this.getActiveFilter()?.filter_definition).some(
      (name) => !Object.hasOwn(fields, name) || !canRead(module, name),
    );
  }

  /** The filter is outdated: shows all records instead. Returns false if there is no other filter. */
  giveUpFilter(): boolean {
    this.#outdated.add(this.getActiveFilter()?.id);
    const others = this.filters.filter(({ id }) => !this.#outdated.has(id));
    this.setActiveFilter(chooseFilter(others, []));
    return others.length > 0;
  }

  /**
   * Starts or ends a search. The filter stays selected, but one that was chosen while searching all modules is reset.
   */
  toggleSearchMode(isOn: boolean, searchText = ''): void {
    if (!this.filters.length) return;
    const former = this.getActiveFilter();
    const isOver = this.#isSearching && !isOn;
    if (isOn && !this.#isSearching) this.#idBeforeSearch = former?.id;
    this.#isSearching = isOn;
    this.filters = this._getAvailableFilters();
    const id = isOver && this.isSearchBar ? this.#idBeforeSearch : former?.id;
    this.setActiveFilter(this.getFilter(id) ?? this.getActiveFilter());
    if (!isOn && !searchText && this.getActiveFilter()?.id !== former?.id) this.#announceFilter();
  }

  /** Tells the list that the filter or its conditions have changed. */
  #announceFilter(): void {
    this.trigger('filter:changed', this.getPreparedState());
  }

  // Choosing a filter

  /** Users can create their own filters for the list. */
  get isCustomFiltersSupported(): boolean {
    const { module, isSearchBar, editorType } = this;
    const isAllowed =
      app.acl.hasAccess('create', 'Filters') && !app.metadata.getModule(module, 'isBwcEnabled');
    if (!isAllowed || !app.supportedFeatures.filters || !hasScreen(editorType)) return false;
    const groups = Object.values(getFilterGroups(module));
    const isWanted = groups.length > 0 && groups.every(({ create }) => create !== false);
    return isSearchBar || (isWanted && !this.#isSearching);
  }

  openFiltersMenu(): void {
    this.#menu = BarMenuView.open({
      template: 'filters-menu',
      title: app.lang.get('LBL_MOBILE_FILTER'),
      getAnchor: () => this.el.querySelector('.filter__item-main > button'),
      getChoices: () => this.filters.map((filter) => this.#toChoice(filter)),
      onSelect: (id) => this.#choose(this.getFilter(id)),
      onCreate: this.isCustomFiltersSupported ? () => this.#openEditor() : undefined,
      onReload: () => {
        app.alert.dismissAll('error');
        this.#updateMenu();
      },
      onCancel: () => this.#serverFilters?.abort(),
    });
    if (app.supportedFeatures.filters && !this.#isSearching && !this.isSearchBar) this.#updateMenu();
  }

  #toChoice({ id, name, local }: SavedFilter): Choice {
    const label = isTemporaryFilterId(id) ? 'LBL_FILTER_TEMPORARY' : local && 'LBL_FILTER_LOCAL';
    const isActive = id === this.getActiveFilter()?.id;
    return { id, name, isActive, hint: label ? app.lang.get(label) : undefined };
  }

  /** A filter that was only applied, not saved, disappears when another one is selected. */
  #choose(filter: SavedFilter | undefined): void {
    if (!filter) return;
    // The list can't use it, but the user can correct or delete it.
    if (this.#outdated.has(filter.id) && this.#canEdit(filter)) {
      this.#openEditor(filter);
      return;
    }
    const isNew = filter.id !== this.getActiveFilter()?.id;
    if (getTemporaryFilter(this.filters) && !isTemporaryFilterId(filter.id)) {
      dropStoredFilter(this.module, FILTER_TEMP_ID);
      this.filters = this._getAvailableFilters();
    }
    if (!isNew) return;
    this.setActiveFilter(filter);
    this.#announceFilter();
  }

  // The user's filters on the server

  /** The menu shows the device's copies until the server has answered. */
  async #updateMenu(): Promise<void> {
    if (this.#settings.shouldFetchFilters === false) return;
    const menu = this.#menu;
    menu?.showProgress('loading');
    // The user wants to see the menu first.
    await untilPainted();
    if (this.disposed || menu?.disposed) return;
    try {
      await this.#followServer();
    } catch {
      this.#menu?.showProgress('failed');
      return;
    }
    if (!this.disposed && !this.#menu?.disposed) this.#menu?.refresh();
  }

  /** The active filter may have been changed or deleted on another device. Rejects with the request's error. */
  async #followServer(): Promise<void> {
    this.#serverFilters ??= new ServerFilters(this.module);
    // The list adds the device's position to its own copies.
    const former = this._getAvailableFilters();
    await this.#serverFilters.refresh();
    if (this.disposed) return;
    const id = this.getActiveFilter()?.id;
    this.filters = this._getAvailableFilters();
    this.render();
    const active = this.getActiveFilter();
    const conditions = former.find((filter) => filter.id === id)?.filter_definition;
    if (active?.id !== id || !isEqual(active?.filter_definition, conditions)) this.#announceFilter();
  }

  /** Filters were saved or deleted. Selects the one with the given id, which may only be on the server yet. */
  async onFiltersChanged(id?: string): Promise<void> {
    this.#outdated.clear();
    this.filters = this._getAvailableFilters();
    if (id && !this.getFilter(id) && isOnline() && this.#settings.shouldFetchFilters !== false) {
      this.#serverFilters ??= new ServerFilters(this.module);
      await this.#serverFilters.refresh().catch(logError);
      if (this.disposed) return;
      this.filters = this._getAvailableFilters();
    }
    this.setActiveFilter(this.getFilter(id) ?? this.getActiveFilter());
    this.#announceFilter();
  }

  /** The type of the screen for editing filters. */
  get editorType(): FilterEditorName {
    return this.isSearchBar ? 'global-search-filter-edit-view' : 'filter-edit';
  }

  #openEditor(filter?: SavedFilter): void {
    const getDefaultFilterName = (base?: string) => this._getDefaultFilterName(base);
    const data = { filter: filter ?? getDefaultFilterName(), module: this.module, getDefaultFilterName };
    openFilterEditor(this.editorType, data, this.context);
  }

  _getDefaultFilterName(base = app.lang.get('LBL_FILTER_MY_FILTER')): { name: string } {
    return { name: getDefaultFilterName(this.filters, base) };
  }

  // The sort order

  getListOrder(remembered?: Partial<SortOrder>): ListOrder {
    const { isSortEnabled = true, sortingConfig, sortingMetaRef, defaultSortingField } = this.options;
    if (!isSortEnabled) return { fields: [] };
    if (sortingConfig) {
      return { fields: sortByLabel(sortingConfig.sortableFields), order: sortingConfig.sortState };
    }
    const { module } = this;
    return getListOrder({ module, viewName: sortingMetaRef, defaultField: defaultSortingField, remembered });
  }

  /** Changes the sort order and tells the list. */
  #changeOrder(changes: Partial<SortOrder>): void {
    const order = this.sortState && { ...this.sortState, ...changes };
    if (!order || isEqual(order, this.sortState)) return;
    this.sortState = order;
    this.#remember({ sorting: order });
    this.render();
    this.trigger('sort:changed', this.getPreparedState());
  }

  openSortMenu(): void {
    this.#menu = BarMenuView.open({
      template: 'sort-menu',
      title: app.lang.get('LBL_MOBILE_SORT_BY'),
      getAnchor: () => this.el.querySelector('.filter__item-by > button'),
      getChoices: () =>
        this.sortableFields.map(({ name, label }) => {
          return { id: name, name: label, isActive: name === this.sortState?.field };
        }),
      onSelect: (field) => this.#changeOrder({ field }),
    });
  }

  onDirectionClick(): void {
    this.#changeOrder({ direction: this.#isAscending ? 'desc' : 'asc' });
  }

  // Life on the screen

  override onDetachFromDom(): void {
    this.#serverFilters?.abort();
    super.onDetachFromDom();
  }

  protected override _dispose(): void {
    this.#menu?.dispose();
    this.#serverFilters?.abort();
    this.#serverFilters?.dispose();
    super._dispose();
  }

  // For extensions

  setSortingEnabled(isEnabled: boolean): void {
    this.isSortingInactive = !isEnabled;
    this.render();
  }
}

function hasScreen(name: ViewName): boolean {
  return app.componentRegistry.hasView(name);
}
