import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { AlertOptions } from '../../framework/components/alert-manager';
import type { HttpFailure } from '../../framework/errors/error-service';
import { membersOf } from '../../framework/utils/members';
import { isOnline } from '../utils/connection';

/** Shows an alert about something that failed. It closes by itself unless the options say otherwise. */
export function showErrorAlert(
  key: string,
  label: string,
  error?: HttpError,
  options: AlertOptions = {},
): void {
  app.alert.show(key, {
    level: 'error',
    messages: describeFailure(label, error),
    autoClose: true,
    ...options,
  });
}

/** The text of a label, with what the labels about failures can name. */
export function describeFailure(label: string, error?: HttpError): string {
  const { brandName, minServerVersion, supportedServerFlavors } = app.config;
  return app.lang.get(label, undefined, {
    brandName,
    minVersion: minServerVersion,
    supportedFlavors: supportedServerFlavors.join(', '),
    code: error?.status ?? -1,
  });
}

/** The server, or something before it, failed in a way that the user can do nothing about. */
export function showSystemError(error: HttpError, options: AlertOptions = {}): void {
  const label = 'ERR_MOBILE_INTERNAL';
  showErrorAlert('system_error', label, error, {
    uid: isRead(error) ? `${label}_${error.status}` : undefined,
    pageHash: getPageHash(error),
    ...options,
  });
}

export function showTimeout(error: HttpError, options: AlertOptions = {}): void {
  const label = 'ERR_MOBILE_TIMEOUT';
  showErrorAlert('system_error', chooseLabel(error, label), error, {
    uid: isRead(error) ? label : undefined,
    pageHash: getPageHash(error),
    ...options,
  });
}

/** Of a read that fails again the user has heard. What they wanted to save or send is another thing each time. */
function isRead({ request }: HttpError): boolean {
  return (request.params?.type ?? 'GET') === 'GET';
}

export function showNotFound(error: HttpError): void {
  const label = error.isNotStored ? 'ERR_MOBILE_RECORD_NOT_STORED' : 'ERR_MOBILE_NOT_FOUND';
  showErrorAlert('not_found_error', chooseLabel(error, label), error);
}

/** There is no connection, but the app works on. */
const OUTAGE = 'WARN_MOBILE_INTERNET_UNAVAILABLE';

/** Nothing came back. */
export function showNetworkError(...[error, record, options = {}]: HttpFailure): void {
  const { label, level } = judgeConnection(error);
  const isRepeated = error.isFileUploadError || isUnstoredChange(membersOf(record).module, options.method);
  showErrorAlert('network_error', label, error, {
    level,
    uid: isRepeated ? undefined : label,
    pageHash: getPageHash(error),
    forceAlert: Boolean(options.forceAlert),
    // Without a connection one alert tells of all requests.
    requestOptions: isOnline() ? options : undefined,
  });
}

/** The connection is another one: the user is told of the next outage again. */
export function followNetwork(): void {
  if (isOnline()) app.alert.showAgain(OUTAGE);
}

function judgeConnection(error: HttpError): { label: string; level: 'error' | 'warning' } {
  if (isOnline()) return { label: chooseLabel(error, 'ERR_MOBILE_CONNECTION_FAILED'), level: 'error' };
  if (app.offlineEnabled) return { label: OUTAGE, level: 'warning' };
  return { label: 'ERR_MOBILE_INTERNET_UNAVAILABLE', level: 'error' };
}

/** A change that the device can't keep until there is a connection: the user has to hear of it every time. */
function isUnstoredChange(module: unknown, method: unknown): boolean {
  if (!app.offlineEnabled || method === 'read' || module === 'Filters') return false;
  return !module || !app.offline?.isModuleOfflineEnabled(String(module));
}

/** Whatever answers a sign-in like this is another server: the address is most likely wrong. */
function chooseLabel({ request, status }: HttpError, label: string): string {
  const isSignIn = /\/oauth2\/token|\/ping/.test(request.params?.url ?? '');
  return isSignIn && status ? 'ERR_MOBILE_NOT_FOUND_LOGIN' : label;
}

/** The screen that the request was for: its alert shows there only. */
function getPageHash({ request }: HttpError): string | undefined {
  const pageHash = request.params?.pageHash;
  return typeof pageHash === 'string' ? pageHash : undefined;
}
