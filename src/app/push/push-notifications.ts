import { every, isNil } from 'lodash-es';
import { app } from '../../framework/app';
import { callSafely } from '../../framework/call-safely';
import { membersOf, recordsOf } from '../../framework/utils/members';
import type { LocalNotification } from '../../plugins/device-services';
import { callNative, listenToNative } from '../../plugins/native-bridge';
import type { PushEvent } from '../../plugins/native-calls';
import { logError } from '../logger';
import { withholdHashes } from '../start-up/auth-store';
import { sendKeptSignOut } from './kept-sign-out';
import { openNotification } from './open-notification';

declare module '../../framework/app' {
  interface Services {
    pushNotifications: PushNotifications;
  }
}

/** States of the phone's registration with the server. */
export const PushStatus = {
  NOT_INITIALIZED: -1,
  OK: 0,
  BLOCKED_BY_USER: 1,
  INTERNAL_ERROR: 2,
  TOKEN_REGISTER_ERROR: 3,
  UNKNOWN_ERROR: 4,
  NEED_LOGIN: 5,
} as const;

type Status = (typeof PushStatus)[keyof typeof PushStatus];

/** The services that deliver notifications to phones. */
const PushService = { FCM: 'android', APNS: 'ios', APNS_SANDBOX: 'ios_sandbox' } as const;

/** The user's choice of notifications. */
export const NotificationSettings = {
  USER_MENTIONED: 'mobile_notification_on_mention',
  RECORD_ASSIGNED: 'mobile_notification_on_assignment',
} as const;

const CACHE_KEY = 'push_notifications';

/** What an extension can add to the start of the phone's push service. */
export interface PushOptions {
  /** 1 if the phone reports a notification as "notificationreceive" while the app is open, instead of showing it. */
  onForegroundMsg?: 0 | 1;
  /** The name of the app's notifications in the settings of an Android phone. */
  channelTitle?: string;
  /** Functions for events of the phone, by the name of the event. The app's own ones run, too. */
  events?: Record<string, (data: unknown) => void>;
}

/** Ends a failed registration with a status. */
class RegistrationError extends Error {
  readonly status: Status;

  constructor(status: Status, cause?: unknown) {
    super('The phone could not be registered for notifications', { cause });
    this.status = status;
  }
}

/** Registers the phone with the server, so that it receives the user's notifications. */
export class PushNotifications {
  // For extensions: the values of the status, and the names of the services
  readonly Status = PushStatus;
  readonly PushService = PushService;
  #status: Status = PushStatus.NOT_INITIALIZED;
  readonly #settings: Omit<PushOptions, 'events'> = {};
  readonly #events: Required<PushOptions>['events'] = {};
  /** The latest start of the phone's push service. The phone may never answer it. */
  #started?: { settings: string; isAnswered: boolean };
  #registration: Promise<void> = Promise.resolve();

  isSupported(): boolean {
    return (
      app.config.pushNotificationLocal.enabled && app.supportedFeatures.pushNotifications && app.isNative
    );
  }

  /** Registers the phone at every start. If that fails, the app continues without notifications. */
  async initialize({ events, ...settings }: PushOptions = {}): Promise<Status> {
    Object.assign(this.#settings, settings);
    Object.assign(this.#events, events);
    // Extensions run before the app starts. It then uses what they have passed.
    if (!app.started) return this.#status;
    if (!this.isSupported()) return this.uninitialize();
    await this.#start();
    return this.registerForNotifications();
  }

  async uninitialize(): Promise<Status> {
    app.cache.cut(CACHE_KEY);
    this.#status = PushStatus.NOT_INITIALIZED;
    return this.#status;
  }

  /** Starts the phone's push service once, and again for other settings. It keeps calling back while the app runs. */
  async #start(): Promise<void> {
    const { onForegroundMsg = 0, channelTitle = app.lang.get('LBL_NOTIFICATIONS_CHANNEL') } = this.#settings;
    const settings = JSON.stringify(this.#settings);
    if (this.#started?.isAnswered && this.#started.settings === settings) return;
    const start = { settings, isAnswered: false };
    this.#started = start;
    await new Promise<void>((resolve, reject) => {
      const onEvent = (event: PushEvent) => {
        start.isAnswered = true;
        // The phone may go on reporting to the listener of an earlier start.
        if (event.name !== 'initialize' && this.#started === start) this.#handle(event);
        resolve();
      };
      listenToNative('PushNotification', 'initialize', [onForegroundMsg, channelTitle], onEvent, reject);
    });
  }

  #handle({ name, data }: PushEvent): void {
    if (!this.isSupported()) return;
    const own = this.#events[name];
    if (own) callSafely(`The extension's function for "${name}"`, () => own(data));
    if (name === 'notificationclick') openNotification(membersOf(data).data);
    if (name !== 'tokenreceive') return;
    if (data) this.registerForNotifications();
    else this.#status = PushStatus.INTERNAL_ERROR;
  }

  // Registration

  async registerForNotifications(): Promise<Status> {
    try {
      const token = await this.#askPhone();
      await this.#register(token);
      this.#status = PushStatus.OK;
    } catch (error) {
      logError(error);
      this.#status = error instanceof RegistrationError ? error.status : PushStatus.UNKNOWN_ERROR;
    }
    return this.#status;
  }

  async #askPhone(): Promise<string> {
    if (!app.api.isAuthenticated()) throw new RegistrationError(PushStatus.NEED_LOGIN);
    if (!(await this.getUserPermission())) throw new RegistrationError(PushStatus.BLOCKED_BY_USER);
    return this.readTokenFromDevice().catch((error) => {
      throw new RegistrationError(PushStatus.INTERNAL_ERROR, error);
    });
  }

  /**
   * If two registrations ran at the same time, the server would keep both and notify the user twice. Calls to the phone
   * don't wait for each other, because it may never answer one.
   */
  #register(token: string): Promise<void> {
    const registering = this.#registration.then(() => this.#sendToken(token));
    this.#registration = registering.catch(() => {});
    return registering;
  }

  async #sendToken(token: string): Promise<void> {
    await sendKeptSignOut();
    // Ignore the registration of another user.
    if (this.#readCache().userId !== app.user.id) app.cache.cut(CACHE_KEY);
    try {
      await this.#replaceRegistration(token);
    } catch (error) {
      throw new RegistrationError(PushStatus.TOKEN_REGISTER_ERROR, error);
    }
  }

  async #replaceRegistration(token: string): Promise<void> {
    const known = this.readTokenFromCache();
    const id = known && (await this.#findRegistration(known));
    if (id) await app.api.callAsync('delete', app.api.buildURL('MobileDevices', 'delete', { id }));
    const registration = { device_id: token, device_platform: this.getServiceProviderName() };
    await app.api.callAsync('create', app.api.buildURL('MobileDevices', 'create'), registration);
    app.cache.set(CACHE_KEY, JSON.stringify({ userId: app.user.id, token }));
  }

  async #findRegistration(token: string): Promise<string | undefined> {
    const params = { filter: [{ $and: [{ device_id: token }] }] };
    const url = app.api.buildURL('MobileDevices', 'read', null, params);
    const [registration] = recordsOf(await app.api.callAsync('read', url));
    return registration?.id ? String(registration.id) : undefined;
  }

