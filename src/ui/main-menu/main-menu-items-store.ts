import { compact, difference, sortBy, uniq } from 'lodash-es';
import { app } from '../../framework/app';
import type { MainMenuItem } from '../customization-api';

declare module '../../framework/app' {
  interface Services {
    mainMenuItemsStore: typeof mainMenuItemsStore;
  }
}

declare module '../../app/stores/settings-store' {
  interface StoredSettings {
    mainMenu: { menuItems?: MainMenuItem[]; [name: string]: unknown };
  }
}

const MODULE_RANK = 10;

const place = { store: 'mainMenu', name: 'menuItems' } as const;

/** Stores the user's order of the modules in the main menu. */
export const mainMenuItemsStore = {
  /**
   * Returns the entries that are available now, in the user's order, or else in the server's order. The user's order
   * starts with the entries that are new since the user set it.
   */
  getMenuItems(): MainMenuItem[] {
    const present = this.getMetaMenuItems();
    const stored = this.getStoredMenuItems();
    if (!stored) return present;
    const kept = uniq(compact(stored.map((item) => present.find(isSameAs(item)))));
    return [...difference(present, kept), ...kept];
  },

  saveItems(items: MainMenuItem[]): void {
    app.settingsStore.setSetting({ ...place, value: items });
  },

  /** Updates the user's order after a sync. */
  onSyncComplete(): void {
    if (this.getStoredMenuItems()) this.saveItems(this.getMenuItems());
  },

  /** The entries in the user's order. Those of extensions that only have a function get the present one, or are left out. */
  getStoredMenuItems(): MainMenuItem[] | undefined {
    const stored = app.settingsStore.getSetting(place);
    // Another version of the app may have stored something else.
    if (!Array.isArray(stored)) return undefined;
    const own = app.customizationApi.getCustomMainMenuItems();
    return stored.flatMap((item: MainMenuItem) =>
      item.hasHandler ? (own.find(isSameAs(item)) ?? []) : item,
    );
  },

  /** The entries that are available now, in the server's order. */
  getMetaMenuItems(): MainMenuItem[] {
    const modules = app.metadata.getModuleNames({ filter: ['visible', 'display_tab'], access: 'list' });
    const items = modules.map((module) => ({
      route: module,
      label: app.lang.getModuleName(module, { plural: true }),
      rank: MODULE_RANK,
    }));
    return sortBy([...items, ...app.customizationApi.getCustomMainMenuItems()], 'rank');
  },
};

/** An entry without a route of its own gets a different one in each run, so its label identifies it. */
function isSameAs({ label, route, hasHandler }: MainMenuItem): (item: MainMenuItem) => boolean {
  return (item) => (hasHandler ? item.label === label : item.route === route);
}
