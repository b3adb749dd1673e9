import { expect, test } from 'vitest';
import { app } from '../framework/app';
import { startScreens } from '../test-screens';

const OPEN = { id: 'a1', name: 'Harbour Bakery', industry: 'Retail', phone_office: '0301' };
/** A record can have stricter permissions than its module. */
const LOCKED = { ...OPEN, id: 'a2', name: 'Hill Mill', _acl: { fields: { industry: { read: 'no' } } } };

const getValues = () => document.querySelector('#content')?.textContent?.match(/Harbour|Hill|Retail|0301/g);

test('neither a list nor a record shows a field that the user may not read', async () => {
  const network = startScreens({ user: { acl: { Accounts: { fields: { phone_office: { read: 'no' } } } } } });
  app.controller.navigate('Accounts');
  await network.answer('/Accounts?', { records: [OPEN, LOCKED], next_offset: -1 });
  expect(getValues()).toEqual(['Harbour', 'Retail', 'Hill']);

  app.controller.navigate('Accounts/a2');
  await network.answer('/Accounts/a2?', LOCKED);
  expect(getValues()).toEqual(['Hill']);
});

test.each([
  ['fill', { write: 'no', create: 'no' }],
  ['see', { read: 'no', write: 'no', create: 'no' }],
])('a required field that a user may not %s is left to the server', async (_what, last_name) => {
  const network = startScreens({ user: { acl: { Contacts: { fields: { last_name } } } } });
  app.controller.navigate('Contacts/create');
  await expect.poll(() => document.querySelector('[name="first_name"]')).not.toBeNull();
  document.querySelector<HTMLElement>('.header__btn--save')?.click();
  await network.answer('duplicateCheck', { records: [] });
  const { body } = await network.next('/Contacts?');
  expect(JSON.parse(String(body))).not.toHaveProperty('last_name');
});
