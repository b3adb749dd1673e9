import type { Announcements } from './stand-in-phone.ts';

/** The browser's connection counts as Wi-Fi. A phone also tells the document when it comes and goes. */
export const network: Announcements['Network'] = {
  watch(tell) {
    const tellType = () => tell(navigator.onLine ? 'wifi' : 'none');
    tellType();
    for (const name of ['online', 'offline']) {
      window.addEventListener(name, () => {
        tellType();
        document.dispatchEvent(new Event(name));
      });
    }
  },
};
