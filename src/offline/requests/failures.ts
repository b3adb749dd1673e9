import { showNetworkError } from '../../app/errors/error-alerts';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import type { RequestOptions } from '../../framework/api/record-requests';
import { app } from '../../framework/app';

/** Only the device was asked for a record, and it doesn't have it. */
export function createNotStored(params?: RequestOptions): HttpError {
  return Object.assign(createFailure(404, params), { isNotStored: true });
}

/** Neither the device nor the server could be asked. The app treats the record or list as loaded and shows no error. */
export const OFFLINE_READ_ABORTED_ERROR = -100;

export function createFailure(status: number, params: RequestOptions = {}): HttpError {
  return new HttpError({ xhr: { status }, params });
}

/** Tells the user once that the app works offline now. Users who chose to work offline aren't told. */
export function tellOfMissingConnection(options?: RequestOptions): void {
  if (isOnline() || app.offline?.explicitlyOffline) return;
  // The device could answer, so don't offer to retry.
  showNetworkError(createFailure(0, options), undefined, { method: 'read' });
}

/** The request itself is fine and can be sent again unchanged. */
const PASSING = [0, 401, 407, 408, 429, 433, 502, 503, 504, 511];

/**
 * A proxy that can't reach its server, or a Wi-Fi sign-in page, answers with these too. From the CRM they are a
 * refusal.
 */
const AMBIGUOUS = [403, 404, 405];

/** The phone's local proxy answers like this when it has lost the connection to the server. */
const LOST_BY_PROXY = /-1005$/;

/** Whether the result of a request is unknown: a lost connection, an expired sign-in, a server in maintenance. */
export function isConnectivityError(error: unknown): boolean {
  if (!(error instanceof HttpError)) return false;
  const { status, textStatus, code, responseText } = error;
  const isCut = textStatus === 'timeout' || textStatus === 'abort' || textStatus === 'parsererror';
  const isLostByProxy = Boolean(app.platform.ios) && LOST_BY_PROXY.test(responseText);
  const isFromStranger = AMBIGUOUS.includes(status) && !error.isFromCrm && !error.isNotStored;
  const isPassing = PASSING.includes(status) || Boolean(error.isServerClosed) || code === 'invalid_grant';
  return isCut || isPassing || isLostByProxy || isFromStranger;
}

/** Whoever answers like this hasn't passed the request on, or hasn't looked at it yet. */
const UNREAD = [401, 407, 429, 433, 503, 511, ...AMBIGUOUS];

/** Whether the server may have carried out a request without a result. If the app itself has failed, nobody knows. */
export function mayHaveArrived(error: unknown): boolean {
  return !(error instanceof HttpError) || (!UNREAD.includes(error.status) && error.code !== 'invalid_grant');
}

/** Whether a failed request leaves open what the server has done. Asking again could do it twice. */
export function isUnclear(error: HttpError): boolean {
  return !error.isRefusal && mayHaveArrived(error);
}

/** The sign-in has expired, or the app has to sync with the server first. The user must be told. */
const FOR_THE_USER = [401, 412, 433];

/** Whether all requests will fail until the user does something. */
export function isForUser(error: unknown): error is HttpError {
  if (!(error instanceof HttpError) || error.request.aborted) return false;
  return FOR_THE_USER.includes(error.status) || error.code === 'invalid_grant';
}

/**
 * Reports the failure of a request that was already answered. An expired sign-in closes all screens. A form that is
 * saving finishes first, or it would keep as a draft what the device has taken over.
 */
export function reportLater(error: unknown): void {
  if (isForUser(error) && !isOutdated(error)) app.interruptions.admit(() => app.error.handleHttpError(error));
}

/** Whether the app has synced since a request was sent that the server has refused for its old metadata. */
function isOutdated({ status, request }: HttpError): boolean {
  const hash = request.params?.headers?.['X-Metadata-Hash'];
  return status === 412 && Boolean(hash) && hash !== app.metadata.getHash();
}
