import { biometry } from './biometry.ts';
import { database } from './database.ts';
import { device } from './device.ts';
import { dialogs } from './dialogs.ts';
import { keychain } from './keychain.ts';
import { network } from './network.ts';
import { otherApps } from './other-apps.ts';
import { standInPhone } from './stand-in-phone.ts';

/**
 * Lets the page run as on a phone. In its address, `?phone=android` makes it an Android phone and `?phone=off`
 * leaves a plain web page.
 */
const platform = new URLSearchParams(location.search).get('phone') ?? 'ios';

if (platform !== 'off') {
  window.nativeBridge = standInPhone(
    {
      ...device(platform === 'android' ? 'android' : 'ios'),
      ...dialogs,
      ...otherApps,
      LocalSecurityPlugin: biometry,
      Keychain: keychain,
      Database: database(),
    },
    { Network: network },
  );
  const tell = (name: string) => document.dispatchEvent(new Event(name));
  window.addEventListener('load', () => tell('deviceready'));
  document.addEventListener('visibilitychange', () => tell(document.hidden ? 'pause' : 'resume'));
}
