import { isPlainObject, isString, mapValues } from 'lodash-es';
import { membersOf } from './utils/members';

const MASK = '***';

/** Names whose values are secret: tokens, client secrets, and everything with "password" in it. */
const SECRET =
  '(?:o?auth|access|refresh|download|auth[-_]?access|auth[-_]?refresh)?[-_]?token|client[-_]?secret|[\\w-]*password[\\w-]*';
const SECRET_NAME = new RegExp(`^(?:${SECRET})$`, 'i');
const IN_ADDRESS = new RegExp(`(^|[?&\\s])(${SECRET})=[^&#\\s]*`, 'gi');
const IN_JSON = new RegExp(`("(?:${SECRET})"\\s*:\\s*)(?:"(?:[^"\\\\]|\\\\.)*"?|[^\\s,}\\]]+)`, 'gi');

/**
 * Returns a copy without secrets, safe to print or send to others. Takes a URL, text, headers, a body or any plain
 * data.
 */
export function maskSecrets<Value>(value: Value): Value;
export function maskSecrets(value: unknown): unknown {
  if (isString(value)) return maskText(value);
  if (Array.isArray(value)) return value.map((item) => maskSecrets(item));
  if (!isPlainObject(value)) return value;
  return mapValues(membersOf(value), (member, name) => (isSecret(name, member) ? MASK : maskSecrets(member)));
}

/** The value as JSON without secrets, safe to print or send to others. */
export function toMaskedJson(value: unknown, indent?: number): string {
  const mask = (name: string, member: unknown) => {
    if (isSecret(name, member)) return MASK;
    return isString(member) ? maskText(member) : member;
  };
  return JSON.stringify(value, mask, indent);
}

function maskText(text: string): string {
  // Most texts contain no secret, and searching a long URL for every name is slow. JSON can hide a name behind escaped
  // letters.
  if (!/token|secret|password|\\u/i.test(text)) return text;
  // JSON can contain texts that are JSON themselves, with escaped quotes.
  if (/^[[{]/.test(text)) {
    try {
      return toMaskedJson(JSON.parse(text));
    } catch {
      // It isn't JSON after all.
    }
  }
  return text.replace(IN_ADDRESS, `$1$2=${MASK}`).replace(IN_JSON, `$1"${MASK}"`);
}

function isSecret(name: string, value: unknown): boolean {
  return SECRET_NAME.test(name) && !!value;
}
