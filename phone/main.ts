/*
 * Turns the page into a phone as soon as it is imported, unless the address switches that off. The
 * browser's own functions are replaced first, then the bridge is put together from one table of
 * answers and one of repeated reports, and last come the events of the app's life cycle. All of
 * this runs synchronously during the import.
 */
import { leaveAppForFiles, tellApp } from './app-switch.ts';
import { biometry } from './biometry.ts';
import { callers } from './callers.ts';
import { database } from './database.ts';
import { device, type PhonePlatform, USER_AGENTS } from './device.ts';
import { closeOnBack, dialogs } from './dialogs.ts';
import { fileSystem } from './file-system.ts';
import { fileViewer } from './file-viewer.ts';
import { inAppBrowser } from './in-app-browser.ts';
import { keychain } from './keychain.ts';
import { nativeMessages } from './native-messages.ts';
import { cutRequests, network } from './network.ts';
import { otherApps } from './other-apps.ts';
import { imitatePosition } from './position.ts';
import { pushEvents, pushNotifications } from './push-notifications.ts';
import { standInPhone } from './stand-in-phone.ts';
import { telephone } from './telephone.ts';
import { imitateWebView } from './web-view.ts';

/**
 * Makes the page behave as on a phone. `?phone=android` in the address selects an Android phone, and `?phone=off` a
 * plain web page.
 */
const choice = new URLSearchParams(location.search).get('phone');

// No parameter or an unfamiliar value, such as `?phone=tablet`, selects an iPhone.
if (choice !== 'off') startPhone(choice === 'android' ? 'android' : 'ios');

function startPhone(platform: PhonePlatform): void {
  imitateWebView(USER_AGENTS[platform]);
  cutRequests();
  imitatePosition();
  closeOnBack();
  // Caller names and the app's SQL calls share this one object.
  const databases = database();
  window.nativeBridge = standInPhone(
    {
      ...device(platform),
      ...dialogs,
      ...otherApps,
      CallerId: callers(databases),
      Database: databases,
      FileSystem: fileSystem,
      FileViewerPlugin: fileViewer,
      InAppBrowser: inAppBrowser,
      Keychain: keychain,
      LocalSecurityPlugin: biometry,
      PhoneDialer: telephone(platform),
      PushNotification: pushNotifications,
    },
    { NativeMessage: nativeMessages, Network: network, PushNotification: pushEvents },
  );
  leaveAppForFiles();
  // The bridge is already in place when "load" fires, so the app can call it on "deviceready".
  window.addEventListener('load', () => tellApp('deviceready'));
  document.addEventListener('visibilitychange', () => tellApp(document.hidden ? 'pause' : 'resume'));
}
