import { Stores } from '../../app/stores/settings-store';
import { app } from '../../framework/app';
import type { SortOrder } from '../../framework/records/bean-collection';
import { membersOf } from '../../framework/utils/members';

/** How the user has left a list. */
export interface LeftListState {
  /** The id of the filter in use. */
  filter?: string;
  sorting?: Partial<SortOrder>;
}

const store = Stores.LAST_STATE;

export function readListState(name: string): LeftListState {
  // Only `rememberListState` writes here.
  return { ...membersOf(app.settingsStore.getSetting({ store, name })) };
}

export function rememberListState(name: string, changes: LeftListState): void {
  app.settingsStore.setSetting({ store, name, value: { ...readListState(name), ...changes } });
}
