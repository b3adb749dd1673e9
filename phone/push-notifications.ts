/*
 * Delivers two kinds of notifications to the app: those that arrive as window events, and those
 * that the app schedules itself. Both reach it through the callback that `initialize` stores, as a
 * "notificationclick".
 */
import type { PushEvent } from '../src/plugins/native-calls.ts';
import { ask } from './dialogs.ts';
import { getSetting } from './settings.ts';
import type { Announcements, Answers } from './stand-in-phone.ts';

/** The user taps a notification from the server that names a record. */
export const NOTIFICATION = 'phone:notification';

declare global {
  interface WindowEventMap {
    [NOTIFICATION]: CustomEvent<{ module_name: string; record_id: string }>;
  }
}

/**
 * Until the app initializes, taps have no effect.
 */
let tellApp: (event: PushEvent) => void = () => {};

export const pushEvents: Announcements['PushNotification'] = {
  initialize(tell) {
    tellApp = tell;
    tell({ name: 'initialize' });
    // Repeated initialization replaces the callback but adds no second listener, because the
    // function is the same.
    window.addEventListener(NOTIFICATION, openNotification);
  },
};

function openNotification({ detail }: WindowEventMap[typeof NOTIFICATION]): void {
  // `detail` comes last, so an event can bring its own `notification_type`.
  const data = { notification_type: 'record_assigned', ...detail };
  tellApp({ name: 'notificationclick', data: { data } });
}

/** Shows the app's own notifications. */
export const pushNotifications: Answers['PushNotification'] = {
  getUserPermission: () => getSetting('notifications') !== 'forbidden',
  getDeviceToken: () => 'stand-in-phone',
  async showLocalNotification(title, body, data, _id, delay) {
    await new Promise((resolve) => setTimeout(resolve, delay));
    const { button } = await ask({ title, message: body, buttonLabels: ['Close', 'Open'] });
    if (button === 2) tellApp({ name: 'notificationclick', data: { notification: { title, body }, data } });
  },
};
