import { isString } from 'lodash-es';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { getFieldLabel } from '../../framework/components/field-settings';
import { membersOf } from '../../framework/utils/members';
import { showSystemError } from './error-alerts';

/** Server messages about rejected values, and the label to show for each. Groups fill the label's placeholders. */
const REFUSALS: [message: RegExp, label: string][] = [
  [/^(?<email>.+) is an invalid email address/, 'ERROR_EMAIL'],
  [/^Invalid email address: (?<email>\S+)/, 'ERROR_EMAIL'],
  [/Recurrence rules do not result in an event/, 'ERROR_RECURRENCE_EVENT_PARAMS'],
];

/** The alert for these messages. Unlike others, it stays until the user closes it. */
export const REFUSAL = 'meta_error';

/** Explains why the server rejected a request. */
export function showRefusal(error: HttpError, record?: unknown): void {
  const { message } = error;
  const known = describeRefusal(message);
  if (known) app.alert.show(REFUSAL, { level: 'error', messages: known });
  else if (message)
    app.alert.show('system_error', {
      level: 'error',
      messages: nameFields(message, membersOf(record).module),
    });
  else showSystemError(error);
}

/** Replaces the names of the database's columns in a server message, such as "last_name", with the labels of the fields. */
export function nameFields(said: string, module: unknown): string {
  if (!isString(module)) return said;
  return said.replaceAll(/\b\w+_\w+\b/g, (name) => {
    const vname = app.metadata.getField({ module, name })?.vname;
    return vname ? getFieldLabel({ name, vname }, module) : name;
  });
}

/** Returns the text for a server message, if there is one. */
export function describeRefusal(said: string): string | undefined {
  for (const [message, label] of REFUSALS) {
    const match = message.exec(said);
    if (match) return app.lang.get(label, undefined, { ...match.groups });
  }
  return undefined;
}
