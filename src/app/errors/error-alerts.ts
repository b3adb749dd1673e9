import type { HttpError } from '../../framework/api/http-error';
import { isSignInAddress } from '../../framework/api/request-sender';
import { app } from '../../framework/app';
import type { AlertOptions } from '../../framework/components/alert-manager';
import type { HttpFailure } from '../../framework/errors/error-service';
import { isolate } from '../../framework/language/isolate';
import { membersOf } from '../../framework/utils/members';
import { SERVER_OF_PAGE } from '../config/browser-config';
import { isOnline } from '../utils/connection';

/** What an administrator has to do. It stays until the next attempt to sign in. */
const PAGE_WITHOUT_SERVER = 'ERR_PAGE_WITHOUT_SERVER';

/** Shows an alert about a failure. It closes by itself unless the options say otherwise. */
export function showErrorAlert(
  key: string,
  label: string,
  error?: HttpError,
  options: AlertOptions = {},
): void {
  app.alert.show(key, {
    level: 'error',
    messages: describeFailure(label, error),
    autoClose: label !== PAGE_WITHOUT_SERVER,
    ...options,
  });
}

/** Returns the text of a label and fills in the placeholders that labels about failures use. */
export function describeFailure(label: string, error?: HttpError): string {
  const { brandName, minServerVersion, supportedServerFlavors } = app.config;
  return app.lang.get(label, undefined, {
    brandName,
    minVersion: minServerVersion,
    supportedFlavors: supportedServerFlavors.join(', '),
    code: error?.status ?? -1,
  });
}

/** Labels for the statuses with which the server, or a proxy in front of it, refuses a file. */
export const FILE_REFUSALS: Record<number, string | undefined> = {
  413: 'ERR_MOBILE_FILE_TOO_LARGE',
  415: 'ERR_MOBILE_FILE_NOT_SUPPORTED',
};

/** A form can have several files: the text about a refused one starts with its name. */
export function nameFile({ fileName }: Pick<HttpError, 'fileName'>, text: string): string {
  return fileName ? `${isolate(fileName)}: ${text}` : text;
}

/**
 * Labels that say what is wrong. A proxy in front of the server, or a Wi-Fi that wants users to sign in, also sends
 * these statuses, without a message.
 */
const KNOWN_FAILURES: Record<number, string | undefined> = {
  ...FILE_REFUSALS,
  429: 'ERR_MOBILE_SERVER_BUSY',
  502: 'ERR_MOBILE_CONNECTION_FAILED',
  503: 'ERR_MOBILE_SERVER_BUSY',
  504: 'ERR_MOBILE_TIMEOUT',
  511: 'ERR_MOBILE_CONNECTION_FAILED',
};

/** A web server that only has files answers like this to whatever isn't a read. */
const FILE_SERVERS = [405, 501];

