import type { HttpError } from '../framework/api/http-error';

/** What can be wrong with the server's address and the way to sign in there. */
export type LoginSettingsErrorCode =
  /** Nothing answered there, or something that isn't a server of this kind. */
  | 'OTHER_HTTP_ERROR'
  /** The user asked for a plain connection, and the server has a secure one. */
  | 'SSL_AVAILABLE'
  /** The user asked for a secure connection, and the server has none. */
  | 'SSL_NOT_SUPPORTED'
  /** The user asked for single sign-on, and the server has none. */
  | 'SSO_NOT_SUPPORTED';

/** What came of asking a server whether the user can sign in there. Without problems the user can. */
export interface ServerCheck {
  problems: LoginSettingsErrorCode[];
  /** What the server answered. Without a sign-in, a refusal is the normal answer of a server that is fine. */
  error?: HttpError;
}
