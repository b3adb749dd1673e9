import { app } from '../../framework/app';
import type { Subpanel } from '../../framework/metadata/metadata-types';

declare module '../../app/stores/settings-store' {
  interface StoredSettings {
    /** The links of each module in the user's order. */
    relatedModules: { [module: string]: string[] };
  }
}

const store = 'relatedModules';

/** Stores the user's order of the related records for each module. */
export const relatedModulesOrder = {
  /** The links in order. Undefined if the user hasn't changed it. */
  getItems(module: string): string[] | undefined {
    return app.settingsStore.getSetting({ store, name: module });
  },

  saveItems(entries: Pick<Subpanel, 'context'>[], module: string): void {
    const value = entries.map(({ context }) => context.link);
    app.settingsStore.setSetting({ store, name: module, value });
  },
};
