import { Stores } from '../../app/stores/settings-store';
import { app } from '../../framework/app';
import type { SortOrder } from '../../framework/records/bean-collection';
import { membersOf } from '../../framework/utils/members';

/** The filter and sort order that a list had when the user left it. */
export interface LeftListState {
  /** The id of the selected filter. */
  filter?: string;
  sorting?: Partial<SortOrder>;
}

const store = Stores.LAST_STATE;

export function readListState(name: string): LeftListState {
  // The cast is safe: only `rememberListState` writes this setting.
  return { ...membersOf(app.settingsStore.getSetting({ store, name })) };
}

export function rememberListState(name: string, changes: LeftListState): void {
  app.settingsStore.setSetting({ store, name, value: { ...readListState(name), ...changes } });
}
