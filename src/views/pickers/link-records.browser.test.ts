/*
 * Drives the screen that links existing records to another one, from the ticks to the requests
 * that store the links. The tests open it by its address and answer requests one at a time, so
 * they decide what a list contains and when a link is finished. Between them they cover closing
 * with ticked records, a failed request and leaving too early.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';

test.each([
  ['Include', ['Ann', 'Cid']],
  ['Leave out', ['Ann']],
])(
  'records to link stay selected after a sync, and the user is asked about hidden ones: %s',
  async (answer, ids) => {
    const network = startScreens();
    const show = (...names: string[]) =>
      network.answer('Contacts', { records: names.map((name) => ({ id: name, name })), next_offset: -1 });
    const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
    app.controller.navigate('Accounts/a1/link/contacts/associate');
    await show('Ann', 'Bob', 'Cid');
    await press('Ann');
    await press('Cid');
    // Closes the screens without a question. The ticked records are kept as a draft for this
    // address, and the refreshed screen selects them again.
    app.controller.clean({ disposeAll: true });
    app.router.refresh();
    // Cid is missing from this page, so it stays selected without an item to mark. That is why
    // only Ann appears pressed and the dialog names Cid.
    await show('Ann', 'Bob');
    await expect.element(page.getByRole('button', { pressed: true })).toHaveTextContent('Ann');
    await press('Done');
    await expect.element(page.getByRole('dialog')).toHaveTextContent('Include them? Cid');
    await press(answer);
    for (const id of ids) await network.answer(`Accounts/a1/link/contacts/${id}`, {});
  },
);

test('where only one record can be linked, a tap after a failure tries again', async () => {
  const network = startScreens();
  app.controller.navigate('Contacts/c1/link/reports_to_link/associate');
  await network.answer('Contacts', { records: [{ id: 'c2', name: 'Ann' }], next_offset: -1 });
  // The first round fails and leaves the screen open, so the same tap must send the link request
  // again in the second.
  for (const status of [500, 200]) {
    await page.getByRole('button', { name: 'Ann', exact: true }).click();
    await network.answer('Contacts/c1/link/reports_to_link/c2', {}, status);
    if (status === 500) await network.answer('Contacts/c2', { id: 'c2' });
  }
});

test('the screen stays open until the records are linked, so that the list below has them', async () => {
  const network = startScreens();
  const contacts = (...ids: string[]) => ({ records: ids.map((id) => ({ id, name: id })), next_offset: -1 });
  app.controller.navigate('Accounts/a1/link/contacts');
  await network.answer('Accounts/a1/link/contacts', contacts());
  app.controller.navigate('Accounts/a1/link/contacts/associate');
  await network.answer('Contacts', contacts('Ann'));
  await page.getByRole('button', { name: 'Ann', exact: true }).click();
  await page.getByRole('button', { name: 'Done' }).click();
  await network.next('Accounts/a1/link/contacts/Ann');
  // The link request is still unanswered here, so going back must wait for it. Otherwise the list
  // below would load without Ann.
  app.controller.handleBackButton();
  await network.answer('Accounts/a1/link/contacts/Ann', {});
  await network.answer('Accounts/a1/link/contacts', contacts('Ann'));
  await expect.element(page.getByRole('heading', { level: 1 })).toHaveTextContent('Related');
  await expect.element(page.getByRole('button', { name: 'Ann', exact: true })).toBeVisible();
});
