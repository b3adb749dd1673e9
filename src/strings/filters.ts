/** Searching lists, filtering them, and putting their records in order. */
export const filters = {
  LBL_MOBILE_SEARCH_PLACEHOLDER: 'Search {{{searchCriteria}}}',
  LBL_TAG_OFFLINE_READ_NOT_SUPPORTED: 'Tags can only be searched while you are online.',
  LBL_MOBILE_NO_TAGS: 'No tags begin like this',
  LBL_MOBILE_CLOSE_TAGS: 'Close the tags',

  LBL_MOBILE_FILTER: 'Filter',
  LBL_RECORDS: 'Records',
  LBL_FAVORITES_FILTER: 'My Favorites',
  LBL_FILTER_CREATE_NEW: 'Build Filter',
  LBL_FILTER_EDIT: 'Edit Filter',
  LBL_FILTER_MY_FILTER: 'My filter',
  LBL_FILTER_LOCAL: 'Local filter',
  LBL_FILTER_TEMPORARY: 'Temporary filter',
  LBL_MOBILE_FILTER_IS_NOT_AVAILABLE: 'This filter needs a connection.',
  ERR_FILTERS_FETCHING: 'Unable to fetch your filters',

  LBL_MOBILE_SORT_BY: 'Sort by',
  LBL_MOBILE_ASCENDING: 'In ascending order',
  LBL_MOBILE_DESCENDING: 'In descending order',
  LBL_LIST_SETTINGS_TITLE: 'Arrange the list',
};
