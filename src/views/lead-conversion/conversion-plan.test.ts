import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { readPopulateList } from '../../framework/records/populate-list';
import { startApp } from '../../test-app';
import { TakenValues } from '../edit/taken-values';
import type { ConversionModule } from './conversion-modules';
import { ConversionPlan } from './conversion-plan';

const account = { fieldMapping: { account_id: 'id', account_name: 'name' } };
const MODULES: ConversionModule[] = [
  { module: 'Contacts', required: true, copyData: true },
  { module: 'Accounts', copyData: true, fieldMapping: { name: 'account_name' } },
  { module: 'Opportunities', dependentModules: { Accounts: account } },
];
const AT_HOME = { primary_address_street: 'Hill 1', primary_address_city: 'Porto' };
const LEAD = { id: 'l1', last_name: 'Lee', phone_mobile: '351', account_name: 'Mill', ...AT_HOME };
const NORTH = { id: 'a1', name: 'Mill North' };
const SOUTH = { id: 'a2', name: 'Mill South' };
const OVEN = { id: 'o1', name: 'Oven' };

beforeEach(() => {
  startApp();
});

/** The user opens the form of the new record, fills it in and saves. */
function enter(plan: ConversionPlan, module: string, values: Attributes): void {
  plan.enter(module, plan.getNewRecord(module).set(values));
}

const enterDeal = (plan: ConversionPlan) =>
  enter(plan, 'Opportunities', {
    name: 'Signs',
    revenuelineitems: { create: [{ name: 'Sign', ...plan.getNewRecord('Opportunities').attributes }] },
  });

const signsOf = (values: Attributes) => ({
  name: 'Signs',
  ...values,
  revenuelineitems: { create: [expect.objectContaining(values)] },
});

/** The user chooses the account in the form of the contact, with its address. */
function enterSouth(plan: ConversionPlan): void {
  const contact = plan.getNewRecord('Contacts');
  const populations = readPopulateList(contact.getFieldDefinition('account_name')?.populate_list);
  const address = Object.fromEntries(populations.map(([source]) => [source, 'Faro']));
  const reference = { account_id: 'a2', account_name: 'Mill South' };
  TakenValues.of(contact).replace('account_id', populations, reference, { ...SOUTH, ...address });
  plan.enter('Contacts', contact);
}

const lee = expect.objectContaining({ last_name: 'Lee', phone_mobile: '351' });
const isOfNorth = { account_id: 'a1', account_name: 'Mill North' };

