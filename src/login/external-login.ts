import type { HttpError } from '../framework/api/http-error';
import type { HttpRequest } from '../framework/api/http-request';
import type { ServerCheck } from './server-check';

/**
 * Signing in on pages outside of the app: those of an identity service, or the server's own. Without this
 * service the app offers its own form alone.
 */
export interface ExternalLogin {
  /** Signs in through the identity service of the server; gives nothing when the server has none. */
  tryIdentityService(): Promise<ServerCheck | undefined>;
  /** Asks the server for its page. Settles when the server has answered. */
  verifyExternalLogin(): Promise<void>;
  /** Opens the page that the server has named in its refusal. */
  handleExternalLogin(request: HttpRequest, error: HttpError): void;
  /** Ends the sign-in on that page too. */
  handleExternalLogout(url?: string): void;
}

declare module '../framework/app' {
  interface Services {
    externalLogin?: ExternalLogin;
  }
}
