import type { SortOrder } from '../../framework/records/bean-collection';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import type { SortableField } from './list-order';
import type { InitialFilter } from './populate-filter';
import type { SavedFilter } from './saved-filter';

/** What the screen around the bar can decide; read from `initOptions`, where there are some. */
export interface FilterSettings {
  shouldFetchFilters?: boolean;
  /** False forgets filter and order when the screen is left. */
  isStatePersistent?: boolean;
  /** The button only says which filter is in use. */
  isInactive?: boolean;
  isFilterEnabled?: boolean | (() => boolean);
  predefinedFilters?: SavedFilter[];
  initialFilter?: InitialFilter;
}

export interface FiltersOptions extends TarvoViewOptions, FilterSettings {
  initOptions?: FilterSettings & TarvoViewOptions['initOptions'];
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
