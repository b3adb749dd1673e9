import { mapValues, merge, pick, pickBy } from 'lodash-es';
import { membersOf } from '../../src/framework/utils/members.ts';
import { ApiError } from '../http/api-error.ts';
import { isObject } from '../http/api-request.ts';
import { modules } from '../modules/index.ts';
import type { StoredRecord } from './record-store.ts';
import type { CrmUser } from './users.ts';

export type Action = 'view' | 'list' | 'create' | 'edit' | 'delete' | 'massupdate' | 'export';
export type FieldAction = 'read' | 'write' | 'create';

const privateModules = new Set(modules.filter(({ isPrivate }) => isPrivate).map(({ name }) => name));

/** The right to do something only with records that are assigned to the user. */
const ONLY_OWN = 'owner';

/** Whether some users who may list the module can't see this record. */
export function hasLimits(record: StoredRecord): boolean {
  return record._acl !== undefined || privateModules.has(record._module);
}

/** Whether a user may do something in a module or, if a record is given, with that record. */
export function may(user: CrmUser, action: Action, module: string, record?: StoredRecord): boolean {
  if (isOwnProfile(user, record) && (action === 'view' || action === 'edit')) return true;
  if (record && privateModules.has(module) && record.created_by !== user.id) return false;
  const isOthers = record !== undefined && record.assigned_user_id !== user.id;
  return limitsFor(user, module, record).every(
    (limits) =>
      limits.access !== 'no' && limits[action] !== 'no' && !(isOthers && limits[action] === ONLY_OWN),
  );
}

/** All users may view and edit their own profile, even without rights in the module Users. */
function isOwnProfile(user: CrmUser, record: StoredRecord | undefined): boolean {
  return record?._module === 'Users' && record.id === user.id;
}

/**
 * The rights that are sent with a record, in addition to the rights in its module. What it says about a field replaces what
 * the module says, so it contains that, too.
 */
export function accessTo(user: CrmUser, record: StoredRecord): unknown {
  if (isOwnProfile(user, record)) return { fields: {}, view: 'yes', edit: 'yes' };
  const { fields, ...rights } = membersOf(!user.isAdministrator && record._acl);
  const own = merge({}, fields, record._calculated);
  const ofModule = membersOf(user.acl[record._module]);
  const isOthers = record.assigned_user_id !== user.id;
  const closed = isOthers
    ? mapValues(
        pickBy(ofModule, (right) => right === ONLY_OWN),
        () => 'no',
      )
    : {};
  return { ...closed, ...rights, fields: merge(pick(ofModule.fields, Object.keys(own)), own) };
}

/** Throws if the user may not do this. */
export function demand(user: CrmUser, action: Action, module: string, record?: StoredRecord): void {
  if (may(user, action, module, record)) return;
  throw new ApiError(
    'not_authorized',
    `You are not allowed to ${action} ${record ? 'this record of ' : ''}${module}`,
  );
}

/** Whether a user may do something with a field of a module or of one record. */
export function mayField(
  user: CrmUser,
  action: FieldAction,
  module: string,
  name: string,
  record?: StoredRecord,
): boolean {
  return limitsFor(user, module, record).every(({ fields }) => {
    const limits = isObject(fields) && Object.hasOwn(fields, name) ? fields[name] : undefined;
    return !isObject(limits) || limits[action] !== 'no';
  });
}

/** A copy of a record without the values that the user may not see. */
export function visiblePart(user: CrmUser, record: StoredRecord): StoredRecord {
  const hidden = Object.keys(record).filter((name) => !mayField(user, 'read', record._module, name, record));
  return { ...record, ...Object.fromEntries(hidden.map((name) => [name, undefined])) };
}

/** The access maps that apply. Only "no" denies access, and a record's own map doesn't restrict administrators. */
function limitsFor(user: CrmUser, module: string, record?: StoredRecord): Record<string, unknown>[] {
  const ofModule = Object.hasOwn(user.acl, module) ? user.acl[module] : undefined;
  const ofRecord = user.isAdministrator ? undefined : record?._acl;
  return [ofModule, ofRecord].filter(isObject);
}
