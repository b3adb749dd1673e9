import type { SortOrder } from '../../framework/records/bean-collection';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import type { SortableField } from './list-order';
import type { InitialFilter } from './populate-filter';
import type { SavedFilter } from './saved-filter';

/** Settings of the bar that the surrounding screen can pass in `initOptions`. */
export interface FilterSettings {
  shouldFetchFilters?: boolean;
  /** If false, the filter and sort order are reset when the user leaves the screen. */
  isStatePersistent?: boolean;
  /** The button only shows the name of the filter. */
  isInactive?: boolean;
  isFilterEnabled?: boolean | (() => boolean);
  predefinedFilters?: SavedFilter[];
  initialFilter?: InitialFilter;
}

export interface FiltersOptions extends TarvoViewOptions, FilterSettings {
  initOptions?: FilterSettings & TarvoViewOptions['initOptions'];
  /** "selector" in record pickers, which don't remember the filter or order. */
  subType?: string;
  isSortEnabled?: boolean;
  sortingConfig?: { sortableFields: SortableField[]; sortState: SortOrder };
  /** The list view in the module's metadata that defines the sortable fields. */
  sortingMetaRef?: string;
  defaultSortingField?: string;
  listViewMetaRef?: string;
  isConfigurableListEnabled?: boolean;
  /** The key for storing the filter and sort order, instead of the screen's own. */
  lastStateStoreKey?: string;
}