test.each<[what: string, decide: (plan: ConversionPlan) => void, records: Attributes, missing?: string[]]>([
  ['what the app proposes', () => {}, { Contacts: lee }],
  [
    'a deal that was entered, while its account is no longer chosen',
    (plan) => {
      plan.take('Accounts', NORTH);
      enterDeal(plan);
      plan.choose('Accounts');
    },
    { Contacts: lee, Opportunities: expect.objectContaining({ name: 'Signs' }) },
    ['Accounts'],
  ],
  [
    'the same deal when the account is chosen again',
    (plan) => {
      plan.take('Accounts', NORTH);
      enterDeal(plan);
      plan.choose('Accounts');
      plan.choose('Accounts', 0);
    },
    { Contacts: lee, Accounts: { id: 'a1' }, Opportunities: expect.objectContaining(signsOf(isOfNorth)) },
  ],
  [
    'the same deal with another account, which its line items follow',
    (plan) => {
      plan.take('Accounts', SOUTH);
      enterDeal(plan);
      plan.take('Accounts', NORTH);
    },
    { Contacts: lee, Accounts: { id: 'a1' }, Opportunities: expect.objectContaining(signsOf(isOfNorth)) },
  ],
  [
    'a deal for a new account that gets another name',
    (plan) => {
      enter(plan, 'Accounts', {});
      enterDeal(plan);
      enter(plan, 'Accounts', { name: 'Mill Ltd' });
    },
    {
      Contacts: lee,
      Accounts: expect.objectContaining({ name: 'Mill Ltd' }),
      Opportunities: expect.objectContaining(signsOf({ account_name: 'Mill Ltd' })),
    },
  ],
  [
    'no deal of an account that is no longer chosen',
    (plan) => {
      plan.take('Accounts', NORTH);
      plan.take('Opportunities', OVEN);
      plan.take('Accounts', SOUTH);
    },
    { Contacts: lee, Accounts: { id: 'a2' } },
  ],
  [
    'that deal when its account is chosen again',
    (plan) => {
      plan.take('Accounts', NORTH);
      plan.take('Opportunities', OVEN);
      plan.take('Accounts', SOUTH);
      plan.take('Accounts', NORTH);
    },
    { Contacts: lee, Accounts: { id: 'a1' }, Opportunities: { id: 'o1' } },
  ],
  [
    'the account that was chosen in the form of the contact, until another one is chosen',
    (plan) => {
      enter(plan, 'Accounts', { name: 'Mill Ltd' });
      enter(plan, 'Contacts', { account_id: 'a2', account_name: 'Mill South' });
      expect(plan.describeRecords().Accounts).toEqual({ id: 'a2' });
      plan.take('Accounts', NORTH);
    },
    { Contacts: expect.objectContaining(isOfNorth), Accounts: { id: 'a1' } },
  ],
  [
    'a contact with their own address, if the account from which they had another one is no longer chosen',
    (plan) => {
      enterSouth(plan);
      plan.take('Accounts', NORTH);
    },
    { Contacts: expect.objectContaining({ ...isOfNorth, ...AT_HOME }), Accounts: { id: 'a1' } },
  ],
  [
    'a contact with the address of the account that is chosen again',
    (plan) => {
      enterSouth(plan);
      plan.take('Accounts', NORTH);
      plan.take('Accounts', SOUTH);
    },
    {
      Contacts: expect.objectContaining({ primary_address_street: 'Faro', primary_address_city: 'Faro' }),
      Accounts: { id: 'a2' },
    },
  ],
  [
    'what a colleague has corrected about the lead, except where the user has entered something',
    (plan) => {
      enter(plan, 'Contacts', { last_name: 'Leigh' });
      plan.lead = app.data.createBean('Leads', { ...LEAD, last_name: 'Li', phone_mobile: '352' });
    },
    { Contacts: expect.objectContaining({ last_name: 'Leigh', phone_mobile: '352' }) },
  ],
  [
    'nothing that the server no longer has, but what was entered before',
    (plan) => {
      enter(plan, 'Accounts', { name: 'Mill Ltd' });
      plan.take('Accounts', NORTH);
      plan.remove(plan.getExisting());
      expect(plan.isDue('Accounts')).toBe(true);
      plan.propose('Accounts');
    },
    { Contacts: lee, Accounts: expect.objectContaining({ name: 'Mill Ltd' }) },
  ],
])('converts a lead to %s', (_what, decide, records, missing = []) => {
  const lead = app.data.createBean('Leads', LEAD);
  const plan = new ConversionPlan(MODULES, lead);
  plan.propose('Contacts');
  decide(plan);
  expect(plan.describeRecords()).toEqual(records);
  expect(plan.getMissing().map(({ module }) => module)).toEqual(missing);
  // The app is closed and started again.
  const stored = JSON.parse(JSON.stringify(plan.data));
  expect(new ConversionPlan(MODULES, plan.lead, stored).describeRecords()).toEqual(records);
});

test('asks for duplicates again when another choice has changed what they depend on', () => {
  const plan = new ConversionPlan(MODULES, app.data.createBean('Leads', LEAD));
  const getIds = () => plan.getOffers('Opportunities').map(({ id }) => id);
  expect([plan.isDue('Opportunities'), plan.isBlocked('Opportunities')]).toEqual([true, true]);
  plan.take('Accounts', NORTH);
  plan.offer('Opportunities', [OVEN]);
  expect([plan.isDue('Opportunities'), plan.isBlocked('Opportunities'), getIds()]).toEqual([
    false,
    false,
    ['o1'],
  ]);
  plan.take('Accounts', SOUTH);
  expect([plan.isDue('Opportunities'), getIds()]).toEqual([true, []]);
});

test('begins at the step that the user has left, or at the first one if its module is gone', () => {
  const lead = app.data.createBean('Leads', LEAD);
  const plan = new ConversionPlan(MODULES, lead);
  plan.currentIndex = 2;
  expect(new ConversionPlan(MODULES.slice(1), lead, plan.data).currentIndex).toBe(1);
  expect(new ConversionPlan(MODULES.slice(0, 2), lead, plan.data).currentIndex).toBe(0);
});
