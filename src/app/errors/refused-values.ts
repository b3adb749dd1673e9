import { isString } from 'lodash-es';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { getFieldLabel } from '../../framework/components/field-settings';
import { membersOf } from '../../framework/utils/members';
import { nameFile, showSystemError } from './error-alerts';

/** Server messages about rejected values, and the label to show for each. Groups fill the label's placeholders. */
const REFUSALS: [message: RegExp, label: string][] = [
  [/^(?<email>.+) is an invalid email address/, 'ERROR_EMAIL'],
  [/^Invalid email address: (?<email>\S+)/, 'ERROR_EMAIL'],
  [/Recurrence rules do not result in an event/, 'ERROR_RECURRENCE_EVENT_PARAMS'],
];

/** The alert for these messages. Unlike others, it stays until the user closes it. */
export const REFUSAL = 'meta_error';

/** Tells the user why the server rejected a request. A form that is open does this itself. */
export function showRefusal(error: HttpError, record?: unknown): void {
  const { text, isKnown } = explainRefusal(error.message, membersOf(record).module);
  if (text)
    app.alert.show(isKnown ? REFUSAL : 'system_error', { level: 'error', messages: nameFile(error, text) });
  else showSystemError(error);
}

/**
 * Says in the user's words why the server rejected values of this module. Alerts, forms and the list of waiting changes all
 * show this text. `isKnown` tells that it is the app's own and not the server's.
 */
export function explainRefusal(said: string, module?: unknown): { text: string; isKnown: boolean } {
  const known = findKnownText(said);
  return { text: known ?? nameFields(said, module), isKnown: known !== undefined };
}

/** Replaces the names of the database's columns in a server message, such as "last_name", with the labels of the fields. */
function nameFields(said: string, module: unknown): string {
  if (!isString(module)) return said;
  return said.replaceAll(/\b\w+_\w+\b/g, (name) => {
    const vname = app.metadata.getField({ module, name })?.vname;
    return vname ? getFieldLabel({ name, vname }, module) : name;
  });
}

function findKnownText(said: string): string | undefined {
  for (const [message, label] of REFUSALS) {
    const match = message.exec(said);
    if (match) return app.lang.get(label, undefined, { ...match.groups });
  }
  return undefined;
}
