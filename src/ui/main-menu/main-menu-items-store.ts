import { compact, difference, sortBy } from 'lodash-es';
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
  /** Returns the entries in the user's order, or else in the server's order. */
  getMenuItems(): MainMenuItem[] {
    return getStoredMenuItems() ?? getMetaMenuItems();
  },

  saveItems(items: MainMenuItem[]): void {
    app.settingsStore.setSetting({ ...place, value: items });
  },

  /** Updates the user's order after a sync. New modules come first. */
  onSyncComplete(): void {
    const stored = getStoredMenuItems();
    if (!stored) return;
    const present = getMetaMenuItems();
    const kept = compact(stored.map(({ route }) => present.find((item) => item.route === route)));
    this.saveItems([...difference(present, kept), ...kept]);
  },
};

/** Functions can't be stored, and an entry without a route of its own gets a different one in each run. */
function getStoredMenuItems(): MainMenuItem[] | undefined {
  const stored = app.settingsStore.getSetting(place);
  // Another version of the app may have stored something else.
  if (!Array.isArray(stored)) return undefined;
  const custom = app.customizationApi.getCustomMainMenuItems();
  const items = compact(stored.map((item) => (item.hasHandler ? custom.find(hasLabelOf(item)) : item)));
  // Entries that extensions have added since then come first, like new modules.
  return [...custom.filter(({ route }) => !items.some((item) => item.route === route)), ...items];
}

function hasLabelOf({ label }: MainMenuItem): (item: MainMenuItem) => boolean {
  return (item) => item.label === label;
}

function getMetaMenuItems(): MainMenuItem[] {
  const modules = app.metadata.getModuleNames({ filter: ['visible', 'display_tab'], access: 'list' });
  const items = modules.map((module) => ({
    route: module,
    label: app.lang.getModuleName(module, { plural: true }),
    rank: MODULE_RANK,
  }));
  return sortBy([...items, ...app.customizationApi.getCustomMainMenuItems()], 'rank');
}
