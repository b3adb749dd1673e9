import type { Answers } from './stand-in-phone.ts';

/** Secrets are kept until the tab is closed, so that the user stays signed in after a reload. */
export const keychain: Answers['Keychain'] = {
  getForKey(key, service) {
    const value = sessionStorage.getItem(entry(service, key));
    if (value === null) throw new Error('There is no such entry');
    return value;
  },
  setForKey: (key, value, service) => sessionStorage.setItem(entry(service, key), value),
  removeForKey: (key, service) => sessionStorage.removeItem(entry(service, key)),
};

const entry = (service: string, key: string) => `keychain:${service}:${key}`;
