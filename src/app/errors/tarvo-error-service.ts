import type { HttpError } from '../../framework/api/http-error';
import { isSignInAddress } from '../../framework/api/request-sender';
import { app } from '../../framework/app';
import { ErrorService, type HttpFailure } from '../../framework/errors/error-service';
import { maskSecrets } from '../../framework/mask-secrets';
import { MissingFileError } from '../../framework/utils/app-files';
import type { ToldError } from '../start-up/offline-events';
import { getDesktopUrl, getProductVersion, getServerVersion } from '../version-info';
import { showErrorAlert, showNetworkError, showNotFound, showSystemError, showTimeout } from './error-alerts';
import { offerUpdate } from './outdated-client';
import { isExplained, showRefusal } from './refused-values';
import { returnToLogin } from './return-to-login';
import { noticeNewMetadata } from './stale-metadata';

declare module '../../framework/errors/error-service' {
  interface Errors
    extends Pick<
      TarvoErrorService,
      'handleExternalLoginNotAvailable' | 'handleNotSupportedPlatform' | 'isAccessError'
    > {}
}

/** Handlers for statuses without a method of their own. Any other status counts as a failure of the server. */
const ANSWERS: Record<number, (...failure: HttpFailure) => void> = {
  0: showNetworkError,
  200(...failure) {
    if (isFromWebPage(failure[0])) showNetworkError(...failure);
    else showServerFailure(...failure);
  },
  400(error, record, options) {
    if (isFromWebPage(error)) {
      showNetworkError(error, record, options);
      return;
    }
    showServerFailure(error, record, options);
    // If a filter is invalid, signing in again doesn't help. The list resets the filter.
    if (!options?.hasOwnFilter) returnToLogin();
  },
  412(...failure) {
    // Requests to sign in or out don't depend on the metadata, and there is no session to sync in.
    if (isSignInAddress(failure[0].request.params?.url)) showServerFailure(...failure);
    else noticeNewMetadata();
  },
  422: showRefusal,
  433: offerUpdate,
  451: (error, record) => showServerFailure(error, record, { forceAlert: true }),
};

/** If a web page has answered, such as the sign-in page of a Wi-Fi, the request hasn't reached the server. */
function isFromWebPage({ responseText }: HttpError): boolean {
  return /^\s*</.test(responseText);
}

function showServerFailure(...[error, record, options]: HttpFailure): void {
  if (isExplained(error, record)) showRefusal(error, record);
  else showSystemError(error, { forceAlert: Boolean(options?.forceAlert), requestOptions: options });
}

function showAccessError(...[error, record, options]: HttpFailure): void {
  if (isExplained(error, record)) showRefusal(error, record);
  else showNotFound(error, record, options);
}

/** These don't point to a server fault: either the device was offline, or the app is out of date. */
const UNLOGGED = [0, 412, 433];

/** Tells the user what went wrong with a request, and opens the login screen when the session has ended. */
export class TarvoErrorService extends ErrorService {
  override handleHttpError(...failure: HttpFailure): void {
    const [error, , options] = failure;
    // The offline database reports its errors here too. They have neither a request nor a status.
    const { request, textStatus, isNotStored }: Partial<HttpError> = error;
    // The app or the user canceled the request, so this isn't an error.
    if (request?.aborted || textStatus === 'abort') return;
    // The app looked up the record in the background, for example to fill in its address. The user didn't ask for it.
    if (isNotStored && options?.backgroundSync) return;
    super.handleHttpError(...failure);
  }

  override handleStatusCodesFallback(...failure: HttpFailure): void {
    const [error] = failure;
    // The offline database can fail late, for example at the end of a session. Keep the alerts that the user is
    // reading.
    if (error.status === undefined) {
      showOfflineError(error);
      return;
    }
    app.alert.dismissAll();
    // The server refuses some files in a response with the status of a success, or without a status.
    const isRefusedFile = error.status < 300 && error.message !== '';
    const answer = isRefusedFile ? showRefusal : (ANSWERS[error.status] ?? showServerFailure);
    answer(...failure);
    if (UNLOGGED.includes(error.status)) return;
    super.handleStatusCodesFallback(...failure);
    app.logger.error(`URL of failed request: ${maskSecrets(error.request.params?.url)}`);
  }