  /** Asks the user, unless they have already decided. */
  getUserPermission(): Promise<boolean> {
    return callNative('PushNotification', 'getUserPermission');
  }

  /** Returns the token that the push service has given this phone. */
  readTokenFromDevice(): Promise<string> {
    return callNative('PushNotification', 'getDeviceToken');
  }

  /** Returns the push service for this phone. */
  getServiceProviderName(): (typeof PushService)[keyof typeof PushService] {
    if (!app.platform.ios) return PushService.FCM;
    return app.config.pushNotificationLocal.isDebug ? PushService.APNS_SANDBOX : PushService.APNS;
  }

  /** Returns the token that identifies this phone on the server. */
  readTokenFromCache(): string | undefined {
    const { token } = this.#readCache();
    return token === undefined ? undefined : String(token);
  }

  #readCache(): Record<string, unknown> {
    const text = app.cache.get(CACHE_KEY);
    if (!text) return {};
    try {
      return membersOf(JSON.parse(String(text)));
    } catch {
      app.cache.cut(CACHE_KEY);
      logError('Invalid json was stored for push notifications');
      return {};
    }
  }

  // Notification preferences

  /** Returns the preferences that the server offers this user. */
  getSupportedNotificationsTypes(): string[] {
    if (!this.isSupported()) return [];
    return Object.values(NotificationSettings).filter((name) => !isNil(app.user.getPreference(name)));
  }

  /** Saves the user's preferences on the server. */
  async saveKorvelSettings(preferences: Record<string, boolean>): Promise<void> {
    // The server knows the change before the app gets its new hash. It must not ask for a sync because of that.
    withholdHashes(['userpref:hash']);
    const save = new Promise<void>((resolve, reject) => {
      app.user.updatePreferences(preferences, (error) => (error ? reject(error) : resolve()));
    });
    // The user service doesn't take over what was turned off, and the server may not answer again.
    const takeOver = () => {
      for (const [name, isOn] of Object.entries(preferences)) app.user.setPreference(name, isOn);
    };
    await save
      .then(takeOver)
      .finally(readUser)
      .catch((error: unknown) => {
        const isSaved = (isOn: boolean, name: string) => Boolean(app.user.getPreference(name)) === isOn;
        // Perhaps only the response got lost.
        if (!every(preferences, isSaved)) throw error;
      });
  }

  showLocalNotification({ title = '', body = '', data, id = '', delay = 0 }: LocalNotification): void {
    if (this.#status === PushStatus.NOT_INITIALIZED || this.#status === PushStatus.BLOCKED_BY_USER) {
      logError('Push notifications were not initialized or blocked by a user.');
      return;
    }
    callNative('PushNotification', 'showLocalNotification', title, body, data, id, delay).catch(logError);
  }

  // For extensions

  getStatus(): Status {
    return this.#status;
  }
}

/** Reads what the server has saved. The response to the save may have got lost. */
async function readUser(): Promise<void> {
  if (!app.api.isAuthenticated()) return;
  const error = await new Promise((resolve) => app.user.load(resolve));
  if (error) app.userCache.saveUser();
}
