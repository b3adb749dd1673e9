import { isNil } from 'lodash-es';
import { app } from '../app';
import type { Bean } from './bean';
import type { Attributes } from './model';

/*
 * What the app doesn't know of a record isn't empty, so it is never copied, compared, calculated with or shown as empty. Lists
 * have only some values of a record, and without a connection, the device may know no others.
 */

/**
 * Whether the server has nothing to add to these values of a record. What they still lack is empty, or the user may not see
 * it.
 */
export function isWhole(values: Attributes): boolean {
  // The server doesn't have a record yet that was created on the device. Such a record has no date.
  return Boolean(values._is_whole) || ('_is_whole' in values && !values.date_modified);
}

/** Whether these values of an existing record include a field's. It can be empty. */
export function hasValueOf(values: Attributes, name: string): boolean {
  if (!isNil(values[name]) || isWhole(values)) return true;
  // Servers send null for an empty value. The device has it for one that it doesn't know.
  return values[name] === null && !('_is_whole' in values);
}

/**
 * Whether the record, which was asked for this field, has all that there is. The device lacks values that it doesn't know, the
 * server only leaves out those that the user may not see.
 */
export function hasAnswerFor(values: Attributes, name: string): boolean {
  return !('_is_whole' in values) || hasValueOf(values, name);
}

/** Whether the value of a field is known. It can be empty. */
export function isKnown(record: Bean, name: string): boolean {
  return record.isNew() || hasValueOf(record.attributes, name);
}

/**
 * Whether the app has everything of a record that a copy takes over, also the guests of a meeting and the line items of a
 * quote.
 */
export function canBeCopied(record: Bean): boolean {
  const lists = ['invitees', 'bundles'].filter((name) => record.getFieldDefinition(name));
  return lists.every((name) => hasWholeList(record, name)) && isWhole(record.attributes);
}

/** Whether the app has all records of a list that belongs to the record, such as the guests of a meeting. */
export function hasWholeList({ attributes }: Bean, name: string): boolean {
  const { _known_lists: known, date_modified } = attributes;
  // The server always sends all of them with a single record. The device notes of which lists it has all records.
  return !date_modified || !Array.isArray(known) || known.includes(name);
}

/**
 * Whether the server has a value that even a whole record lacks. The device stores an amount without it until the server has
 * calculated it, and keeps a record as it was when the user had fewer rights.
 */
export function isLeftOut(record: Bean, name: string): boolean {
  const { enforced, required } = record.getFieldDefinition(name) ?? {};
  return Boolean(enforced || required) && !record.isNew() && isNil(record.get(name));
}

/**
 * Whether the server sets the value with the next save: the result of a formula that the user may not replace, or that isn't
 * known. What the user has removed is an empty text instead.
 */
export function isSetByServer(record: Bean, name: string): boolean {
  const { calculated, enforced } = record.getFieldDefinition(name) ?? {};
  if (!calculated || enforced) return Boolean(calculated);
  const isUnknown = isNil(record.get(name)) && !record.isNew();
  return isUnknown || !app.acl.hasAccessToModel('edit', record, name);
}

/** Whether the device lacks a result because it follows from changes that wait, and only the server can calculate it. */
export function isAwaited(record: Bean, name: string): boolean {
  const { _awaited_fields: awaited } = record.attributes;
  return Array.isArray(awaited) && awaited.includes(name) && isNil(record.get(name)) && !record.isNew();
}

/**
 * Stands for a number that only the server can calculate, until the record is saved. Where the user can enter another one, NaN is
 * text that isn't a number.
 */
export function getUnknownNumber(record: Bean, name: string): number | null {
  const canEnter =
    !record.getFieldDefinition(name)?.enforced && app.acl.hasAccessToModel('edit', record, name);
  return canEnter ? null : Number.NaN;
}
