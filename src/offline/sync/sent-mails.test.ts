import { beforeAll, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { startServices, TestPhone } from '../simulation/test-phone';
import { TestServer } from '../simulation/test-server';

beforeAll(() => {
  const end = startServices();
  const { offline } = app.config;
  offline.exclude = offline.exclude.filter((module) => !['Emails', 'EmailParticipants'].includes(module));
  return end;
});

test('the user gets back what they have corrected in a new draft, if that was sent elsewhere after its answer was lost', async () => {
  const show = vi.spyOn(app.alert, 'show');
  const server = new TestServer();
  const phone = await TestPhone.create(server);
  const { changes } = phone.layers.storage;
  const to = { create: [{ id: 'p1', email_address: 'ines@bakery.example' }] };
  await changes.create('Emails', { id: 'm1', name: 'Offer', state: 'Draft', to });
  server.fault = { in: 0, fault: { cut: 'after' } };
  await phone.exchange();
  await changes.update('Emails', { id: 'm1', name: 'New offer' });
  vi.setSystemTime(Date.now() + 10_000);
  await server.act('PUT Emails/m1', { state: 'Ready', outbound_email_id: 'mail-max' });
  await phone.exchange();
  expect(server.crm.records.get('Emails', 'm1')).toMatchObject({ name: 'Offer', state: 'Archived' });
  expect(await phone.readLog()).toEqual([]);
  expect(show.mock.lastCall?.[1]).toMatchObject({ list: ['New offer'] });
});
