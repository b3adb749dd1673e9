import { intersection, isEqual, isPlainObject, mapValues, omit, pickBy, union } from 'lodash-es';
import { isFileType, isNumberType } from '../metadata/field-types';
import { membersOf } from '../utils/members';
import { DISCOUNT, isConverted } from './amounts';
import { getFileVersion, isSameFile } from './documents/file-version';
import { getMainAddress } from './main-address';
import { type FieldVersions, isSameEntry, mergeList, yieldPrimary } from './merge-list';
import { MixedBeanCollection } from './mixed-bean-collection';
import type { Attributes } from './model';
import { isSameValue } from './same-value';

/*
 * The rule for two people who change the same record. Everything that meets another version of a record asks it: forms
 * when they load or save, actions that change a record without a form, and the device when it sends waiting changes.
 *
 * - Changes to different fields are merged without a question.
 * - Lists are merged entry by entry.
 * - Another file is a change, even if it has the same name.
 * - A value that the device didn't have when the user changed it counts as somebody else's work.
 * - The user decides if one person's work would be lost, or if an amount depends on the changes of both.
 * - A new end of an appointment is a new length. If somebody else has moved the appointment, it keeps their start.
 * - An amount belongs to its currency. The user decides if somebody else has changed the currency of an amount that the
 *   user has entered. If merging changes the currency, the other amounts are converted.
 */

/**
 * Fired on a record when its form continues from a version that somebody else has saved. Names the fields that keep the
 * user's values, and those that the other person has changed.
 */
export const ADOPTED = 'version:adopted';

/** The versions of a record that meet. */
export interface RecordVersions {
  /** The values that the user has changed. */
  own: Attributes;
  /** What the server has now. */
  server: Attributes;
  /** The version that the user has seen. After it, versions that the app has sent without getting an answer. */
  seen: (Attributes | null | undefined)[];
}

/** Whether two answers have the same version of a record. Its date can be written in several ways. */
export function isSameVersion(one: Attributes, other: Attributes): boolean {
  return Date.parse(String(one.date_modified)) === Date.parse(String(other.date_modified));
}

/** Tells the type of a field. */
export type TypeOf = (field: string) => string | undefined;

/** Names of the fields in which the work of one person would be lost. */
export function findConflicts({ own, server, seen }: RecordVersions, typeOf: TypeOf): string[] {
  return Object.keys(own).filter((name) => {
    // A save only links and unlinks the records that the user has added to a list or removed from it.
    if (!(name in server) || own[name] instanceof MixedBeanCollection) return false;
    const type = typeOf(name);
    if (followsFromOthers(type, name, own)) return false;
    const isAmount = type === 'currency' || DISCOUNT.includes(name);
    if (isAmount && isConverted(name, seen[0] ?? {}, own)) return false;
    const isKnown = [own, ...seen].some((version) => isSameIn({ name, type }, version ?? {}, server));
    return !isKnown && !keepsBoth(type, { before: seen[0]?.[name], own: own[name], theirs: server[name] });
  });
}

function isSameIn(
  { name, type }: { name: string; type?: string },
  version: Attributes,
  server: Attributes,
): boolean {
  if (isFileType(type)) return isSameFile(getFileVersion(version, name), getFileVersion(server, name));
  return isSameFieldValue(type, version[name], server[name]);
}

/** A person's full name, and what the app shows of a related record. The parts of the name and the id are compared. */
const DERIVED = ['fullname', 'relate', 'parent', 'link'];

/** The times of an appointment. */
export const TIMES = ['date_start', 'date_end'];
const DURATION = ['duration_hours', 'duration_minutes'];

/** The main one of the addresses in the list `email`. */
const MAIN_ADDRESS = 'email1';

/**
 * Whether the app has worked out a value from others, which are compared themselves. The user may never have loaded the
 * former value.
 */
function followsFromOthers(type: string | undefined, name: string, own: Attributes): boolean {
  // Teams are a list, although their field has the type of a related record.
  if (DERIVED.includes(type ?? '')) return !Array.isArray(own[name]);
  if (name === MAIN_ADDRESS) return Array.isArray(own.email);
  return DURATION.includes(name) && TIMES.some((time) => time in own);
}

/** Names of the values that the user has entered, without those that the app has worked out from them. */
export function listEntered(own: Attributes, typeOf: TypeOf): string[] {
  return Object.keys(own).filter((name) => !followsFromOthers(typeOf(name), name, own));
}

