import { isPlainObject, mapValues } from 'lodash-es';

const MASK = '***';

/** Names whose values are secrets: tokens, client secrets, and everything that speaks of a password. */
const SECRET =
  '(?:o?auth|access|refresh|download|auth[-_]?access|auth[-_]?refresh)?[-_]?token|client[-_]?secret|[\\w-]*password[\\w-]*';
const SECRET_NAME = new RegExp(`^(?:${SECRET})$`, 'i');
const IN_ADDRESS = new RegExp(`(^|[?&\\s])(${SECRET})=[^&#\\s]*`, 'gi');
const IN_JSON = new RegExp(`("(?:${SECRET})"\\s*:\\s*)(?:"(?:[^"\\\\]|\\\\.)*"?|[^\\s,}\\]]+)`, 'gi');

/** A copy that may be printed or sent to others: of an address, a text, headers, a body or any plain data. */
export function maskSecrets<Value>(value: Value): Value;
export function maskSecrets(value: unknown): unknown {
  if (typeof value === 'string') {
    return value.replace(IN_ADDRESS, `$1$2=${MASK}`).replace(IN_JSON, `$1"${MASK}"`);
  }
  if (Array.isArray(value)) return value.map((item) => maskSecrets(item));
  if (isPlainObject(value)) return mapValues(Object(value), (member, name) => maskMember(name, member));
  return value;
}

/** One member of an object as it may be printed. Also the second argument of `JSON.stringify`. */
export function maskMember(name: string, value: unknown): unknown {
  return SECRET_NAME.test(name) && value ? MASK : maskSecrets(value);
}
