import { ApiError } from '../http/api-error.ts';
import type { SampleField } from '../module-definition.ts';
import { everybody } from '../modules/teams.ts';
import { may, mayField } from './access.ts';
import { withPrimary } from './address-book.ts';
import { isExact } from './exact-values.ts';
import { isEmpty, kindOf } from './field-kinds.ts';
import type { StoredRecord } from './record-store.ts';
import type { Scope } from './scope.ts';

export type Values = Record<string, unknown>;

/** How a new record comes about. */
export interface Origin {
  /** The field that is set by the link through which the record is created. */
  ownerField?: string;
  /** Nobody has filled in a form for the record, so it can't lack any values. */
  hasNoForm?: boolean;
}

/** Field types whose values aren't set directly. */
const NOT_STORED = new Set(['collection', 'fullname', 'link', 'parent', 'relate']);

/**
 * Validates the field values in a request body for a new or existing record, and converts them to their stored form.
 */
export function readValues(
  scope: Scope,
  record: StoredRecord | undefined,
  body: Values,
  { ownerField, hasNoForm }: Origin = {},
): Values {
  const { crm, user, module } = scope;
  const { fields } = crm.schema.module(module);
  const values: Values = record ? {} : firstValues(scope);
  for (const [name, field] of fields) {
    if (!Object.hasOwn(body, name) || field.readonly || NOT_STORED.has(field.type) || name === 'id') continue;
    if (!mayField(user, record ? 'write' : 'create', module, name, record)) {
      throw new ApiError('not_authorized', `You are not allowed to change ${name}`);
    }
    values[name] = cleanValue(name, field, body[name]);
  }
  if (fields.has('email')) {
    if (typeof values.email1 === 'string') values.email ??= withPrimary(record?.email, values.email1);
    if (values.email !== undefined || !record) values.email = crm.addresses.readList(values.email);
    delete values.email1;
  }
  for (const [name, field] of hasNoForm ? [] : fields) {
    if (canEnter(scope, record, name, field) && lacksValue(name, field, record, values, ownerField)) {
      throw new ApiError('missing_parameter', `Missing value for ${name}`);
    }
  }
  return values;
}

/** The default values of a new record. */
function firstValues({ crm, user, module }: Scope): Values {
  const values: Values = { created_by: user.id };
  for (const [name, field] of crm.schema.module(module).fields) {
    if (field.default !== undefined) values[name] = field.default;
    if (field.auto_increment) values[name] = nextNumber(crm.records.all(module), name);
    if (name === 'assigned_user_id') values[name] = user.id;
    if (field.type === 'teamset') values[name] = user.preferences.default_teams ?? everybody;
  }
  return values;
}

function nextNumber(records: Iterable<StoredRecord>, name: string): number {
  return Math.max(0, ...Array.from(records, (record) => Number(record[name]) || 0)) + 1;
}

function cleanValue(name: string, field: SampleField, value: unknown): unknown {
  const kind = kindOf(field);
  const isValid = isExact(field, value);
  if (isValid && isEmpty(value)) return Array.isArray(value) ? [] : kind.unset;
  const clean = isValid ? kind.clean(value) : undefined;
  if (clean === undefined) throw new ApiError('invalid_parameter', `Invalid value for ${name}`);
  return clean;
}

/** Nobody has to fill in a field that they may not change, or for which they can't choose a record. */
function canEnter(
  { user, module }: Scope,
  record: StoredRecord | undefined,
  name: string,
  { type, module: relatedModule }: SampleField,
): boolean {
  const canChoose = type !== 'relate' || !relatedModule || may(user, 'list', relatedModule);
  return canChoose && mayField(user, record ? 'write' : 'create', module, name, record);
}

/** A new record needs all required fields, and an existing one can't clear them. A relate field is set by its id. */
function lacksValue(
  name: string,
  { type, required, readonly, id_name = '' }: SampleField,
  record: StoredRecord | undefined,
  values: Values,
  ownerField: string | undefined,
): boolean {
  const stored = type === 'relate' ? id_name : name;
  if (!required || readonly || stored === ownerField) return false;
  if (type !== 'relate' && NOT_STORED.has(type)) return false;
  // Files and pictures are uploaded after their record.
  if (type === 'file' || type === 'image') return false;
  return isEmpty(values[stored]) && (!record || Object.hasOwn(values, stored));
}
