import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { type ConversionModule, createFromLead, getDependentModules, readMapped } from './conversion-modules';

beforeEach(() => {
  startApp({ user: { acl: { Contacts: { fields: { department: { write: 'no', create: 'no' } } } } } });
});

test('fills a new record from the lead where the fields of both mean the same', () => {
  const lead = app.data.createBean('Leads', {
    ...{ id: 'l1', last_name: 'Lee', title: '', department: 'Kitchen', account_name: 'Mill' },
    ...{
      status: 'New',
      date_entered: '2026-01-01',
      phone_work: '1',
      email: [{ email_address: 'a@mill.example' }],
    },
  });
  const contact = createFromLead({ module: 'Contacts', copyData: true }, lead);
  expect(contact.attributes).toMatchObject({ last_name: 'Lee', email: lead.get('email') });
  expect(contact.get('email')).not.toBe(lead.get('email'));
  for (const name of ['id', 'title', 'department', 'date_entered']) expect(contact.get(name)).toBeFalsy();
  const fieldMapping = { name: 'account_name', phone_office: 'phone_work' };
  const account = createFromLead({ module: 'Accounts', copyData: true, fieldMapping }, lead);
  expect(account.attributes).toMatchObject({ name: 'Mill', phone_office: '1' });
  expect(createFromLead({ module: 'Accounts', fieldMapping }, lead).get('name')).toBeUndefined();
});

test('copies no empty values, but 0 and a flag that is off', () => {
  const source = app.data.createBean('Accounts', { website: '', employees: 0, is_partner: false });
  const mapping = { website: 'website', employees: 'employees', is_partner: 'is_partner' };
  expect(readMapped(source, mapping)).toEqual({ employees: 0, is_partner: false });
});

test('finds indirect dependencies between steps, and steps that depend on themselves', () => {
  const modules: ConversionModule[] = [
    { module: 'Accounts', dependentModules: { Opportunities: {} } },
    { module: 'Contacts', dependentModules: { Accounts: {} } },
    { module: 'Opportunities', dependentModules: { Contacts: {} } },
    { module: 'Notes' },
  ];
  expect([...getDependentModules(modules, 'Accounts')]).toEqual(['Contacts', 'Opportunities', 'Accounts']);
  expect(getDependentModules(modules, 'Notes').size).toBe(0);
});
