import { logError, logProd } from '../app/logger';
import { keepSignOut } from '../app/push/kept-sign-out';
import type { HttpError } from '../framework/api/http-error';
import { app } from '../framework/app';
import { forgetCopies } from './forget-copies';

export interface LogoutOptions {
  /** Clears the app for the next user. 1 and "1" count as true. */
  clear?: boolean | number | string;
  /** Forgets the current screen. */
  resetRoute?: boolean;
  /** Signs out without asking the user. Unsent changes stay on the device. */
  isForced?: boolean;
}

/**
 * Signs out and shows the login screen, even if the server doesn't respond. Returns false if the user decides to stay
 * because of unsent changes. Other questions wait: the phone's own dialogs would stay over the login screen.
 */
export function logout(options: LogoutOptions = {}): Promise<boolean> {
  return leave(options).finally(app.interruptions.hold());
}

async function leave({ clear, resetRoute, isForced }: LogoutOptions): Promise<boolean> {
  const isCleared = clear === true || Number(clear) === 1;
  app.activeComponents.closeAll();
  app.overlayManager.show('logout', {
    templateOptions: { spinner: true, tint: true, message: 'LBL_MOBILE_WAIT' },
  });
  if (!isForced && (await app.offlineProvider?.confirmSignOut()) === false) {
    app.overlayManager.hide('logout');
    return false;
  }
  // An unfinished sign-in may have left a password for the setup assistant.
  app.localSecurityManager.resetTempCredential();
  // The app may forget who it was.
  const userId = app.user.get('id');
  const pageUrl = await signOut(isCleared);
  app.interruptions.drop();
  if (!isForced) {
    app.drafts?.clear(userId);
    await forgetCopies();
  }
  if (app.isNative && app.api.isExternalLogin()) handleExternalLogout(pageUrl).catch(logError);
  app.loginManager.handleLogout();
  if (isCleared || resetRoute) app.controller.navigate('#');
  app.loginManager.resetRestVersion();
  app.router.login();
  return true;
}

/** Also signs the user out on the external page, so that nobody else can use that session. */
async function handleExternalLogout(pageUrl?: string): Promise<void> {
  logProd('Running external logout');
  // Read it now, because the login screen may switch to another server.
  const { siteUrl } = app.config;
  const { signOutOnPage } = await app.areas.load('externalLogin');
  await signOutOnPage(siteUrl, pageUrl);
}

/** Resolves with the address of the page where the user must also sign out, if there is one. */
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
    const error = (failure: HttpError) => keepSignOut(failure, options);
    app.logout({ success, error, complete: () => resolve(pageUrl) }, isCleared, options);
  });
}
