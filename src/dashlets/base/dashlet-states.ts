import { reject } from 'lodash-es';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';

declare module '../../app/stores/settings-store' {
  interface GeneralSettings {
    /** The user's choices for each dashlet, as JSON. */
    dashlet_states?: string;
  }
}

/** Whose records a dashlet shows: the user's own, or those of their teams. */
export type Visibility = 'user' | 'group';

/** The user's choices for a dashlet. The same dashlet on another dashboard has its own. */
export interface DashletState {
  dashboardId?: string;
  dashletId: string;
  visibility?: Visibility;
  filters?: Attributes;
}

type DashletPlace = Pick<DashletState, 'dashboardId' | 'dashletId'>;

const NAME = 'dashlet_states';

export function findDashletState({ dashboardId, dashletId }: DashletPlace): DashletState | undefined {
  return readStates().find((state) => state.dashboardId === dashboardId && state.dashletId === dashletId);
}

export function storeDashletState(state: DashletState): void {
  const { dashboardId, dashletId } = state;
  const others = reject(
    readStates(),
    (each) => each.dashboardId === dashboardId && each.dashletId === dashletId,
  );
  const value = JSON.stringify([...others, state]);
  app.settingsStore.setSetting({ store: app.settingsStore.Stores.SETTINGS, name: NAME, value });
}

/** Returns no states if the text can't be parsed. */
function readStates(): DashletState[] {
  const text = app.settingsStore.getSetting({ store: app.settingsStore.Stores.SETTINGS, name: NAME });
  try {
    const states: unknown = JSON.parse(text ?? '[]');
    return Array.isArray(states) ? states : [];
  } catch {
    return [];
  }
}
