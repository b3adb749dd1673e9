import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { DashboardsManager } from '../../app/dashboards/dashboards-manager';
import { MapsApps } from '../../app/device/maps-apps';
import { Stores } from '../../app/stores/settings-store';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { switchOfflineMode } from './switch-offline-mode';

test('updates the list of map apps when the user returns to the settings', async () => {
  startScreens();
  app.augment('mapsApps', new MapsApps());
  const security = {
    isTouchIdForLoginSetup() {},
    isTouchIdAuthenticationSupported() {},
    resetTempCredential() {},
  };
  Object.assign(app, { localSecurityManager: security });
  const setApps = async (...names: string[]) => {
    app.deviceServices._getAvailableNavigators = vi.fn(async () => names.map((name) => ({ name })));
    await app.mapsApps.updateAvailableMapsApps();
    app.controller.layoutManager.onAppResume();
  };
  await setApps('Maps', 'Waze');
  app.mapsApps.setCurrentApp('Waze');
  app.controller.navigate('Settings');
  const choice = page.getByLabelText('Maps App');
  await expect.element(choice).toHaveValue('Waze');
  await setApps('Maps', 'Compass');
  await expect.element(choice).toHaveValue('Maps');
  await expect.element(choice).toHaveTextContent('MapsCompass');
});

test('a new setting of the type "bool" becomes a switch', async () => {
  startScreens();
  app.augment('mapsApps', new MapsApps());
  const { fields, views } = app.metadata.getModule('Settings') ?? {};
  Object.assign(fields ?? {}, { compact: { name: 'compact', type: 'bool', vname: 'Compact lists' } });
  views?.settings?.meta?.panels?.[0]?.fields.unshift('compact');
  app.controller.navigate('Settings');
  await expect.element(page.getByRole('switch')).toHaveAccessibleName('Compact lists');
  expect(page.getByRole('checkbox').elements()).toEqual([]);
});

test("e-mails open in the phone's app until the user has chosen another one", async () => {
  startScreens();
  app.augment('mapsApps', new MapsApps());
  const choice = page.getByLabelText('Email App');
  const save = page.getByRole('button', { name: 'Save' });
  const getStored = () => app.settingsStore.getSetting({ store: Stores.SETTINGS, name: 'emailClient' });
  app.controller.navigate('About');
  app.controller.navigate('Settings');
  await expect.element(choice).toHaveValue('external');
  await save.click();
  await expect.element(choice).not.toBeInTheDocument();
  expect(getStored()).toBeUndefined();
  app.controller.navigate('Settings');
  await choice.selectOptions('This app');
  await save.click();
  await expect.poll(getStored).toBe('korvel');
});

test('a screen to which the user goes back while a language loads is shown again in that language', async () => {
  startScreens();
  app.augment('mapsApps', new MapsApps());
  const dashboards = new DashboardsManager();
  app.supportedFeatures.dashboards = true;
  Object.assign(app.tarvo, { dashboards });
  app.cache.set('dashboards', [{ id: 'my-day' }]);
  dashboards.start();
  const setLanguage = vi.spyOn(app.lang, 'setLanguage').mockImplementation(() => {});
  app.controller.navigate('About');
  app.controller.navigate('Settings');
  await page.getByLabelText('Language').selectOptions('Deutsch');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => setLanguage).toHaveBeenCalled();
  app.controller.navigate('About');
  const { layoutManager } = app.controller;
  const former = layoutManager.getRootLayout();
  setLanguage.mock.lastCall?.[1]?.();
  await expect.poll(() => layoutManager.getRootLayout() ?? former).not.toBe(former);
  await expect.element(page.getByText('Server Version')).toBeVisible();
  expect(dashboards.getDashboards()).toHaveLength(1);
});

