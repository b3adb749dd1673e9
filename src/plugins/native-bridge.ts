import type { NativeCalls, NativeListeners } from './native-calls';

/** The interface of the phone's web view: runs an action of a service and answers through a callback. */
export interface NativeBridge {
  exec(
    success: (answer: unknown) => void,
    failure: (error: unknown) => void,
    service: string,
    action: string,
    args?: unknown[],
  ): void;
}

declare global {
  interface Window {
    nativeBridge?: NativeBridge;
  }
}

/** The phone expects these actions without an argument list, not with an empty one. */
const callsWithoutList: Partial<{ [Service in keyof NativeCalls]: (keyof NativeCalls[Service])[] }> = {
  CallerId: ['isAvailable', 'openSettings', 'requestPermissions'],
  MDMPlugin: ['getManagedConfig'],
  PushNotification: [
    'getUserPermission',
    'getDeviceToken',
    'clearAllNotifications',
    'unregisterFromNotifications',
  ],
};

/** The phone's services that show something over the app. */
const servicesWithScreen: (keyof NativeCalls)[] = [
  'ActionSheet',
  'BarcodeScanner',
  'BrowseURL',
  'Dialogs',
  'EmailComposer',
  'FileViewerPlugin',
  'InAppBrowser',
  'LocalSecurityPlugin',
  'PhoneDialer',
  'SMSComposer',
  'ShareSheet',
];

let screenRequestedAt = Number.NEGATIVE_INFINITY;

type Action<Calls, Service extends keyof Calls> = keyof Calls[Service] & string;
type Arguments<Call> = Call extends (...args: infer Args) => unknown ? Args : never;
type Answer<Call> = Call extends (...args: never) => infer Result ? Result : never;

/** Whether the app runs on a phone instead of in a plain browser. */
export function hasNativeBridge(): boolean {
  return window.nativeBridge !== undefined;
}

/**
 * When the app last asked the phone to show something over it, in the time of events. That takes a moment, in which the app
 * still gets every tap.
 */
export const getScreenRequestTime = (): number => screenRequestedAt;

/** Call this when something opens over the app without a call to the phone's services, such as the file chooser. */
export function noteScreenRequest(): void {
  screenRequestedAt = performance.now();
}

/** Calls a function of the phone and waits for its answer. */
export function callNative<
  Service extends keyof NativeCalls & string,
  Name extends Action<NativeCalls, Service>,
>(
  service: Service,
  action: Name,
  ...args: Arguments<NativeCalls[Service][Name]>
): Promise<Answer<NativeCalls[Service][Name]>> {
  if (servicesWithScreen.includes(service)) noteScreenRequest();
  return new Promise((resolve, reject) => {
    // The table of calls defines the type of the answer.
    const success = (answer: unknown) => resolve(answer as Answer<NativeCalls[Service][Name]>);
    const hasList = !callsWithoutList[service]?.some((name) => name === action);
    exec(success, reject, service, action, hasList ? args : undefined);
  });
}

/** Registers a callback that the phone calls with every report until the app ends. */
export function listenToNative<
  Service extends keyof NativeListeners & string,
  Name extends Action<NativeListeners, Service>,
>(
  service: Service,
  action: Name,
  args: Arguments<NativeListeners[Service][Name]>,
  onAnswer: (answer: Answer<NativeListeners[Service][Name]>) => void,
  onError: (error: unknown) => void,
): void {
  exec(
    (answer) => onAnswer(answer as Answer<NativeListeners[Service][Name]>),
    onError,
    service,
    action,
    args,
  );
}

function exec(...call: Parameters<NativeBridge['exec']>): void {
  const [, failure, service, action] = call;
  if (window.nativeBridge) window.nativeBridge.exec(...call);
  else failure(new Error(`There is no phone to answer ${service}.${action}`));
}
