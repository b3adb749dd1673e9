import { getSetting, SETTING_CHANGE } from './settings.ts';
import type { Announcements } from './stand-in-phone.ts';

/** The browser refuses this port at once, without asking anybody. */
const NOWHERE = 'http://localhost:1/';

const isConnected = () => navigator.onLine && getSetting('network') !== 'none';

/** The browser's connection counts as Wi-Fi, unless it is set to be a mobile one. A phone also tells the document when it comes and goes. */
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

/** Lets requests fail while the phone is set to have no network. */
export function cutRequests(): void {
  const { open } = XMLHttpRequest.prototype;
  XMLHttpRequest.prototype.open = function (method: string, url: string | URL, ...rest: unknown[]) {
    // `open` has two forms, and both take what comes after the address as it is.
    Reflect.apply(open, this, [method, isConnected() ? url : NOWHERE, ...rest]);
  };
}
