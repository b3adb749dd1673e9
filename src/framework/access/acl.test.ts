/*
 * Checks `Acl` against one map of rights, first for modules and their fields, then for records
 * with rights of their own. `Acl` reads the user and the metadata from `app` at each call, so both
 * are set before every test, and the last test can change the rights between two checks.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../app';
import type { AccessMap } from './access-map';
import { Acl, type GuardedRecord } from './acl';
import { User } from './user';

const acl: AccessMap = {
  Accounts: {
    delete: 'no',
    edit: 'yes',
    fields: {
      name: { write: 'no' },
      revenue: { read: 'no' },
      address: { write: 'no' },
      city: { write: 'yes' },
    },
  },
  Contacts: { access: 'no', view: 'yes' },
  Quotes: { create: 'no' },
};

/**
 * A record marked `new` has no id, which turns "edit" into "create". That is why only the new
 * quote is refused.
 */
function record(module: string, values: Record<string, unknown> = {}): GuardedRecord {
  return { id: values.new ? undefined : 'r1', module, get: (name) => values[name] };
}

beforeEach(() => {
  Object.assign(app, {
    user: new User({ acl }),
    metadata: {
      // Writing `city` is allowed by its own right but refused by that of its group, `address`.
      getField: ({ name }: { name: string }) => (name === 'city' ? { group: 'address' } : undefined),
    },
  });
});

// Editing `revenue` passes although reading it is denied, because "edit" asks only for the `write`
// right.
test.each<[string, string, string | undefined, boolean]>([
  ['edit', 'Accounts', undefined, true],
  ['delete', 'Accounts', undefined, false],
  ['view', 'Contacts', undefined, false],
  ['anything', 'Unknown', 'name', true],
  ['edit', 'Accounts', 'name', false],
  ['view', 'Accounts', 'name', true],
  ['list', 'Accounts', 'revenue', false],
  ['disabled', 'Accounts', 'revenue', false],
  ['edit', 'Accounts', 'revenue', true],
  ['edit', 'Accounts', 'city', false],
  ['view', 'Accounts', 'city', true],
  ['delete', 'Accounts', 'city', false],
])('%s %s %s: %s', (action, module, field, isAllowed) => {
  expect(new Acl().hasAccess(action, module, { field })).toBe(isAllowed);
  expect(new Acl().hasAccess(action, module, undefined, field)).toBe(isAllowed);
});

// A record's entry for a field replaces the module's entry entirely: `revenue` with only `write:
// 'no'` loses the module's `read: 'no'` and can be viewed.
test.each<[string, GuardedRecord | undefined, string | undefined, boolean]>([
  ['edit', record('Accounts', { _acl: { edit: 'no' } }), undefined, false],
  ['delete', record('Accounts', { _acl: { delete: 'yes' } }), undefined, true],
  ['edit', record('Accounts', { _acl: { fields: { name: { write: 'yes' } } } }), 'name', true],
  ['edit', record('Accounts', { _acl: { fields: { phone: { write: 'no' } } } }), 'name', false],
  ['edit', record('Unknown', { _acl: { fields: { phone: { write: 'no' } } } }), 'phone', false],
  ['view', record('Accounts', { _acl: { fields: { revenue: { write: 'no' } } } }), 'revenue', true],
  ['edit', record('Quotes'), undefined, true],
  ['edit', record('Quotes', { new: true }), undefined, false],
  ['edit', undefined, undefined, true],
])('%s one record, case %#', (action, model, field, isAllowed) => {
  expect(new Acl().hasAccessToModel(action, model, field)).toBe(isAllowed);
});

test('checks whether any module grants the access', () => {
  expect(new Acl().hasAccessToAny('edit')).toBe(true);
  // A denied `access` refuses every action, even one without an entry such as "edit".
  app.user.set({ acl: { Contacts: { access: 'no' } } });
  expect(new Acl().hasAccessToAny('edit')).toBe(false);
});
