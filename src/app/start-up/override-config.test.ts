/*
 * Checks that overrideConfig fills in the offline settings that an extension drops, and keeps
 * those that it sets.
 */
import { expect, test } from 'vitest';
import { type AppConfig, app } from '../../framework/app';
import { createConfig } from '../config/config';
import { overrideConfig } from './override-config';

test('an extension switches a part of the sync off by removing it, and keeps all modules by removing the list', () => {
  const settings = { enabled: true, interval: 60, priority: 0 };
  const change = ({ offline }: AppConfig) => {
    Reflect.deleteProperty(offline, 'exclude');
    Object.assign(offline.syncManager, { executors: { txLog: settings, greet: settings } });
  };
  Object.assign(app, { config: createConfig(), tarvo: { overrideConfig: change } });
  overrideConfig();
  const { exclude, syncManager } = app.config.offline;
  expect(exclude).toEqual([]);
  // `wins` is missing from the new executors, so it returns from the defaults with `enabled:
  // false`.
  expect(syncManager.executors).toMatchObject({ txLog: settings, greet: settings, wins: { enabled: false } });

  // Replaces the whole `offline` object, so `syncTimeout` has to come from the defaults, while
  // `enabled: false` wins over them.
  const switchOff = (config: AppConfig) => Object.assign(config, { offline: { enabled: false } });
  app.tarvo.overrideConfig = switchOff;
  overrideConfig();
  expect(app.config.offline).toMatchObject({
    enabled: false,
    syncManager: { syncTimeout: expect.any(Number) },
  });
});
