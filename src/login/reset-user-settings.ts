import { pick } from 'lodash-es';
import { setFontSize } from '../app/device/font-size';
import { syncTheme } from '../app/device/theme';
import { Stores } from '../app/stores/settings-store';
import { app } from '../framework/app';
import { forgetUser } from './user-cache';

/** Settings of the device, which stay when another user signs in. */
const LASTING_SETTINGS = [
  'loginManager:loginConfigs',
  'loginManager:currentConfigId',
  'loginManager:idmConfig',
  'loginManager:offeredConfig',
  'kLocalSecurityConfigKey',
  // Each belongs to its user.
  'hasDrafts',
  'uploads',
];

const USER_STORES = [
  Stores.LAST_STATE,
  Stores.LISTS_SETTINGS,
  Stores.MAIN_MENU,
  Stores.CALENDAR,
  Stores.CALLER_ID,
  Stores.TABLES_SETTINGS,
];

/** Deletes everything that the previous user has left on the device. `keepsUser` means that the new one is known. */
export async function resetUserSettings({ keepsUser = false } = {}): Promise<void> {
  const { settingsStore } = app;
  // Some name the previous user's records, and stay until they are closed.
  for (const key of app.alert.getAll().keys()) app.alert.dismiss(key);
  app.setupBuddyManager.resetPref();
  for (const store of USER_STORES) settingsStore.cleanStore({ store });
  app.bulkLoader?.reset();
  app.pushNotifications.uninitialize();
  const lasting = pick(settingsStore.getCachedItem(Stores.SETTINGS), LASTING_SETTINGS);
  settingsStore.cleanStore({ store: Stores.SETTINGS });
  settingsStore.setSetting({ store: Stores.SETTINGS, name: lasting });
  if (!keepsUser) forgetUser();
  app.tarvo.dashboards.cleanDashboardsCache();
  app.connectorsManager.cleanCache();
  app.localSecurityManager.resetCredentials();
  app.localSecurityManager.resetTempCredential();
  app.navigation.history.forgetAddress();
  app.drafts?.forgetScreens();
  setFontSize(app.loginManager.getSetting('fontSize'));
  syncTheme();
  await Promise.all([cleanStores(), app.callerId?.reset({ isHardReset: true, isForced: true })]);
}

/** Clears the other data that the device stores besides the settings. */
async function cleanStores(): Promise<void> {
  app.enumOptionsManager.clearCache();
  await Promise.all(Object.values(app.tarvo.stores).map((bucket) => bucket.cutAll()));
}
