import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { showSystemError } from './error-alerts';

/** What the server says of values that it refuses, and the label that tells the user. Groups fill placeholders. */
const REFUSALS: [message: RegExp, label: string][] = [
  [/^(?<email>.+) is an invalid email address/, 'ERROR_EMAIL'],
  [/^Invalid email address: (?<email>\S+)/, 'ERROR_EMAIL'],
  [/Recurrence rules do not result in an event/, 'ERROR_RECURRENCE_EVENT_PARAMS'],
];

/** Tells why the server has refused something, until the user has read it. */
export function showRefusal(error: HttpError): void {
  const { message } = error;
  const known = describeRefusal(message);
  if (known) app.alert.show('meta_error', { level: 'error', messages: known });
  else if (message) app.alert.show('system_error', { level: 'error', messages: message });
  else showSystemError(error);
}

/** The text for the user, when there is one for what the server has said. */
export function describeRefusal(said: string): string | undefined {
  for (const [message, label] of REFUSALS) {
    const match = message.exec(said);
    if (match) return app.lang.get(label, undefined, { ...match.groups });
  }
  return undefined;
}
