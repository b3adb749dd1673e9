import { uniq } from 'lodash-es';
import { app } from '../app';
import type { FieldDefinition, ViewField } from '../metadata/metadata-types';
import type { FieldGroups } from './record-addresses';

/** The purpose of a field on a screen. */
export type FieldRole = 'name' | 'fullName' | 'phone' | 'url' | 'email' | 'document' | 'address' | 'other';

const ROLES_BY_TYPE: Record<string, FieldRole> = {
  name: 'name',
  fullname: 'fullName',
  phone: 'phone',
  url: 'url',
  email: 'email',
  image: 'document',
  file: 'document',
};

const ADDRESS_NAME = /^(?=.*address)((?!email).)*$/;

/** Groups the fields by role. A fieldset has the roles of all its members. */
export function sortByRole(module: string, fields: FieldDefinition[]): Record<FieldRole, FieldDefinition[]> {
  const sorted: Record<FieldRole, FieldDefinition[]> = {
    name: [],
    fullName: [],
    phone: [],
    url: [],
    email: [],
    document: [],
    address: [],
    other: [],
  };
  for (const field of fields) {
    for (const role of getRoles(module, field)) sorted[role].push(field);
  }
  return sorted;
}

function getRoles(module: string, field: FieldDefinition): FieldRole[] {
  if (field.type === 'fieldset') {
    const roles = getMembers(module, field).flatMap((member) => ROLES_BY_TYPE[member.type ?? ''] ?? []);
    return roles.length ? uniq(roles) : ['other'];
  }
  return [ROLES_BY_TYPE[field.type ?? ''] ?? (ADDRESS_NAME.test(field.name) ? 'address' : 'other')];
}

/** Groups address fields by the address that they belong to. */
export function groupAddressFields(module: string, fields: FieldDefinition[]): FieldGroups {
  const groups: FieldGroups = {};
  for (const field of fields) {
    const isWhole = field.type === 'address';
    const group = (!isWhole && app.metadata.getField({ module, name: field.name })?.group) || field.name;
    groups[group] = [...(groups[group] ?? []), ...(isWhole ? getMembers(module, field) : [field])];
  }
  return groups;
}

/** The view's entry for a field, merged over the module's definition. */
export function toDefinition(module: string, field: string | ViewField): FieldDefinition {
  const own = typeof field === 'string' ? { name: field } : field;
  const name = own.name ?? '';
  return Object.assign({ name }, app.metadata.getField({ module, name }), own);
}

/** The fields in a fieldset or an address. */
function getMembers(module: string, field: FieldDefinition): FieldDefinition[] {
  return (field.fields ?? []).map((member) => toDefinition(module, member));
}
