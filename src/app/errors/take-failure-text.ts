import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { isOnline } from '../utils/connection';
import { REFUSAL_ALERT } from './refused-values';

/** Alerts about a failed request. Other alerts, such as the end of the session, stay for the next screen. */
const KEYS = ['network_error', 'system_error', 'not_found_error', REFUSAL_ALERT];

/**
 * Removes the alert about a failed load and returns its text, which the notice in place of the records shows instead.
 */
export function takeFailureText(): string {
  const alerts = KEYS.flatMap((key) => app.alert.get(key) ?? []);
  for (const { key } of alerts) app.alert.dismiss(key);
  // While offline, only the first failed request has an alert, and it says that the rest of the app still works.
  if (!isOnline()) return app.lang.get('ERR_MOBILE_INTERNET_UNAVAILABLE');
  return alerts.flatMap(({ options }) => options.messages ?? []).join(' ');
}

/**
 * Returns the reason for a failure, for the notice on the screen. Also starts the usual error handling: after a change
 * of the server's metadata, for example, the app reloads it.
 */
export function explainFailure(error: unknown): string {
  // The alerts on the screen are about something else.
  if (!(error instanceof HttpError)) return isOnline() ? '' : app.lang.get('ERR_MOBILE_INTERNET_UNAVAILABLE');
  // The request depends on a filter that the user chose. Signing in again wouldn't fix that.
  app.error.handleHttpError(error, undefined, { forceAlert: true, hasOwnFilter: true });
  return takeFailureText();
}
