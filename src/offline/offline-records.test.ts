import { beforeEach, expect, test } from 'vitest';
import { app } from '../framework/app';
import type { Attributes } from '../framework/records/model';
import { startApp } from '../test-app';
import { OfflineBean } from './offline-records';

let network: ReturnType<typeof startApp>;

beforeEach(() => {
  network = startApp();
  Object.assign(app, { network: { type: 'wifi' } });
  Object.assign(app.data, { beanModel: OfflineBean });
  app.data.reset();
  app.data.declareModels();
});

test.each<[what: string, values: Attributes, sent: Attributes]>([
  [
    'the main address with the others',
    {
      email: [
        { email_address: 'old@b.example', primary_address: '0' },
        { email_address: 'a@b.example', primary_address: '1' },
      ],
    },
    { email1: 'a@b.example' },
  ],
  [
    'an empty text for the last address that was removed',
    { email: [], email1: 'a@b.example' },
    { email1: '' },
  ],
  [
    'flags instead of the numbers that lists from the device have',
    { do_not_call: 0 },
    { do_not_call: false },
  ],
])('the server gets %s', (_what, values, sent) => {
  const contact = app.data.createBean('Contacts', { id: 'c1', ...values });
  contact.save(null, { fields: Object.keys(values) });
  expect(JSON.parse(String(network.last('Contacts/c1').body))).toMatchObject(sent);
});

test('the server gets the main one of the addresses that are only given to save them', () => {
  const contact = app.data.createBean('Contacts', { id: 'c1', email1: 'old@b.example' });
  contact.save({ email: [{ email_address: 'new@b.example' }] }, { fields: ['email'] });
  expect(JSON.parse(String(network.last('Contacts/c1').body))).toMatchObject({ email1: 'new@b.example' });
});

test('without a connection, a new contact keeps the service level that its form has calculated', () => {
  Object.assign(app, { network: { type: 'none' } });
  const contact = app.data.createBean('Contacts', { last_name: 'Lee', service_level: 'gold' });
  contact.save(null, { fields: ['last_name', 'service_level'] });
  expect(JSON.parse(String(network.last('Contacts').body))).toMatchObject({ service_level: 'gold' });
});
