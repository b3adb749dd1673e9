import { getSetting, SETTING_CHANGE } from './settings.ts';
import type { Announcements } from './stand-in-phone.ts';

/** The browser refuses this port at once, without sending a request. */
const NOWHERE = 'http://localhost:1/';

const isConnected = () => navigator.onLine && getSetting('network') !== 'none';

/**
 * The browser's connection counts as Wi-Fi, unless the settings say mobile data. Like a phone, also sends "online" and
 * "offline" events to the document.
 */
export const network: Announcements['Network'] = {
  watch(tell) {
    let wasConnected = isConnected();
    const update = () => {
      tell(isConnected() ? (getSetting('network') ?? 'wifi') : 'none');
      if (isConnected() === wasConnected) return;
      wasConnected = isConnected();
      document.dispatchEvent(new Event(wasConnected ? 'online' : 'offline'));
    };
    update();
    for (const name of ['online', 'offline', SETTING_CHANGE]) window.addEventListener(name, update);
  },
};

/** Makes requests fail while the phone is set to have no network. */
export function cutRequests(): void {
  const { open } = XMLHttpRequest.prototype;
  XMLHttpRequest.prototype.open = function (method: string, url: string | URL, ...rest: unknown[]) {
    // `open` has two signatures. Pass on everything after the address unchanged.
    Reflect.apply(open, this, [method, isConnected() ? url : NOWHERE, ...rest]);
  };
}
