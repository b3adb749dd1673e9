import { mapValues } from 'lodash-es';
import { app } from '../../framework/app';
import { callSafely } from '../../framework/call-safely';
import { offline as defaults } from '../config/offline';

/** Lets an extension change the settings, and fills in what offline mode needs of those that it has removed. */
export function overrideConfig(): void {
  const { syncManager } = defaults;
  const missing = mapValues(syncManager.executors, (options) => ({ ...options, enabled: false }));
  callSafely('The function that changes the settings', () => app.tarvo.overrideConfig?.(app.config));
  const { offline } = app.config;
  offline.exclude ??= [];
  offline.syncManager.executors = { ...missing, ...offline.syncManager.executors };
}
