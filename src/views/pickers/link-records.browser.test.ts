import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';

test('records to link stay selected after a sync, also those on a later page of the list', async () => {
  const network = startScreens();
  const show = (...names: string[]) =>
    network.answer('Contacts', { records: names.map((name) => ({ id: name, name })), next_offset: -1 });
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  app.controller.navigate('Accounts/a1/link/contacts/associate');
  await show('Ann', 'Bob', 'Cid');
  await press('Ann');
  await press('Cid');
  app.controller.clean({ disposeAll: true });
  app.router.refresh();
  await show('Ann', 'Bob');
  await expect.element(page.getByRole('button', { pressed: true })).toHaveTextContent('Ann');
  await press('Done');
  for (const id of ['Ann', 'Cid']) await network.answer(`Accounts/a1/link/contacts/${id}`, {});
});
