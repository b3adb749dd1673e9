import { mapValues } from 'lodash-es';
import { app } from '../../framework/app';
import { callSafely } from '../../framework/call-safely';
import { offline as defaults } from '../config/offline';

/** Lets an extension change the settings, and fills in what offline mode needs of those that it has removed. */
export function overrideConfig(): void {
  const missing = mapValues(defaults.syncManager.executors, (options) => ({ ...options, enabled: false }));
  callSafely('The function that changes the settings', () => app.tarvo.overrideConfig?.(app.config));
  // A short way to switch offline mode off is `config.offline = { enabled: false }`.
  const { offline } = app.config;
  const syncManager = { ...defaults.syncManager, ...offline?.syncManager };
  syncManager.executors = { ...missing, ...syncManager.executors };
  app.config.offline = { ...defaults, ...offline, exclude: offline?.exclude ?? [], syncManager };
}
