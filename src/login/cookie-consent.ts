declare module '../framework/app' {
  interface Services {
    cookieConsent: CookieConsent;
  }
}

/** A sign-in for which consent to cookies is given or missing. */
export interface ConsentingLogin {
  serverUrl: string;
  userName: string;
}

/** Asks users once for each server whether they agree to cookies. */
export class CookieConsent {
  checkCookieConsent(_login: ConsentingLogin): boolean {
    return true;
  }

  async askCookieConsent(): Promise<boolean> {
    return true;
  }

  setConsentForCookies(_login: ConsentingLogin): void {}
}
