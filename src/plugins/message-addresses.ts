/**
 * Addresses that open a mail, a text message or a call. What users and records have written is encoded here and
 * nowhere before: a name with "&bcc=" in it must not add a reader.
 */

/** Recipients are separated by commas. */
export function buildMailAddress(recipients: string, subject: string, body: string): string {
  return `mailto:${encodeReceiver(recipients)}?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`;
}

/** iPhones don't follow the usual way of adding a text. */
export function buildSmsAddress(number: string, body: string, isIos: boolean): string {
  const text = body && `${isIos ? '&' : '?'}body=${encodeURIComponent(body)}`;
  return `sms:${encodeReceiver(number)}${text}`;
}

export function buildCallAddress(number: string): string {
  return `tel:${encodeReceiver(number)}`;
}

/** Mail and phone apps want to read these signs as they are. */
const encodeReceiver = (text: string) => encodeURIComponent(text).replace(/%(2B|2C|40)/g, decodeURIComponent);
