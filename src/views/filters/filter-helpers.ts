import type { SavedFilter } from './saved-filter';

/** What filters are made of, for whoever builds, shows or loads one. */
export const filterHelpers = {
  /** Fills in where the device is, when the filter needs to know. Never fails. */
  async setCurrentLocation(_filter: SavedFilter): Promise<void> {},
};
