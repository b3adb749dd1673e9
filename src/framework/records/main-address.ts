import { isString } from 'lodash-es';
import { isOn } from '../utils/is-on';
import { listOf, membersOf } from '../utils/members';

/** The main one of a person's or company's email addresses: the one with the flag, otherwise the first. */
export function findMainAddress<Entry>(entries: Entry[]): Entry | undefined {
  return entries.find((entry) => isOn(membersOf(entry).primary_address)) ?? entries[0];
}

/** The main address in the value of an email field. Records also have it in `email1`. */
export function getMainAddress(value: unknown): string {
  // Some records store a single address as text.
  if (isString(value)) return value;
  return String(findMainAddress(listOf(value))?.email_address ?? '');
}
