import { logError, logProd } from '../app/logger';
import { app } from '../framework/app';

export interface LogoutOptions {
  /** The next user starts afresh; 1 and "1" count as true. */
  clear?: boolean | number | string;
  /** Forgets the screen that was on show. */
  resetRoute?: boolean;
  /** Nobody is asked. Changes that could not be sent wait on the device. */
  isForced?: boolean;
}

/**
 * Signs out and shows the login screen, whatever the server says to it. False when the user stays, because changes could
 * not be sent.
 */
export async function logout({ clear, resetRoute, isForced }: LogoutOptions = {}): Promise<boolean> {
  const isCleared = clear === true || Number(clear) === 1;
  app.activeComponents.closeAll();
  app.overlayManager.show('logout', {
    templateOptions: { spinner: true, tint: true, message: 'LBL_MOBILE_WAIT' },
  });
  if (!isForced && (await app.offlineProvider?.confirmSignOut()) === false) {
    app.overlayManager.hide('logout');
    return false;
  }
  // A sign-in that came to nothing may have left it for a step that never came.
  app.localSecurityManager.resetTempCredential();
  const pageUrl = await signOut(isCleared);
  if (app.isNative && app.api.isExternalLogin()) handleExternalLogout(pageUrl).catch(logError);
  app.loginManager.handleLogout();
  if (isCleared || resetRoute) app.controller.navigate('#');
  app.loginManager.resetRestVersion();
  app.router.login();
  return true;
}

/** Ends the sign-in where the user has signed in, too: nobody else gets in with it. */
async function handleExternalLogout(pageUrl?: string): Promise<void> {
  logProd('Running external logout');
  // The login screen may be for another server.
  const { siteUrl } = app.config;
  const { signOutOnPage } = await app.areas.load('externalLogin');
  await signOutOnPage(siteUrl, pageUrl);
}

/** Settles with the address of the page, if there is one, on which the user has to sign out as well. */
function signOut(isCleared: boolean): Promise<string | undefined> {
  return new Promise((resolve) => {
    let pageUrl: string | undefined;
    const success = (answer: { url?: string } | null) => {
      logProd('User has been logged out');
      pageUrl = answer?.url;
    };
    const options = {
      timeout: app.config.loginSettings.logoutTimeout,
      device_id: app.pushNotifications.readTokenFromCache(),
    };
    app.logout({ success, complete: () => resolve(pageUrl) }, isCleared, options);
  });
}
