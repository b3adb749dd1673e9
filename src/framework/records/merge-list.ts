import { differenceWith, isEmpty, isEqual, isPlainObject, isString } from 'lodash-es';
import { isOn } from '../utils/is-on';
import { membersOf } from '../utils/members';
import { isSameValue } from './same-value';

/** The versions of a field's value. */
export interface FieldVersions {
  /** The value before both users changed it. */
  before: unknown;
  own: unknown;
  theirs: unknown;
}

/** A list can only have one primary entry. */
const PRIMARY_FLAGS = ['primary_address', 'primary'];

/**
 * Merges the user's value of a field with another user's change. In lists, such as e-mail addresses, tags or teams,
 * both changes are kept: what the other user added, changed or removed applies to all entries that this user hasn't
 * changed.
 */
export function mergeList({ before, own, theirs }: FieldVersions): unknown {
  if (!Array.isArray(own) || !Array.isArray(theirs)) return own;
  const former: unknown[] = Array.isArray(before) ? before : [];
  const kept = own.flatMap((entry: unknown) => {
    const isUntouched = former.some((each) => isSameEntry(each, entry) && isSameValue(each, entry));
    return isUntouched ? theirs.filter((each) => isSameEntry(each, entry)) : [entry];
  });
  const added = differenceWith(theirs, [...former, ...own], isSameEntry);
  return keepOnePrimary([...kept, ...added]);
}

/** Whether two entries of a list are about the same thing, whatever else they say about it. */
export function isSameEntry(one: unknown, other: unknown): boolean {
  if (!isPlainObject(one) || !isPlainObject(other)) return one === other;
  const [a, b] = [membersOf(one), membersOf(other)];
  if (a.email_address) return String(a.email_address).toLowerCase() === String(b.email_address).toLowerCase();
  // A new tag has no id until the server has saved it.
  if (a.id && b.id) return a.id === b.id;
  // The conditions of a filter have neither.
  return isString(a.name) ? a.name === b.name : isEqual(a, b);
}

/**
 * The user's list without a choice that nobody has made: the first entry of a list becomes the primary one by itself. If the
 * list isn't as empty as the user has seen it, its primary entry stays.
 */
export function yieldPrimary({ before, own, theirs }: FieldVersions): unknown {
  if (!Array.isArray(own) || !Array.isArray(theirs) || !isEmpty(before)) return own;
  const flag = findPrimaryFlag(theirs);
  const primary = flag && theirs.find((entry) => isOn(membersOf(entry)[flag]));
  if (!primary) return own;
  return own.map((entry) =>
    flag in membersOf(entry) ? { ...membersOf(entry), [flag]: isSameEntry(entry, primary) } : entry,
  );
}

const findPrimaryFlag = (entries: unknown[]) =>
  PRIMARY_FLAGS.find((name) => entries.some((entry) => name in membersOf(entry)));

function keepOnePrimary(entries: unknown[]): unknown[] {
  const flag = findPrimaryFlag(entries);
  if (!flag) return entries;
  const isPrimary = (entry: unknown) => isOn(membersOf(entry)[flag]);
  const primary = entries.find(isPrimary);
  return entries.map((entry) =>
    entry !== primary && isPrimary(entry) ? { ...membersOf(entry), [flag]: false } : entry,
  );
}
