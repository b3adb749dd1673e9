import type { TokenStore } from './api/tokens';
import type { ServerInfo } from './metadata/metadata-types';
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
  setElement(selector: string): unknown;
}

export interface Routing {
  start(): void;
}

export interface AppRouter {
  stop(): void;
}

/** The settings of this sign-in. */
export interface LoginManager {
  getSetting(name: 'isIdm'): unknown;
}

export interface LocalSecurityManager {
  /** The app's own settings that the server's settings change. */
  processConfig(serverConfig: Record<string, unknown>): Record<string, unknown>;
}

export interface OfflineMode {
  /** The user has chosen to work without a connection: nothing is sent. */
  explicitlyOffline?: boolean;
  isOfflineEnabled(): boolean;
  /** Whether the app can keep records of such a server on the device. */
  isSupported(server: ServerInfo): boolean;
}

export interface CallerId {
  getAvailableModules(): string[];
}

export interface CustomizationApi {
  /** Field types that extensions have added. */
  getCustomFields(): string[];
}

declare module './app' {
  interface Services {
    callerId?: CallerId;
    controller?: ScreenController;
    cookieConsent?: CookieConsent;
    customizationApi?: CustomizationApi;
    /** Keeps the sign-in safe on a phone. */
    keychain?: TokenStore;
    localSecurityManager?: LocalSecurityManager;
    loginManager?: LoginManager;
    navigation?: { history: ScreenHistory };
    offline?: OfflineMode;
    offlineEnabled?: boolean;
    router?: AppRouter;
    routing?: Routing;
  }
}
