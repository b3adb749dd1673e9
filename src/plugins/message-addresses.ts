/**
 * Addresses that open a mail, a text message or a call. Text from users and records is encoded only here: a name with
 * "&bcc=" in it must not add a recipient.
 */

/** Recipients are separated by commas. */
export function buildMailAddress(recipients: string, subject: string, body: string): string {
  return `mailto:${encodeReceiver(recipients)}?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`;
}

/** iPhones use a different syntax for adding a text. */
export function buildSmsAddress(number: string, body: string, isIos: boolean): string {
  const text = body && `${isIos ? '&' : '?'}body=${encodeURIComponent(body)}`;
  return `sms:${encodeReceiver(number)}${text}`;
}

export function buildCallAddress(number: string): string {
  return `tel:${encodeReceiver(number)}`;
}

/** Mail and phone apps expect these characters unencoded. */
const encodeReceiver = (text: string) => encodeURIComponent(text).replace(/%(2B|2C|40)/g, decodeURIComponent);
