import { app } from '../../framework/app';

declare module '../../framework/app' {
  interface Services {
    settingsStore: SettingsStore;
  }
}

/** The settings stores by what they hold. */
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

/** What the general settings hold. Whoever owns a setting declares it here by merging. */
export interface GeneralSettings extends FreeSettings {
  /** 0 follows the phone, 1 is light, 2 is dark. */
  colorTheme?: 0 | 1 | 2;
  emailClient?: string;
  'app-version'?: string;
}

/** What each store holds: setting name to value. */
export interface StoredSettings extends Record<StoreName, FreeSettings> {
  settings: GeneralSettings;
}

interface Place<Store extends StoreName, Name> {
  store: Store;
  name: Name;
}

/**
 * Named settings that survive a restart, each store one entry of the cache. Most are deleted when another user signs
 * in. `app.loginManager.setSetting` keeps a setting for each user.
 */
export class SettingsStore {
  readonly Stores = Stores;

  /** Everything in a store; an empty object when nothing is. */
  getCachedItem<Store extends StoreName>(store: Store): Partial<StoredSettings[Store]> {
    // The entry is written by this class alone, from values of these types.
    return (app.cache.get(store) ?? {}) as Partial<StoredSettings[Store]>;
  }

  getSetting<Store extends StoreName, Name extends keyof StoredSettings[Store]>({
    store,
    name,
  }: Place<Store, Name>): StoredSettings[Store][Name] | undefined {
    return this.getCachedItem(store)[name];
  }

  /** Stores one setting; an object in place of the name stores each of its members. */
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

  /** Removes everything in a store. */
  cleanStore({ store }: { store?: StoreName }): void {
    if (store) app.cache.cut(store);
  }
}
