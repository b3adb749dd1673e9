import { find, isEqual, result } from 'lodash-es';
import { app } from '../../framework/app';
import type { SortOrder } from '../../framework/records/bean-collection';
import { StaticView } from '../../ui/static-view';
import type { ListState } from '../list/list-state';
import { chooseFilter } from './choose-filter';
import { getStoredFilters } from './filter-store';
import type { FilterSettings, FiltersOptions } from './filters-options';
import { type LeftListState, readListState, rememberListState } from './left-list-state';
import { getListOrder, type ListOrder, type SortableField, sortByLabel } from './list-order';
import {
  getCompatibleFilters,
  getMetadataFilters,
  getRecentsFilter,
  isSearchModule,
  RECENTLY_VIEWED,
  type ReadyFilters,
} from './ready-filters';
import type { SavedFilter } from './saved-filter';

/** Knows which filter is in use above a list and in which order its records stand, and remembers both. */
export abstract class FilterStateView extends StaticView {
  declare options: FiltersOptions;
  declare module: string;

  isFilterEnabled = true;
  /** The filters to choose from, in the order of the menu. */
  filters: SavedFilter[] = [];
  sortableFields: SortableField[] = [];
  sortState?: SortOrder;

  protected isSearching = false;
  #readyFilters: ReadyFilters = { filters: [] };
  #activeId?: string;
  #previousId?: string;
  #idBeforeSearch?: string;

  override initialize(options: FiltersOptions): void {
    super.initialize(options);
    const left = this.#canRemember() ? readListState(this.#stateName) : {};
    this.isFilterEnabled = result(this.settings, 'isFilterEnabled', true);
    if (this.isFilterEnabled) this.#startFilters(left.filter);
    const { fields, order } = this.getListOrder(left.sorting);
    this.sortableFields = fields;
    this.sortState = order;
  }

  protected get settings(): FilterSettings {
    return this.options.initOptions ?? this.options;
  }

  /** The list has records of all modules. */
  protected get isSearchBar(): boolean {
    return isSearchModule(this.module);
  }

  /** What the list has to ask the server for. */
  getPreparedState(): ListState {
    const { params, filter_definition: filter } = this.getActiveFilter() ?? {};
    const { field, direction } = this.sortState ?? {};
    return {
      ...params,
      ...(filter?.length && { filter }),
      ...(field && { order_by: `${field}:${direction}` }),
    };
  }

  // What is remembered

  get #stateName(): string {
    const { parentModule, link } = this.context.attributes;
    return this.options.lastStateStoreKey ?? `filters:${parentModule ?? this.module}:${link ?? ''}`;
  }

  /** What is chosen in a record picker, or during a search, is forgotten with it. */
  #canRemember(): boolean {
    const isPicker = this.options.subType === 'selector';
    return this.settings.isStatePersistent !== false && !isPicker && !this.isSearching;
  }

  #remember(changes: LeftListState): void {
    if (this.#canRemember()) rememberListState(this.#stateName, changes);
  }

  // The filters, and the one in use

  #startFilters(leftId?: string): void {
    const { initialFilter, predefinedFilters } = this.settings;
    const hasMetadata = app.supportedFeatures.filters && !this.isSearchBar;
    this.#readyFilters = hasMetadata
      ? getMetadataFilters(this.module, initialFilter)
      : { filters: getCompatibleFilters(this.module) };
    this.filters = this._getAvailableFilters();
    const defaultId = this.isSearchBar ? RECENTLY_VIEWED : this.#readyFilters.defaultId;
    const wishes = [leftId, find(predefinedFilters, 'active')?.id, defaultId];
    this.#activeId = chooseFilter(this.filters, wishes)?.id;
  }

  /** The user's own filters, those that are there anyway, and those that the screen brings. */
  _getAvailableFilters(): SavedFilter[] {
    if (!this.isFilterEnabled) return [];
    const others = [...this.#readyFilters.filters, ...(this.settings.predefinedFilters ?? [])];
    if (!app.supportedFeatures.filters) return others;
    const view = this._stringType === 'filters' ? undefined : this._stringType;
    const own = getStoredFilters(this.module).filter((filter) => filter.view === view);
    const recents = this.isSearchBar && !this.isSearching ? [getRecentsFilter()] : [];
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

  /** The list could not be loaded with the filter just chosen: the one before is in use again. */
  resetToPreviousFilter(): void {
    this.setActiveFilter(this.getFilter(this.#previousId));
  }

  /**
   * Enters or leaves the time in which the user searches. The filter stays, but what was chosen during a search of
   * all modules ends with it.
   */
  toggleSearchMode(isOn: boolean, searchText = ''): void {
    if (!this.filters.length) return;
    const former = this.getActiveFilter();
    const isOver = this.isSearching && !isOn;
    if (isOn && !this.isSearching) this.#idBeforeSearch = former?.id;
    this.isSearching = isOn;
    this.filters = this._getAvailableFilters();
    const id = isOver && this.isSearchBar ? this.#idBeforeSearch : former?.id;
    this.setActiveFilter(this.getFilter(id) ?? this.getActiveFilter());
    if (!isOn && !searchText && this.getActiveFilter()?.id !== former?.id) this.announceFilter();
  }

  /** Tells the list that another filter is in use, or the same one with other conditions. */
  protected announceFilter(): void {
    this.trigger('filter:changed', this.getPreparedState());
  }

  // The order

  protected getListOrder(remembered?: Partial<SortOrder>): ListOrder {
    const { isSortEnabled = true, sortingConfig, sortingMetaRef, defaultSortingField } = this.options;
    if (!isSortEnabled) return { fields: [] };
    if (sortingConfig) {
      return { fields: sortByLabel(sortingConfig.sortableFields), order: sortingConfig.sortState };
    }
    const { module } = this;
    return getListOrder({ module, viewName: sortingMetaRef, defaultField: defaultSortingField, remembered });
  }

  /** Puts the records in another order, and tells the list. */
  protected changeOrder(changes: Partial<SortOrder>): void {
    const order = this.sortState && { ...this.sortState, ...changes };
    if (!order || isEqual(order, this.sortState)) return;
    this.sortState = order;
    this.#remember({ sorting: order });
    this.render();
    this.trigger('sort:changed', this.getPreparedState());
  }
}
