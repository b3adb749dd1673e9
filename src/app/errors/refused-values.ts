import { escapeRegExp, isString } from 'lodash-es';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { getFieldLabel } from '../../framework/components/field-settings';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import { membersOf } from '../../framework/utils/members';
import { nameFile, showSystemError } from './error-alerts';

/** Server messages about rejected values, and the label to show for each. Groups fill the label's placeholders. */
const REFUSALS: [message: RegExp, label: string][] = [
  [/^(?<email>.+) is an invalid email address/, 'ERROR_EMAIL'],
  [/^Invalid email address: (?<email>\S+)/, 'ERROR_EMAIL'],
  [/Recurrence rules do not result in an event/, 'ERROR_RECURRENCE_EVENT_PARAMS'],
];

/**
 * The server's error codes, and what they mean: the validation rule that the value of the named field breaks, or the label of
 * a text that needs no field.
 */
const CODES: Record<string, string | undefined> = { missing_parameter: 'required' };

/** Why the server refused something: its error code, such as "missing_parameter", and its message. */
export interface Refusal {
  code?: string | null;
  message: string;
}

/** The alert for these messages. Unlike others, it stays until the user closes it. */
export const REFUSAL_ALERT = 'meta_error';

/** Tells the user why the server rejected a request. A form that is open does this itself. */
export function showRefusal(error: HttpError, record?: unknown): void {
  const { text, isKnown } = explainRefusal(error, membersOf(record).module);
  if (text)
    app.alert.show(isKnown ? REFUSAL_ALERT : 'system_error', {
      level: 'error',
      messages: nameFile(error, text),
    });
  else showSystemError(error);
}

/**
 * Says in the user's words why the server rejected values of this module. Alerts, forms and the list of waiting changes all
 * show this text. `isKnown` tells that it is the app's own and not the server's.
 */
export function explainRefusal(refusal: Refusal, module?: unknown): { text: string; isKnown: boolean } {
  const { message } = refusal;
  const known = findKnownText(message) ?? explainCode(refusal, module);
  return { text: known ?? nameFields(message, module), isKnown: known !== undefined };
}

/** Whether the app has words of its own for this refusal. They say more than those for its status. */
export function isExplained(refusal: Refusal, record?: unknown): boolean {
  return explainRefusal(refusal, membersOf(record).module).isKnown;
}

/** Returns those of the fields that the server's message names, each with the rule that its value breaks. The text says why. */
export function findRefusedFields(
  { code, message }: Refusal,
  names: string[],
  text: string,
): ValidationErrors {
  const rule = CODES[code ?? ''] ?? 'refused';
  return Object.fromEntries(findNamed(message, names).map((name) => [name, { [rule]: text }]));
}

/** Returns the first of these modules with a field that the server's message names. */
export function findRefusedModule({ message }: Refusal, modules: string[]): string | undefined {
  return modules.find((module) => findNamed(message, Object.keys(app.metadata.getField({ module }))).length);
}

function findNamed(message: string, names: string[]): string[] {
  return names.filter((name) => new RegExp(`\\b${escapeRegExp(name)}\\b`).test(message));
}

/** Says what a form would say at the field. */
function explainCode({ code, message }: Refusal, module: unknown): string | undefined {
  const meaning = CODES[code ?? ''];
  if (!meaning) return undefined;
  const text = app.error.getErrorString(meaning, '');
  const fields = isString(module) ? app.metadata.getField({ module }) : {};
  const [name] = findNamed(message, Object.keys(fields));
  if (name) return `${getFieldLabel({ name, vname: fields[name]?.vname }, String(module))}: ${text}`;
  const isRule = meaning in app.error.errorName2Keys;
  return isRule ? undefined : text;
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
