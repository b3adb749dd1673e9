import { getCountries } from './countries';
import { getCurrentLocationFilterDefs, setCurrentLocation } from './current-location';
import * as operators from './filter-operators';
import { FiltersManager } from './filters-manager';
import { FILTER_TEMP_ID, getTemporaryFilter, isTemporaryFilterId } from './saved-filter';

/** What filters are made of, under one name for extensions. The app's own code imports the members. */
export const filterHelpers = {
  ...operators,
  FILTER_TEMP_ID,
  /** Attribute of an edited filter: it is saved under a name, not only applied. */
  FIELD_PERMANENT: 'is_filter_permanent',
  FiltersManager,
  getCountries,
  getCurrentLocationFilterDefs,
  getTemporaryFilter,
  isTemporaryFilterId,
  setCurrentLocation,
};