/**
 * Adds what the user has seen together with the changed values, and what they mean nothing without: the other time of an
 * appointment, whose duration depends on both, the kind of a discount, and the currency of an amount.
 */
export function withCompanions(changed: string[], amounts: string[]): string[] {
  const times = intersection(TIMES, changed).length ? TIMES : [];
  const discount = intersection(DISCOUNT, changed).length ? DISCOUNT : [];
  const currency = intersection(amounts, [...changed, ...discount]).length ? ['currency_id'] : [];
  return union(changed, times, discount, currency);
}

/** Names of the fields that differ between two versions of the server. */
export function findNews(seen: Attributes, server: Attributes, typeOf: TypeOf): string[] {
  return Object.keys(server).filter((name) => !isSameFieldValue(typeOf(name), seen[name], server[name]));
}

/** The lists among the user's values, with the changes that others have made to them, and the main address that follows. */
export function mergeLists({ own, server, seen }: RecordVersions): Attributes {
  const lists = pickBy(own, (value, name) => Array.isArray(value) && name in server);
  const merged: Attributes = mapValues(lists, (value, name) => {
    const versions = { before: seen[0]?.[name], own: value, theirs: server[name] };
    return mergeList({ ...versions, own: yieldPrimary(versions) });
  });
  const hasMainAddress = MAIN_ADDRESS in own && merged.email;
  return hasMainAddress ? { ...merged, [MAIN_ADDRESS]: getMainAddress(merged.email) } : merged;
}

/** The times of an appointment that somebody else has moved while the user has changed its length. */
export function mergeTimes({ own, server, seen: [seen] }: RecordVersions): Attributes {
  const { date_start } = server;
  const [start, former, ownStart, ownEnd] = [date_start, seen?.date_start, own.date_start, own.date_end].map(
    (time) => Date.parse(String(time)),
  ) as [number, number, number, number];
  const isMoved = ownStart === former && start !== former;
  if (!isMoved || Number.isNaN(start) || Number.isNaN(ownEnd)) return {};
  const date_end = new Date(start + ownEnd - former).toISOString();
  // Some records have days without a time.
  return { date_start, date_end: String(own.date_end).includes('T') ? date_end : date_end.slice(0, 10) };
}

/** Whether merging a field keeps the changes of both people: the result doesn't depend on who comes first. */
function keepsBoth(type: string | undefined, given: FieldVersions): boolean {
  const versions = { ...given, own: yieldPrimary(given) };
  const { before, own, theirs } = versions;
  if (!Array.isArray(own) || !Array.isArray(theirs)) return false;
  return isSameFieldValue(type, mergeList(versions), mergeList({ before, own: theirs, theirs: own }));
}

/** Converting an amount to another currency and back can change its last digit. */
const SMALLEST_DIFFERENCE = 0.000005;

/**
 * Whether two versions of a field have the same value. Controls and servers write values in different ways: an amount
 * as number or text, a tag with or without its id.
 */
export function isSameFieldValue(type: string | undefined, own: unknown, other: unknown): boolean {
  if (isEqual(own, other)) return true;
  if (Array.isArray(own) && Array.isArray(other)) return isSameList(type, own, other);
  // The server says more about a related record than the field that the user has chosen it in.
  if (type === 'link') return isSameValue(membersOf(own).id, membersOf(other).id);
  // A member that one of them lacks can be a change.
  if (isPlainObject(own) && isPlainObject(other)) return isSameValue(own, other) && isSameValue(other, own);
  if (isSameValue(own, other)) return true;
  const isNumber = isNumberType(type) && isFilled(own) && isFilled(other);
  return isNumber && Math.abs(Number(own) - Number(other)) < SMALLEST_DIFFERENCE;
}

const isFilled = (value: unknown) => value !== null && value !== undefined && value !== '';

/** The order of entries says nothing: an entry that is removed and added again comes last. */
function isSameList(type: string | undefined, own: unknown[], other: unknown[]): boolean {
  // The control for tags adds members to each. A tag itself can't be changed in a record.
  const isSame = (one: unknown, another: unknown) =>
    type === 'tag' || isSameValue(withoutAddressId(one), another);
  const isIn = (entry: unknown) => other.some((each) => isSameEntry(entry, each) && isSame(entry, each));
  return own.length === other.length && own.every(isIn);
}

/** The server gives each address its id. An entry in which the user has typed another address still has the former one. */
function withoutAddressId(entry: unknown): unknown {
  return isPlainObject(entry) ? omit(membersOf(entry), 'email_address_id') : entry;
}
