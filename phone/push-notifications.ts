import type { PushEvent } from '../src/plugins/native-calls.ts';
import { ask } from './dialogs.ts';
import type { Announcements, Answers } from './stand-in-phone.ts';

let tellApp: (event: PushEvent) => void = () => {};

export const pushEvents: Announcements['PushNotification'] = {
  initialize(tell) {
    tellApp = tell;
    tell({ name: 'initialize' });
  },
};

/** Shows the app's own notifications. Nobody sends it any from outside. */
export const pushNotifications: Answers['PushNotification'] = {
  getUserPermission: () => true,
  getDeviceToken: () => 'stand-in-phone',
  async showLocalNotification(title, body, data, _id, delay) {
    await new Promise((resolve) => setTimeout(resolve, delay));
    const { button } = await ask({ title, message: body, buttonLabels: ['Close', 'Open'] });
    if (button === 2) tellApp({ name: 'notificationclick', data: { notification: { title, body }, data } });
  },
};
