/*
 * Checks that a new name learned from an account's own record reaches the rows of a contact list
 * that was opened before. The list loads with the former name in both rows, and after going back
 * it must show the new one twice, although no second list answer is given.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';

test('a list has the present name of an account that has been renamed, for all of its contacts', async () => {
  const network = startScreens();
  const former = { account_id: 'a1', account_name: 'Mill' };
  const records = ['Ada', 'Bob'].map((name) => ({ id: name, name, ...former }));
  app.controller.navigate('Contacts');
  await network.answer('/Contacts?', { records, next_offset: -1 });
  await expect.poll(() => page.getByText('Mill').elements().length).toBe(2);
  app.controller.navigate('Accounts/a1');
  await network.answer('Accounts/a1', { id: 'a1', name: 'Harbour' });
  app.controller.goBack();
  await expect.poll(() => page.getByRole('article').getByText('Harbour').elements().length).toBe(2);
});
