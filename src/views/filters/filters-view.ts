import type { SortOrder } from '../../framework/records/bean-collection';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import type { ListState } from '../list/list-state';
import type { SavedFilter } from './saved-filter';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    filters: typeof FiltersView;
  }
}

export interface SortableField {
  name: string;
  label: string;
}

/** A metadata filter that a record picker starts with, and what fills its gaps. */
export interface InitialFilter {
  initial_filter?: string;
  filter_populate?: Record<string, unknown>;
  /** Attribute of the related record to the field that it fills. */
  filter_relate?: Record<string, string>;
  initial_filter_label?: string;
  relatedModel?: { get(name: string): unknown };
}

/** What the screen around the bar can decide; also read from `initOptions`, where there are some. */
export interface FilterSettings {
  shouldFetchFilters?: boolean;
  /** False forgets filter and order when the screen is left. */
  isStatePersistent?: boolean;
  /** The button only says which filter is in use. */
  isInactive?: boolean;
  isFilterEnabled?: boolean | (() => boolean);
  predefinedFilters?: SavedFilter[];
}

export interface FiltersOptions extends TarvoViewOptions, FilterSettings {
  /** "selector" in record pickers, which remember nothing. */
  subType?: string;
  isSortEnabled?: boolean;
  sortingConfig?: { sortableFields: SortableField[]; sortState: SortOrder };
  /** The list view of the module's metadata whose fields can be sorted by. */
  sortingMetaRef?: string;
  defaultSortingField?: string;
  listViewMetaRef?: string;
  isConfigurableListEnabled?: boolean;
  /** Name under which filter and order are remembered, in place of the screen's own. */
  lastStateStoreKey?: string;
}

/**
 * The bar above a list with the filter in use and the order of the records. It says what has changed with
 * "filter:changed" and "sort:changed", each with the prepared state.
 */
export class FiltersView extends StaticView {
  declare options: FiltersOptions;
  override _stringType = 'filters';
  override className = 'view__filters';
  filters: SavedFilter[] = [];
  sortableFields: SortableField[] = [];
  sortState?: SortOrder;

  /** What the list has to ask the server for. */
  getPreparedState(): ListState {
    return {};
  }

  getActiveFilter(): SavedFilter | undefined {
    return undefined;
  }

  getFilter(id: string): SavedFilter | undefined {
    return this.filters.find((filter) => filter.id === id);
  }

  setActiveFilter(_filter: SavedFilter | undefined): void {}

  /** The list could not be loaded with the filter just chosen: the one before is in use again. */
  resetToPreviousFilter(): void {}

  /** While the user searches, the bar remembers nothing. */
  toggleSearchMode(_isOn: boolean, _searchText?: string): void {}

  toggle(isVisible: boolean): void {
    this.$el.toggleClass('filters-hidden', !isVisible);
  }

  setSortingEnabled(_isEnabled: boolean): void {}
}
