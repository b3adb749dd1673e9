import { app } from '../framework/app';

declare module '../framework/app' {
  interface Services {
    cookieConsent: CookieConsent;
  }
}

/** A sign-in that may need the user's consent to cookies. */
export interface ConsentingLogin {
  serverUrl: string;
  userName: string;
}

/** Asks users once per server whether they accept cookies. */
export class CookieConsent {
  /** The server stores the answer. The device stores it too, in case the server doesn't. */
  checkCookieConsent(login: ConsentingLogin): boolean {
    return app.user.get('cookie_consent') === true || app.cache.get(getKey(login)) === true;
  }

  askCookieConsent(): Promise<boolean> {
    return app.dialogs.showConfirm(app.lang.get('LBL_USE_COOKIES_CONFIRM'), {
      title: app.lang.get('LBL_USE_COOKIES_CONFIRM_TITLE'),
      buttonLabels: [app.lang.get('LBL_CANCEL_BUTTON_LABEL'), app.lang.get('LBL_CONTINUE')],
    });
  }

  setConsentForCookies(login: ConsentingLogin): void {
    app.cache.set(getKey(login), true);
  }
}

function getKey({ serverUrl, userName }: ConsentingLogin): string {
  return `COOKIE_CONSENT_FOR_${serverUrl}__${userName}`;
}
