import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { MapsApps } from '../../app/device/maps-apps';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import calendar from '../calendar';

const mentions = page.getByRole('switch', { name: 'Mentions' });
const weekStart = page.getByLabelText('Week start day');
const emailApp = page.getByLabelText('Email App');
const cancel = page.getByRole('button', { name: 'Cancel' });

const readChoice = (field: typeof weekStart) => (field.element() as HTMLSelectElement).value;

test.each<[which: string, open: () => unknown, change: () => unknown, read: () => unknown]>([
  [
    'of the app',
    () => app.controller.navigate('Settings'),
    () => emailApp.selectOptions('This app'),
    () => readChoice(emailApp),
  ],
  [
    'of notifications',
    () => app.controller.navigate('NotificationSettings'),
    () => mentions.click(),
    () => (mentions.element() as HTMLInputElement).checked,
  ],
  [
    'of the calendar',
    async () => {
      app.controller.navigate('Calendar');
      await page.getByRole('button', { name: 'Calendar Settings' }).click();
    },
    () => weekStart.selectOptions('Tuesday'),
    () => readChoice(weekStart),
  ],
])(
  'changed settings %s are only lost when the user cancels or says so',
  async (_which, open, change, read) => {
    startScreens({ user: { id: 'sally', preferences: { mobile_notification_on_mention: true } } });
    app.augment('mapsApps', new MapsApps());
    enterArea(calendar);
    vi.spyOn(app.loginManager, 'getRestVersion').mockReturnValue('11_13');
    vi.spyOn(app.pushNotifications, 'isSupported').mockReturnValue(true);
    const showConfirm = vi.spyOn(app.dialogs, 'showConfirm').mockResolvedValue(false);
    app.controller.navigate('About');
    await open();
    await expect.element(cancel).toBeVisible();
    const before = read();
    await change();
    const changed = read();
    expect(changed).not.toBe(before);
    const ways = [() => app.controller.handleBackButton(), () => app.controller.openFromOutside('Accounts')];
    for (const [index, leave] of ways.entries()) {
      await leave();
      await expect.poll(() => showConfirm).toHaveBeenCalledTimes(index + 1);
      expect(read()).toBe(changed);
    }

    await cancel.click();
    await expect.element(cancel).not.toBeInTheDocument();
    await open();
    await expect.poll(read).toBe(before);
    expect(showConfirm).toHaveBeenCalledTimes(ways.length);

    await change();
    showConfirm.mockResolvedValue(true);
    app.controller.handleBackButton();
    await expect.element(cancel).not.toBeInTheDocument();
    expect(showConfirm).toHaveBeenCalledTimes(ways.length + 1);
  },
);
