import type { HttpError } from '../framework/api/http-error';
import { app } from '../framework/app';
import type { LoginConfig } from './login-config';
import { isSecureAnswer } from './rest-endpoint';

/** What can be wrong with the server's address and the way to sign in there. */
export type LoginSettingsErrorCode =
  /** Nothing answered there, or something that isn't a server of this kind. */
  | 'OTHER_HTTP_ERROR'
  /** The user asked for a plain connection, and the server has a secure one. */
  | 'SSL_AVAILABLE'
  /** The user asked for a secure connection, and the server has none. */
  | 'SSL_NOT_SUPPORTED'
  /** The user asked for single sign-on, and the server has none. */
  | 'SSO_NOT_SUPPORTED'
  /** The server has an identity service, and nobody has signed in there. The user has been told. */
  | 'NOT_SIGNED_IN';

/** What came of asking a server whether the user can sign in there. Without problems the user can. */
export interface ServerCheck {
  problems: LoginSettingsErrorCode[];
  /** What the server answered. Without a sign-in, a refusal is the normal answer of a server that is fine. */
  error?: HttpError;
}

/** The server's answer to a request without a sign-in; one that offers its own page for that says so. */
export interface ServerAnswer {
  error?: HttpError;
  hasLoginPage?: boolean;
}

/** Asks the server for a sign of life, and notes what went wrong. */
export function askServer(answer: ServerAnswer): Promise<void> {
  return new Promise((resolve) => {
    const error = (failure: HttpError) => {
      answer.error = failure;
    };
    app.api.ping(null, { error, complete: () => resolve() });
  });
}

/** Holds the server's answer against what the user wants. */
export function judgeAnswer(
  { error, hasLoginPage = false }: ServerAnswer,
  { isSSO, useHttps }: Pick<LoginConfig, 'isSSO' | 'useHttps'>,
): ServerCheck {
  if (!error) return { problems: [] };
  if (error.status !== 401) return { problems: ['OTHER_HTTP_ERROR'], error };
  const problems: LoginSettingsErrorCode[] = [];
  if (isSSO && !hasLoginPage) problems.push('SSO_NOT_SUPPORTED');
  const isSecure = isSecureAnswer(error.request.xhr.responseURL ?? '');
  if (isSecure !== useHttps) problems.push(isSecure ? 'SSL_AVAILABLE' : 'SSL_NOT_SUPPORTED');
  return { problems, error };
}
