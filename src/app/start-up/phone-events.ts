import { requestEvents } from '../../framework/api/request-events';
import { app } from '../../framework/app';
import { callNative, listenToNative } from '../../plugins/native-bridge';
import type { NativeMessage } from '../../plugins/native-calls';
import { logError } from '../logger';

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** A message from the native side of the app. */
    nativeMessage: [message: NativeMessage];
  }
}

/** Listens to native messages on Android. On an iPhone, shows network activity in the status bar. */
export function listenToPhone(): void {
  if (!app.isNative) return;
  if (app.platform.android) listenToMessages();
  else if (app.platform.ios) showNetworkActivity();
}

function listenToMessages(): void {
  const announce = (message: NativeMessage) => {
    if (message.target !== 'nativemessageplugin') app.trigger('nativeMessage', message);
  };
  listenToNative('NativeMessage', 'startListening', [], announce, logError);
}

function showNetworkActivity(): void {
  requestEvents.addEventListener('ajaxSend', () => tellIndicator('start'));
  requestEvents.addEventListener('ajaxComplete', () => tellIndicator('stop'));
}

function tellIndicator(action: 'start' | 'stop'): void {
  callNative('NetworkActivity', action).catch(() => {});
}
