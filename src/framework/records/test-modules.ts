/*
 * Supplies the metadata of three linked modules. `createModules` builds new objects on each call,
 * so a test may change them, whereas `relationships` is shared and has to stay as it is. A link
 * field refers to its relationship by the key used there.
 */
import type { FieldDefinition, ModuleMetadata, Relationship } from '../metadata/metadata-types';

type Fields = Record<string, Omit<FieldDefinition, 'name'>>;

/** Three modules that cover the kinds of fields and links. */
export function createModules(): Record<string, ModuleMetadata> {
  // The validation tests depend on these limits: a name with 23 characters breaks `len: 20`, and 0
  // employees break `min: 1`.
  return {
    Accounts: {
      fields: toFields({
        id: { type: 'id', required: true },
        name: { type: 'name', required: true, len: 20 },
        status: { type: 'enum', default: 'New' },
        employees: { type: 'int', min: 1, default: 1 },
        rating: { type: 'float', calculated: true, enforced: true },
        tag: { type: 'tag' },
        email: { type: 'email' },
        logo: { type: 'image', required: true },
        date_modified: { type: 'datetime' },
        assigned_user_id: { type: 'id' },
        contacts: { type: 'link', relationship: 'accounts_contacts' },
        calls: { type: 'link', relationship: 'account_calls' },
        people: { type: 'collection', links: ['contacts', { name: 'calls' }] },
      }),
    },
    Contacts: {
      fields: toFields({
        id: { type: 'id' },
        name: { type: 'fullname' },
        accounts: { type: 'link', relationship: 'accounts_contacts' },
        account_name: { type: 'relate', link: 'accounts', rname: 'name', id_name: 'account_id' },
        role: { type: 'varchar', link: 'accounts', rname_link: 'contact_role' },
      }),
    },
    Calls: {
      fields: toFields({
        id: { type: 'id' },
        name: { type: 'name' },
        accounts: { type: 'link', relationship: 'account_calls' },
        assigned_user_id: { type: 'id' },
      }),
    },
  };
}

/**
 * Accounts is on the left side of both, so one account has many calls, but a call has one account.
 */
export const relationships: Record<string, Relationship> = {
  accounts_contacts: {
    name: 'accounts_contacts',
    lhs_module: 'Accounts',
    rhs_module: 'Contacts',
    relationship_type: 'many-to-many',
  },
  account_calls: {
    name: 'account_calls',
    lhs_module: 'Accounts',
    rhs_module: 'Calls',
    relationship_type: 'one-to-many',
  },
};

function toFields(fields: Fields): Record<string, FieldDefinition> {
  // Adds the key as the name: `{ id: { type: 'id' } }` becomes `{ id: { type: 'id', name: 'id' }
  // }`.
  return Object.fromEntries(Object.entries(fields).map(([name, field]) => [name, { ...field, name }]));
}
