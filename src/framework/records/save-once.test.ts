import { beforeEach, expect, test } from 'vitest';
import { app } from '../app';
import { membersOf } from '../utils/members';
import { saveOnce } from './save-once';
import { lastRequest, requests, setUpApp } from './test-app';

beforeEach(() => setUpApp());

const CONFLICT = 409;

test.each([
  ['as it was sent', 'Oven', []],
  ['with another name', 'Ovens', ['update Accounts']],
])('saving again after a lost answer does not create a duplicate: %s', async (_case, name, further) => {
  const account = app.data.createBean('Accounts', { name: 'Oven' });
  const options = { fields: ['name', 'industry'] };
  const first = saveOnce(account, options);
  const { id } = membersOf(lastRequest().body);
  lastRequest().fail(0);
  await expect(first).rejects.toMatchObject({ status: 0 });

  account.set({ name });
  const second = saveOnce(account, options);
  expect(lastRequest().body).toEqual({ id, name });
  lastRequest().fail(CONFLICT, { record: { id, name: 'Oven', industry: 'Food' } });
  await expect.poll(() => account.id).toBe(id);
  const sent = requests.slice(2);
  expect(sent.map(({ line }) => line)).toEqual(further.map((line) => `${line}/${id}`));
  sent[0]?.answer({ id, name });
  await second;
  expect(account.attributes).toMatchObject({ name, industry: 'Food' });
});

test('fails when the server refuses the record for another reason', async () => {
  const saving = saveOnce(app.data.createBean('Accounts', { name: 'Oven' }), { fields: ['name'] });
  lastRequest().fail(CONFLICT, { record: { id: 'other' } });
  await expect(saving).rejects.toMatchObject({ status: CONFLICT });
});
