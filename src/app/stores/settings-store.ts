import { app } from '../../framework/app';

declare module '../../framework/app' {
  interface Services {
    settingsStore: SettingsStore;
  }
}

/** The settings stores by purpose. */
export const Stores = {
  /** Theme, e-mail client, known servers and other general settings. */
  SETTINGS: 'settings',
  /** Where the user left off. */
  LAST_STATE: 'lastState',
  /** Fields shown in lists, by module. */
  LISTS_SETTINGS: 'listSettings',
  /** Order of the main menu. */
  MAIN_MENU: 'mainMenu',
  /** Order of the related modules on record screens. */
  RELATED_MODULES: 'relatedModules',
  CALENDAR: 'calendar',
  CALLER_ID: 'callerId',
  /** Columns of report tables, by dashlet. */
  TABLES_SETTINGS: 'tablesSettings',
} as const;

export type StoreName = (typeof Stores)[keyof typeof Stores];

interface FreeSettings {
  [name: string]: unknown;
}

/** Types of the general settings. Each module declares its own settings here through declaration merging. */
export interface GeneralSettings extends FreeSettings {
  /** 0 follows the phone, 1 is light, 2 is dark. */
  colorTheme?: 0 | 1 | 2;
  emailClient?: string;
  'app-version'?: string;
}

/** Types of each store's settings: setting name to value. */
export interface StoredSettings extends Record<StoreName, FreeSettings> {
  settings: GeneralSettings;
}

interface Place<Store extends StoreName, Name> {
  store: Store;
  name: Name;
}

/**
 * Named settings that survive a restart. Each store is one entry of the cache. Most are deleted when another user signs
 * in. To keep a setting per user, call `app.loginManager.setSetting`.
 */
export class SettingsStore {
  readonly Stores = Stores;

  /** Returns all settings of a store, or an empty object. */
  getCachedItem<Store extends StoreName>(store: Store): Partial<StoredSettings[Store]> {
    // Only this class writes the entry, with values of these types.
    return (app.cache.get(store) ?? {}) as Partial<StoredSettings[Store]>;
  }

  getSetting<Store extends StoreName, Name extends keyof StoredSettings[Store]>({
    store,
    name,
  }: Place<Store, Name>): StoredSettings[Store][Name] | undefined {
    return this.getCachedItem(store)[name];
  }

  /** Stores one setting. If the name is an object, stores each of its members. */
  setSetting<Store extends StoreName, Name extends keyof StoredSettings[Store]>({
    store,
    name,
    value,
  }:
    | (Place<Store, Name> & { value: StoredSettings[Store][Name] })
    | (Place<Store, Partial<StoredSettings[Store]>> & { value?: undefined })): void {
    const changes = typeof name === 'object' ? name : { [name]: value };
    app.cache.set(store, { ...this.getCachedItem(store), ...changes });
  }

  /** Removes one setting or several. */
  removeSetting<Store extends StoreName>({
    store,
    name,
  }: Place<Store, keyof StoredSettings[Store] | (keyof StoredSettings[Store])[] | undefined>): void {
    if (!name) return;
    const settings = this.getCachedItem(store);
    for (const each of Array.isArray(name) ? name : [name]) delete settings[each];
    app.cache.set(store, settings);
  }

  /** Removes all settings of a store. */
  cleanStore({ store }: { store?: StoreName }): void {
    if (store) app.cache.cut(store);
  }
}