test('keeps the progress on show of somebody who signs in while a language loads for the former user', async () => {
  startScreens();
  app.augment('mapsApps', new MapsApps());
  const setLanguage = vi.spyOn(app.lang, 'setLanguage').mockImplementation(() => {});
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  app.controller.navigate('Settings');
  await page.getByLabelText('Language').selectOptions('Deutsch');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => setLanguage).toHaveBeenCalled();
  app.api.takeTokens({ access_token: 'next' });
  app.overlayManager.show('app:sync');
  setLanguage.mock.lastCall?.[1]?.(new Error('aborted'));
  await expect.poll(() => logged.mock.calls.join()).toContain('aborted');
  expect(app.overlayManager.isActiveGlobal()).toBe(true);
});

test('shows the user that the records on the device are being deleted', async () => {
  startScreens();
  let finish = () => {};
  const stop = () =>
    new Promise<void>((resolve) => {
      finish = resolve;
    });
  Object.assign(app, { offlineProvider: { stop } });
  const end = switchOfflineMode(false);
  const progress = page.getByText('Deleting...');
  await expect.element(progress).toBeVisible();
  finish();
  await end;
  await expect.element(progress).not.toBeInTheDocument();
});

test.each([0, 500])(
  'says that offline mode stays off when the server answers with status %s',
  async (status) => {
    startScreens();
    const failure = new HttpError({ xhr: { status } });
    const start = () => Promise.reject(failure);
    Object.assign(app, { offlineProvider: { start } });
    await switchOfflineMode(true);
    // The list on the next screen can't be loaded either.
    app.error.handleHttpError(failure, undefined, { forceAlert: true });
    await expect.element(page.getByText('Failed to enable offline mode')).toBeVisible();
    expect(app.settingsStore.getSetting({ store: Stores.SETTINGS, name: 'offlineEnabled' })).toBe(false);
  },
);

test("offers the notifications of the server's view", async () => {
  const preferences = { mobile_notification_on_mention: true, mobile_notification_on_assignment: false };
  const fields = [
    { name: 'mentions', label: 'Somebody writes to me', description: 'In comments' },
    { name: 'assignments' },
    { name: 'birthdays' },
  ];
  const views = { notificationSettings: { meta: { panels: [{ fields }] } } };
  startScreens({ user: { id: 'sally', preferences } });
  app.metadata.set({ modules: { NotificationSettings: { _hash: 'n1', views } } });
  Object.assign(app.pushNotifications, { isSupported: () => true });
  app.controller.navigate('NotificationSettings');
  const names = () =>
    page
      .getByRole('switch')
      .elements()
      .map((each) => each.closest('label')?.textContent.trim());
  await expect
    .poll(names)
    .toEqual(['Somebody writes to meIn comments', expect.stringContaining('Assignments')]);
});

test('a message about the connection does not hide that the notifications were saved later', async () => {
  startScreens({ user: { id: 'sally', preferences: { mobile_notification_on_mention: true } } });
  Object.assign(app.pushNotifications, { isSupported: () => true, saveKorvelSettings: async () => {} });
  app.controller.navigate('NotificationSettings');
  await page.getByRole('switch', { name: 'Mentions' }).click();
  const save = page.getByRole('button', { name: 'Save' });
  app.network.type = 'none';
  await save.click();
  await expect.element(page.getByText('only available when device is online')).toBeVisible();
  app.network.type = 'wifi';
  await save.click();
  await expect.element(page.getByText('Saved')).toBeVisible();
});

test('tells in one message that the notifications were not saved, and why', async () => {
  startScreens({ user: { id: 'sally', preferences: { mobile_notification_on_mention: true } } });
  const saveKorvelSettings = async () => {
    app.alert.show('system_error', { level: 'error', messages: 'Internal error' });
    throw new Error();
  };
  Object.assign(app.pushNotifications, { isSupported: () => true, saveKorvelSettings });
  app.controller.navigate('NotificationSettings');
  await page.getByRole('switch', { name: 'Mentions' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.element(page.getByText('Unable to sync with server')).toBeVisible();
  await expect.element(page.getByText('Internal error')).toBeVisible();
  expect(document.querySelectorAll('#alerts .alert')).toHaveLength(1);
});
