import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { ErrorService, type HttpFailure } from '../../framework/errors/error-service';
import { maskSecrets } from '../../framework/mask-secrets';
import type { ToldError } from '../start-up/offline-events';
import { getDesktopUrl, getProductVersion, getServerVersion } from '../version-info';
import { showErrorAlert, showNetworkError, showNotFound, showSystemError, showTimeout } from './error-alerts';
import { offerUpdate } from './outdated-client';
import { showRefusal } from './refused-values';
import { returnToLogin } from './return-to-login';
import { askForSync } from './stale-metadata';

declare module '../../framework/errors/error-service' {
  interface Errors
    extends Pick<
      TarvoErrorService,
      'handleExternalLoginNotAvailable' | 'handleNotSupportedPlatform' | 'isAccessError'
    > {}
}

/** Answers to the statuses that have no method of their own. Any other status is the server's own failure. */
const ANSWERS: Record<number, (...failure: HttpFailure) => void> = {
  0: showNetworkError,
  400(error, _record, options) {
    showServerFailure(error, undefined, options);
    // Nobody gets rid of a filter by signing in again: the list gives it up.
    if (!options?.hasOwnFilter) returnToLogin();
  },
  412: askForSync,
  422: showRefusal,
  433: offerUpdate,
  451: (error) => showSystemError(error, { forceAlert: true }),
};

function showServerFailure(...[error, , options]: HttpFailure): void {
  showSystemError(error, { forceAlert: Boolean(options?.forceAlert) });
}

/** These say nothing about the server: there was no connection, or the app has to catch up with it. */
const UNLOGGED = [0, 412, 433];

/** Tells the user what went wrong with a request, and leads back to the sign-in when the session is over. */
export class TarvoErrorService extends ErrorService {
  override handleHttpError(...failure: HttpFailure): void {
    const [error, , options] = failure;
    // Errors of the records on the device come here too: they have neither a request nor a status.
    const { request, textStatus, isNotStored }: Partial<HttpError> = error;
    // Nothing went wrong with a request that the app has given up, or that the user wants to do without.
    if (request?.aborted || textStatus === 'abort') return;
    // Nobody has asked for the record, as when its address would be filled in.
    if (isNotStored && options?.backgroundSync) return;
    super.handleHttpError(...failure);
  }

  override handleStatusCodesFallback(...failure: HttpFailure): void {
    const [error] = failure;
    // Records on the device can fail late, such as at the end of a session: what the user reads about that stays.
    if (error.status === undefined) {
      showOfflineError(error);
      return;
    }
    app.alert.dismissAll();
    const answer = ANSWERS[error.status] ?? showServerFailure;
    answer(...failure);
    if (UNLOGGED.includes(error.status)) return;
    super.handleStatusCodesFallback(...failure);
    app.logger.error(`URL of failed request: ${maskSecrets(error.request.params?.url)}`);
  }

  override handleTimeoutError(...[error, , options]: HttpFailure): void {
    showTimeout(error, { forceAlert: Boolean(options?.forceAlert) });
  }

  override handleNeedLoginError(): void {
    endSession('ERR_MOBILE_INVALID_CREDS');
  }

  override handleInvalidGrantError(): void {
    endSession('ERR_MOBILE_SESSION_EXPIRED');
  }

  override handleUnauthorizedError(): void {
    endSession('ERR_MOBILE_NOT_AUTHORIZED');
  }

  override handleForbiddenError(error: HttpError): void {
    app.logger.error(`Forbidden error received ${error}`);
    showNotFound(error);
  }

  override handleNotFoundError(error: HttpError): void {
    app.logger.error(`Not found error received ${error}`);
    showNotFound(error);
  }

  /** A form asks the user which of the two changes holds. */
  override handleMethodConflictError(...[error, , options]: HttpFailure): void {
    if (!options?.handlesConflicts) showSystemError(error);
  }

  /** Whether the user may not see what was asked for, or it is gone. */
  isAccessError({ isForbidden, isGone }: HttpError): boolean {
    return isForbidden || isGone;
  }

  /** Single sign-on isn't set up on the server. */
  handleExternalLoginNotAvailable(): void {
    showErrorAlert('sso_error', 'ERR_MOBILE_SSO_NOT_CONFIGURED');
  }

  /** Leaves for the page that leads to the full website. */
  handleNotSupportedPlatform(): void {
    location.replace(`error-not-supported-platform.html?desktop_url=${getDesktopUrl()}`);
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
      // Whoever reports errors must not fail: that would be reported here again.
    }
  }

  logFatalError(message: unknown, info: object): void {
    const text = String(message || 'Unknown error');
    app.logger.error(`${text}\n${JSON.stringify(info)}`);
    const isProduct = app.config.env === 'prod';
    const messages = isProduct ? app.lang.get('ERR_INTERNAL_ERR_MSG') : `FATAL: ${text}`;
    app.alert.show('system_error', { level: 'error', messages, autoClose: true });
  }
}

function endSession(label: string): void {
  showErrorAlert('auth_error', label);
  returnToLogin();
}

/** Of the failures without a status only one is the user's to know: the device is full. */
function showOfflineError(error: Partial<ToldError>): void {
  if (error.code !== 'out_of_space') return;
  app.alert.show('offline_error', { level: 'error', messages: error.localizedMessage?.(), autoClose: true });
}