/** Reports a failure of the server, or of a proxy in front of it. */
export function showSystemError(error: HttpError, options: AlertOptions = {}): void {
  const isFileServer = FILE_SERVERS.includes(error.status) && !error.isFromCrm;
  const internal = isFileServer ? chooseLabel(error, 'ERR_MOBILE_INTERNAL') : 'ERR_MOBILE_INTERNAL';
  const label = KNOWN_FAILURES[error.status] ?? internal;
  const text = describeFailure(label, error);
  showErrorAlert('system_error', label, error, {
    messages: FILE_REFUSALS[error.status] ? nameFile(error, text) : text,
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

/** Repeated failures of a read are reported once. A failed save or send is reported every time. */
function isRead({ request }: HttpError): boolean {
  return (request.params?.type ?? 'GET') === 'GET';
}

export function showNotFound(...failure: HttpFailure): void {
  const [error] = failure;
  // A proxy or the sign-in page of a Wi-Fi has answered, so the server can't be reached.
  if (!error.isFromCrm && !error.isNotStored && !isSignIn(error)) {
    showNetworkError(...failure);
    return;
  }
  // The server knows why nobody can sign in, for example that its licence has ended.
  const reason = isSignIn(error) && error.isForbidden && error.message;
  const options = reason ? { messages: reason } : {};
  showErrorAlert('not_found_error', chooseNotFoundLabel(error), error, options);
}

function chooseNotFoundLabel(error: HttpError): string {
  if (error.isNotStored) return 'ERR_MOBILE_RECORD_NOT_STORED';
  if (error.isForbidden && isSignIn(error)) return 'ERR_MOBILE_NOT_AUTHORIZED';
  return isSignIn(error) ? chooseWrongServerLabel() : 'ERR_MOBILE_NOT_FOUND';
}

/** The user has entered the address of another website, or nobody has set an address for the web page. */
function chooseWrongServerLabel(): string {
  return app.config.siteUrl === SERVER_OF_PAGE ? PAGE_WITHOUT_SERVER : 'ERR_MOBILE_NOT_FOUND_LOGIN';
}

/** There is no connection, but the app keeps working. */
const OUTAGE = 'WARN_MOBILE_INTERNET_UNAVAILABLE';
/** The phone is connected, but no answer comes. */
const UNREACHABLE = 'ERR_MOBILE_CONNECTION_FAILED';
const NETWORK_ERROR = 'network_error';

/** Reports a request that got no response. */
export function showNetworkError(...[error, record, options = {}]: HttpFailure): void {
  const { label, level } = judgeConnection(error);
  const isRepeated = error.isFileUploadError || isUnstoredChange(membersOf(record).module, options);
  showErrorAlert(NETWORK_ERROR, label, error, {
    level,
    uid: isRepeated ? undefined : label,
    pageHash: getPageHash(error),
    forceAlert: Boolean(options.forceAlert),
    // While offline, a single alert covers all requests.
    requestOptions: isOnline() ? options : undefined,
  });
}

/** Lets another alert, which says that there is no connection, take the place of this one. */
export function replaceNetworkError(): void {
  app.alert.dismiss(NETWORK_ERROR);
  app.alert.markShown(isOnline() ? UNREACHABLE : OUTAGE);
}

function judgeConnection(error: HttpError): { label: string; level: 'error' | 'warning' } {
  if (isOnline()) return { label: chooseLabel(error, UNREACHABLE), level: 'error' };
  // After signing out, nothing can be used without a connection.
  const isLeaving = isSignInAddress(error.request.params?.url);
  if (app.offlineEnabled && !isLeaving) return { label: OUTAGE, level: 'warning' };
  return { label: 'ERR_MOBILE_INTERNET_UNAVAILABLE', level: 'error' };
}

/**
 * A change that the device can't store, or may not, such as one of a whole series. The user must be told every time. Without
 * a connection, the form for filters does that itself.
 */
function isUnstoredChange(module: unknown, { method, apiOptions }: Record<string, unknown>): boolean {
  if (!app.offlineEnabled || method === 'read' || (module === 'Filters' && !isOnline())) return false;
  const { neverWaits } = membersOf(apiOptions);
  return !module || Boolean(neverWaits) || !app.offline?.isModuleOfflineEnabled(String(module));
}

/**
 * If a sign-in is refused like this, the server isn't a CRM server. The address is probably wrong. A page with the
 * status of a success may also come from a Wi-Fi.
 */
function chooseLabel(error: HttpError, label: string): string {
  return isSignIn(error) && error.status >= 300 ? chooseWrongServerLabel() : label;
}

function isSignIn({ request }: HttpError): boolean {
  return /\/oauth2\/token|\/ping/.test(request.params?.url ?? '');
}

/** Returns the screen that sent the request. The alert only shows there. */
function getPageHash({ request }: HttpError): string | undefined {
  const pageHash = request.params?.pageHash;
  return typeof pageHash === 'string' ? pageHash : undefined;
}
