import type { TokenStore } from './api/rest-client';

import type { Context } from './records/context';

/**
 * Services that the rooms around the framework provide, with the members that the framework itself calls.
 * They are optional here because the framework runs without them, in tests for example.
 */
export interface ScreenHistory {
  getCurrentUrl(): string;
}

/** A sign-in for which consent to cookies is given or missing. */
export interface ConsentingLogin {
  serverUrl: string;
  userName: string;
}

export interface CookieConsent {
  checkCookieConsent(login: ConsentingLogin): boolean;
  askCookieConsent(): Promise<boolean>;
  setConsentForCookies(login: ConsentingLogin): void;
}

/** Shows the screens; its context serves components that are made without one. */
export interface ScreenController {
  context?: Context;
}

declare module './app' {
  interface Services {
    controller?: ScreenController;
    cookieConsent?: CookieConsent;
    /** Keeps the sign-in safe on a phone. */
    keychain?: TokenStore;
    navigation?: { history: ScreenHistory };
    offlineEnabled?: boolean;
  }
}
