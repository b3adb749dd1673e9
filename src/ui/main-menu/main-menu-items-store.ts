import type { MainMenuItem } from '../customization-api';

/** Keeps the order in which the user has the modules in the main menu. */
export const mainMenuItemsStore = {
  /** The entries as the user has ordered them, else as the server has. */
  getMenuItems(): MainMenuItem[] {
    return [];
  },

  saveItems(_items: MainMenuItem[]): void {},

  /** Takes in what the server has added and removed. */
  onSyncComplete(): void {},
};
