import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { isOnline } from '../utils/connection';

/** Alerts about a request that failed. Any other, such as the end of the session, is told on the next screen too. */
const KEYS = ['network_error', 'system_error', 'not_found_error'];

/** Takes down the alert about the load that has just failed, and gives its text to the notice in the records' place. */
export function takeFailureText(): string {
  const alerts = KEYS.flatMap((key) => app.alert.get(key) ?? []);
  for (const { key } of alerts) app.alert.dismiss(key);
  const text = alerts.flatMap(({ options }) => options.messages ?? []).join(' ');
  // Of a missing connection only the first alert tells.
  return text || (isOnline() ? '' : app.lang.get('ERR_MOBILE_INTERNET_UNAVAILABLE'));
}

/**
 * Gives the reason of a failure to the notice that stands for it. The app does at once what the failure asks for: after
 * a change of the server's metadata, for example, it loads them again.
 */
export function explainFailure(error: unknown): string {
  if (error instanceof HttpError) {
    // What the request asks for goes by the user's choice, which no new sign-in changes.
    app.error.handleHttpError(error, undefined, { forceAlert: true, hasOwnFilter: true });
  }
  return takeFailureText();
}
