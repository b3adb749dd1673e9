import { beforeEach, expect, test } from 'vitest';
import type { FakeNetwork } from '../../framework/api/fake-network';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import { answerMail } from '../actions/answer-mail';
import { openForm } from '../actions/dynamic-forms';
import emails from '.';

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
  enterArea(emails);
});

test.each([
  ['its subject', undefined, '[CASE:12] Cold oven'],
  ['no other subject than that of the user', 'Sorry', 'Sorry'],
])('an answer that belongs to a case gets %s', async (_what, entered, subject) => {
  app.controller.navigate('Emails');
  const sourceModel = app.data.createBean('Emails', { id: 'e1', name: 'Help!' });
  const place = { parentModule: 'Cases', parentModelId: 'c1' };
  const form = await openForm('Emails', { create: true, sourceModel, reply: true, ...place });
  expect(form?.model?.get('name')).toBe('Re: Help!');
  if (entered) form?.model?.set('name', entered);
  await network.answer('Cases/c1', { id: 'c1', case_number: 12, name: 'Cold oven' });
  expect(form?.model?.get('name')).toBe(subject);
});

test('an answer to a mail opens once, and not when the user has gone on meanwhile', async () => {
  await app.areas.loadViewForUser({ baseType: 'edit', module: 'Emails' });
  const reply = () => answerMail('reply')({}, app.data.createBean('Emails', { id: 'e1' }));
  const getForms = () =>
    app.controller.layoutManager
      .getLayouts({ withCovered: true })
      .filter((layout) => layout.module === 'Emails');
  app.controller.navigate('Contacts');
  reply();
  app.controller.navigate('Accounts');
  await network.answer('Emails/e1', { id: 'e1' });
  expect(getForms()).toHaveLength(0);

  reply();
  reply();
  await network.answer('Emails/e1', { id: 'e1' });
  await network.answer('Emails/e1', { id: 'e1' });
  expect(getForms()).toHaveLength(1);
});
