import type { HttpError } from '../framework/api/http-error';
import { app } from '../framework/app';
import type { LoginConfig } from './login-config';
import { isSecureAnswer } from './rest-endpoint';

/** Problems with the server's address or the sign-in method. */
export type LoginSettingsErrorCode =
  /** There was no response, or it didn't come from a CRM server. */
  | 'OTHER_HTTP_ERROR'
  /** The user chose a plain connection, but the server uses HTTPS. */
  | 'SSL_AVAILABLE'
  /** The user chose HTTPS, but the server doesn't support it. */
  | 'SSL_NOT_SUPPORTED'
  /** The user chose single sign-on, but the server doesn't support it. */
  | 'SSO_NOT_SUPPORTED'
  /** The user didn't complete the sign-in at the server's identity service, and has already been told. */
  | 'NOT_SIGNED_IN';

/** Result of checking a server. The user can sign in if there are no problems. */
export interface ServerCheck {
  problems: LoginSettingsErrorCode[];
  /** The server's response. Before a sign-in, a working server normally responds with a 401 error. */
  error?: HttpError;
}

/** The server's response to a request without a sign-in. It may name a page for the sign-in. */
export interface ServerAnswer {
  error?: HttpError;
  hasLoginPage?: boolean;
}

/** Pings the server and stores the error, if any, in `answer`. */
export function pingServer(answer: ServerAnswer): Promise<void> {
  return new Promise((resolve) => {
    const error = (failure: HttpError) => {
      answer.error = failure;
    };
    app.api.ping(null, { error, complete: () => resolve() });
  });
}

/** Compares the server's response with the user's settings. */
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
