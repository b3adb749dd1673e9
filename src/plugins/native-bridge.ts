import type { NativeCalls, NativeListeners } from './native-calls';

/** What the phone's web view offers to the page: an action of a service, which answers through a callback. */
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

/** Actions that the phone expects without a list of arguments, not with an empty one. */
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

type Action<Calls, Service extends keyof Calls> = keyof Calls[Service] & string;
type Arguments<Call> = Call extends (...args: infer Args) => unknown ? Args : never;
type Answer<Call> = Call extends (...args: never) => infer Result ? Result : never;

/** Whether the app runs on a phone, not as a plain page in a browser. */
export function hasNativeBridge(): boolean {
  return window.nativeBridge !== undefined;
}

/** Asks the phone for something and waits for its answer. */
export function callNative<
  Service extends keyof NativeCalls & string,
  Name extends Action<NativeCalls, Service>,
>(
  service: Service,
  action: Name,
  ...args: Arguments<NativeCalls[Service][Name]>
): Promise<Answer<NativeCalls[Service][Name]>> {
  return new Promise((resolve, reject) => {
    // The table of calls fixes what the phone answers.
    const success = (answer: unknown) => resolve(answer as Answer<NativeCalls[Service][Name]>);
    const hasList = !callsWithoutList[service]?.some((name) => name === action);
    exec(success, reject, service, action, hasList ? args : undefined);
  });
}

/** Has the phone call back whenever there is news, until the app ends. */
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