  override handleTimeoutError(...[error, , options]: HttpFailure): void {
    showTimeout(error, { forceAlert: Boolean(options?.forceAlert), requestOptions: options });
  }

  /** The server answers like this to a wrong password, and to requests without a session. */
  override handleNeedLoginError({ request, message }: HttpError): void {
    const isSignIn = request.params?.url?.includes('/oauth2/token');
    if (isSignIn) endSession('ERR_MOBILE_INVALID_CREDS', message);
    else endSession('ERR_MOBILE_SESSION_EXPIRED');
  }

  override handleInvalidGrantError(): void {
    endSession('ERR_MOBILE_SESSION_EXPIRED');
  }

  override handleUnauthorizedError(...failure: HttpFailure): void {
    if (isFromWebPage(failure[0])) showNetworkError(...failure);
    else endSession('ERR_MOBILE_NOT_AUTHORIZED');
  }

  override handleForbiddenError(...failure: HttpFailure): void {
    app.logger.error(`Forbidden error received ${failure[0]}`);
    showAccessError(...failure);
  }

  override handleNotFoundError(...failure: HttpFailure): void {
    app.logger.error(`Not found error received ${failure[0]}`);
    showAccessError(...failure);
  }

  /** Forms handle conflicts themselves: they ask the user which change to keep. */
  override handleMethodConflictError(...[error, record, options]: HttpFailure): void {
    if (!options?.handlesConflicts) showServerFailure(error, record);
  }

  /** Returns whether the data is gone or the user has no access to it. */
  isAccessError({ isForbidden, isGone }: HttpError): boolean {
    return isForbidden || isGone;
  }

  /** Tells the user that single sign-on isn't set up on the server. */
  handleExternalLoginNotAvailable(): void {
    showErrorAlert('sso_error', 'ERR_MOBILE_SSO_NOT_CONFIGURED');
  }

  override handleUnhandledError(message: unknown, url?: string, line?: number): void {
    try {
      this.logFatalError(message, {
        url,
        line,
        version: getProductVersion(),
        serverVersion: getServerVersion(),
        serverUrl: app.loginManager.getServerUrl(),
        clientInfo: app.clientInfo,
      });
    } catch {
      // An error thrown here would be reported here again, in a loop.
    }
  }

  logFatalError(message: unknown, info: object): void {
    const text = String(message || 'Unknown error');
    app.logger.error(`${text}\n${JSON.stringify(info)}`);
    const isProduct = app.config.env === 'prod';
    const reason = message instanceof MissingFileError ? message.message : 'ERR_INTERNAL_ERR_MSG';
    const messages = isProduct ? app.lang.get(reason) : `FATAL: ${text}`;
    app.alert.show('system_error', { level: 'error', messages, autoClose: true });
  }

  // For extensions

  /** Opens the page that links to the full website. */
  handleNotSupportedPlatform(): void {
    location.replace(`error-not-supported-platform.html?desktop_url=${getDesktopUrl()}`);
  }
}

/** A form that is saving finishes first: in offline mode, the device takes over what it sends. */
function endSession(label: string, reason?: string): void {
  app.interruptions.insist(() => {
    showErrorAlert('auth_error', label, undefined, reason ? { messages: reason } : {});
    returnToLogin();
  });
}

/** The user only needs to know about one storage error: the device is full. Offline mode repeats it in the same place. */
function showOfflineError(error: Partial<ToldError>): void {
  if (error.code !== 'out_of_space') return;
  app.alert.show('offline_state', { level: 'error', messages: error.localizedMessage?.(), autoClose: true });
}
