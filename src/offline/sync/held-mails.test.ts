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

const recipient = { id: 'p1', email_address: 'ines@bakery.example' };
const mail = { id: 'm1', name: 'Offer', state: 'Ready', outbound_email_id: 'mail-sally' };
const whole = { ...mail, to: { create: [recipient] } };

test.each([
  ['is saved as a draft with all recipients, and the user is told', false, 'Draft', 0],
  ['stays sent if only the answer was lost', true, 'Archived', 1],
])('a mail that an earlier version left in the log %s', async (_what, hasGone, state, sent) => {
  const show = vi.spyOn(app.alert, 'show').mockReset();
  const server = new TestServer();
  const phone = await TestPhone.create(server);
  if (hasGone) await server.act('POST Emails', { ...whole, outbound_email_id: 'mail-max' });
  await phone.layers.storage.changes.create('Emails', whole);
  await phone.exchange();
  expect(await phone.readLog()).toEqual([]);
  const { records, relations, schema, outbox } = server.crm;
  const stored = records.get('Emails', 'm1');
  const people = relations.related(stored, schema.link('Emails', 'to')).map(({ id }) => id);
  expect([stored.state, people, outbox.length]).toEqual([state, ['p1'], sent]);
  expect(show).toHaveBeenCalledTimes(hasGone ? 0 : 1);
});
