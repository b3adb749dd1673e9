import { showNetworkError } from '../../app/errors/error-alerts';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import type { RequestOptions } from '../../framework/api/record-requests';
import { app } from '../../framework/app';

/** The device alone was asked for a record, and doesn't have it. */
export function createNotStored(params?: RequestOptions): HttpError {
  return Object.assign(createFailure(404, params), { isNotStored: true });
}

/** Neither the device nor the server could be asked. The app takes the record or list as loaded and says nothing. */
export const NOBODY_ASKED = -100;

export function createFailure(status: number, params: RequestOptions = {}): HttpError {
  return new HttpError({ xhr: { status }, params });
}

/** The first time that the device answers alone the user learns that this goes on. Who wanted it so knows. */
export function tellOfMissingConnection(options?: RequestOptions): void {
  if (isOnline() || app.offline?.explicitlyOffline) return;
  // Whatever was asked for, the device has it: nobody has to repeat anything.
  showNetworkError(createFailure(0, options), undefined, { method: 'read' });
}

/** Nothing is wrong with such a request: it can be sent again as it is. */
const PASSING = [0, 401, 407, 408, 429, 433, 502, 503, 504, 511];

/** What a proxy without its server, or a Wi-Fi before its sign-in, says as well. From the CRM it is a refusal. */
const AMBIGUOUS = [403, 404, 405];

/** The phone's local proxy answers in the server's name when it has lost the connection. */
const LOST_BY_PROXY = /-1005$/;

/** Whether nobody knows what came of a request: a lost connection, an ended sign-in, a server at work. */
export function isConnectivityError(error: unknown): boolean {
  if (!(error instanceof HttpError)) return false;
  const { status, textStatus, code, responseText } = error;
  const isCut = textStatus === 'timeout' || textStatus === 'abort' || textStatus === 'parsererror';
  const isLostByProxy = Boolean(app.platform.ios) && LOST_BY_PROXY.test(responseText);
  const isFromStranger = AMBIGUOUS.includes(status) && !error.isFromCrm && !error.isNotStored;
  return isCut || PASSING.includes(status) || code === 'invalid_grant' || isLostByProxy || isFromStranger;
}

/** The sign-in has ended, or the app has to catch up with the server: the user has to hear of it from somebody. */
const FOR_THE_USER = [401, 412, 433];

/** Whether no other request can succeed before the user has done something. */
export function isForUser(error: unknown): error is HttpError {
  if (!(error instanceof HttpError) || error.request.aborted) return false;
  return FOR_THE_USER.includes(error.status) || error.code === 'invalid_grant';
}

/** Takes the failure of a request for which nobody waits any longer. */
export function reportLater(error: unknown): void {
  if (isForUser(error)) app.error.handleHttpError(error);
}
