/*
 * Passes reads, writes and removals to the app's settings store under one fixed store key, so that
 * callers only give setting names, which are checked against `GeneralSettings`.
 */
import { app } from '../../framework/app';
import { type GeneralSettings, Stores } from './settings-store';

const store = Stores.SETTINGS;

export function readSetting<Name extends keyof GeneralSettings>(name: Name): GeneralSettings[Name] {
  return app.settingsStore.getSetting({ store, name });
}

export function writeSettings(settings: Partial<GeneralSettings>): void {
  app.settingsStore.setSetting({ store, name: settings });
}

export function removeSettings(...names: (keyof GeneralSettings)[]): void {
  app.settingsStore.removeSetting({ store, name: names });
}
