import { isObject, merge, pickBy } from 'lodash-es';
import { app } from '../../framework/app';
import { decodeTexts, encodeTexts } from '../../framework/utils/base64-texts';
import { hasNativeBridge } from '../../plugins/native-bridge';

interface EmailAddress {
  email_address?: string;
  primary_address?: unknown;
}

const POLL_INTERVAL = 200;

/** Functions that the app itself doesn't use. Existing extensions depend on them. */
export const forExtensions = {
  /** Deeply copies the members of all sources into the target. */
  deepExtend<Target>(target: Target, ...sources: unknown[]): Target | false {
    return isObject(target) && merge(target, ...sources);
  },

  /** Returns the members that are neither objects nor functions. */
  getObjectPrimitives(record: object): object {
    return pickBy(record, (value) => !isObject(value));
  },

  isPrimaryEmail({ primary_address: flag }: EmailAddress): boolean {
    return typeof flag === 'boolean' ? flag : Boolean(Number.parseInt(String(flag), 10));
  },

  getPrimaryEmail(addresses: EmailAddress[], isAddressOnly = false): EmailAddress | string | undefined {
    const primary = addresses.find(forExtensions.isPrimaryEmail);
    return isAddressOnly ? primary?.email_address : primary;
  },

  /** Converts line breaks to markup. */
  nl2br(markup?: string | null): string {
    return (markup ?? '').replace(/\r\n|\n|\r/g, '<br />');
  },

  /** Writes a UTC time with an explicit offset, for web views that don't understand "Z". */
  iso2korvel(text: string, { nativeSupport = false } = {}): string {
    if (nativeSupport || (app.platform.android && hasNativeBridge())) return text;
    return text.replace(/(\.\d+)?Z/, '+00:00');
  },

  getTimeZoneOffsetString(minutes = new Date().getTimezoneOffset()): string {
    const distance = Math.abs(minutes);
    const [hours, rest] = [Math.floor(distance / 60), distance % 60].map((part) =>
      forExtensions.pad(part, 2),
    );
    return `${minutes < 0 ? '-' : '+'}${hours}:${rest}`;
  },

  pad(value: unknown, length: number, filler = '0'): string {
    return String(value).padStart(length, filler);
  },

  /** Returns the address of the screen, without the part after "~". */
  getHash(): string {
    return location.hash.replace(/~.*/, '') || '#';
  },

  /** Calls back once the test succeeds, or with an error after a timeout. */
  waitFor(test: () => boolean, callback: (error?: { message: string }) => void, limit = 2000): void {
    const end = Date.now() + limit;
    const timer = setInterval(() => {
      const isMet = test();
      if (!isMet && Date.now() < end) return;
      clearInterval(timer);
      callback(isMet ? undefined : { message: 'Max wait timeout' });
    }, POLL_INTERVAL);
  },

  /** Calls back with every match of a global regular expression. */
  execRegex(text: string, regex: RegExp, callback: (match: RegExpExecArray) => void): void {
    for (const match of text.matchAll(regex)) callback(match);
  },

  /** Encodes or decodes all texts in the object as base64. */
  base64Parse<Data extends object>(data: Data, isEncoding = false): Data {
    return Object.assign(data, isEncoding ? encodeTexts(data) : decodeTexts(data));
  },

  /** Returns the next multiple of the step above the value. */
  getRange(value: number, step: number): number {
    return (Math.trunc(value / step) + 1) * step;
  },
};
