import { differenceWith, isPlainObject } from 'lodash-es';
import { membersOf } from '../utils/members';
import { isSameValue } from './same-value';

/** One field in its versions. */
interface FieldVersions {
  /** What both have begun with. */
  before: unknown;
  own: unknown;
  theirs: unknown;
}

/** Only one entry of a list can be the first choice. */
const PRIMARY_FLAGS = ['primary_address', 'primary'];

/**
 * The user's value of a field that somebody else has changed too. In a list, such as e-mail addresses, tags or teams,
 * both can have their way: what the others have added, changed or removed counts where the user has left it alone.
 */
export function mergeLists({ before, own, theirs }: FieldVersions): unknown {
  if (!Array.isArray(own) || !Array.isArray(theirs)) return own;
  const former: unknown[] = Array.isArray(before) ? before : [];
  const kept = own.flatMap((entry: unknown) => {
    const isUntouched = former.some((each) => isSameEntry(each, entry) && isSameValue(each, entry));
    return isUntouched ? theirs.filter((each) => isSameEntry(each, entry)) : [entry];
  });
  const added = differenceWith(theirs, [...former, ...own], isSameEntry);
  return keepOnePrimary([...kept, ...added]);
}

function isSameEntry(one: unknown, other: unknown): boolean {
  if (!isPlainObject(one) || !isPlainObject(other)) return one === other;
  const [a, b] = [membersOf(one), membersOf(other)];
  if (a.email_address) return String(a.email_address).toLowerCase() === String(b.email_address).toLowerCase();
  // A new tag gets its id from the server.
  return a.id && b.id ? a.id === b.id : a.name === b.name;
}

function keepOnePrimary(entries: unknown[]): unknown[] {
  const flag = PRIMARY_FLAGS.find((name) => entries.some((entry) => name in membersOf(entry)));
  if (!flag) return entries;
  const isPrimary = (entry: unknown) => Boolean(Number(membersOf(entry)[flag] ?? 0));
  const primary = entries.find(isPrimary);
  return entries.map((entry) =>
    entry !== primary && isPrimary(entry) ? { ...membersOf(entry), [flag]: false } : entry,
  );
}
