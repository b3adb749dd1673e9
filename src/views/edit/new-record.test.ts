import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import { setUpApp } from '../../framework/records/test-app';
import { fillNewRecord } from './new-record';
import { nameAfterParent, type ParentRecord, takeFromParent } from './parent-values';

const preferences: Attributes = {};

beforeEach(() => {
  setUpApp();
  preferences.default_teams = undefined;
  const user: Attributes = { id: 'u1', full_name: 'Sally Brandt' };
  Object.assign(app, {
    user: { get: (name: string) => user[name], getPreference: (name: string) => preferences[name] },
  });
});

function addFields(module: string, fields: Record<string, Partial<FieldDefinition>>): void {
  const named = Object.entries(fields).map(([name, field]) => [name, { ...field, name }]);
  Object.assign(app.metadata.getModules()[module]?.fields ?? {}, Object.fromEntries(named));
}

test.each<[who: string, field: Partial<FieldDefinition>, given: Attributes, userId: string | undefined]>([
  ['the user who creates it', {}, {}, 'u1'],
  ['no user if the module says so', { default: '' }, {}, undefined],
  ['the user it was created for', {}, { assigned_user_id: 'u2', assigned_user_name: 'Max Weller' }, 'u2'],
])('assigns a new record to %s', (_who, field, given, userId) => {
  addFields('Accounts', { assigned_user_name: { type: 'relate', id_name: 'assigned_user_id', ...field } });
  const record = app.data.createBean('Accounts', given);
  fillNewRecord(record);
  expect(record.get('assigned_user_id')).toBe(userId);
});

test.each<[who: string, preferred: unknown, given: unknown, teams: string[]]>([
  ['the global team', undefined, undefined, ['Global']],
  ["the user's default teams", [{ name: 'West' }], undefined, ['West']],
  ['the teams that were already set', [{ name: 'West' }], [{ name: 'East' }], ['East']],
])('gives a new record %s', (_who, preferred, given, teams) => {
  addFields('Accounts', { team_name: { type: 'teamset' } });
  preferences.default_teams = preferred;
  const record = app.data.createBean('Accounts', { team_name: given });
  fillNewRecord(record);
  expect(record.get('team_name')).toMatchObject(teams.map((name) => ({ name })));
});

test('leaves out default values that the user may not set', () => {
  const record = app.data.createBean('Accounts');
  app.acl.hasAccessToModel = (_action, _record, field) => field !== 'status';
  fillNewRecord(record);
  expect(record.attributes).toEqual({ employees: 1 });
});

const ACCOUNT = { id: 'a1', name: 'Bakery', phone: '1', city: 'Bern' };

test('copies the fields that the server lists from the parent, unless the user may not edit them', () => {
  app.supportedFeatures.populateList = true;
  addFields('Accounts', {
    contacts: { type: 'link', relationship: 'accounts_contacts', populate_list: ['phone', 'secret'] },
  });
  const relate = { type: 'relate', link: 'accounts', rname: 'name', id_name: 'account_id' };
  addFields('Contacts', {
    account_name: { ...relate, populate_list: { city: 'home_city', zip: 'home_zip' } },
  });
  app.acl.hasAccessToModel = (_action, _record, field) => field !== 'secret';
  const contact = app.data.createBean('Contacts');
  takeFromParent(contact, { values: { ...ACCOUNT, secret: 'x' }, module: 'Accounts', link: 'contacts' });
  expect(contact.attributes).toEqual({
    account_id: 'a1',
    account_name: 'Bakery',
    phone: '1',
    home_city: 'Bern',
  });
});

test.each<
  [what: string, parent: Omit<ParentRecord, 'link'>, given: Attributes, accountId: string | undefined]
>([
  ['the company it is created from', { values: ACCOUNT, module: 'Accounts' }, {}, 'a1'],
  ['the company of its parent', { values: { id: 'c1', account_id: 'a2' }, module: 'Cases' }, {}, 'a2'],
  ['its own company', { values: ACCOUNT, module: 'Accounts' }, { account_id: 'a3' }, 'a3'],
  ['no company yet', { values: { account_id: 'a2' }, module: 'Opportunities' }, {}, undefined],
])('gives a new contact %s when the server lists no fields', (_what, parent, given, accountId) => {
  app.supportedFeatures.populateList = false;
  addFields('Contacts', { account_id: { type: 'id' } });
  const contact = app.data.createBean('Contacts', given);
  takeFromParent(contact, { ...parent, link: 'contacts' });
  expect(contact.get('account_id')).toBe(accountId);
});

test('names a record after its parent if the module says so and the record has no name', () => {
  app.lang.getModString = (_key, module, context) =>
    module === 'Calls' ? `Call with ${[context].flat()[0]}` : undefined;
  const names = ['Calls', 'Accounts'].map((module) => {
    const record = app.data.createBean(module);
    nameAfterParent(record, { name: 'Bakery' });
    nameAfterParent(record, { name: 'Mill' });
    return record.get('name');
  });
  expect(names).toEqual(['Call with Bakery', undefined]);
});
