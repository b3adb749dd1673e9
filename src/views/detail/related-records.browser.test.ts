/*
 * Checks that the number beside a group of related records agrees with the list behind it. Both
 * tests drive the app against a scripted network, where each answer names the request it is for,
 * so the order of the awaited lines is the order in which the screens have to ask. The numbers
 * come from a 'bulk' request, whereas the list has a request of its own.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';

test('the number of related records is that of their list, whichever the user sees first', async () => {
  const network = startScreens();
  const names = ['Ada', 'Bob', 'Cid'];
  const contacts = names.map((name) => ({ id: name, name }));
  // The number shown is the length of this one response, so it can differ from the list: 2 here
  // gives "(2)" although the list then loads three contacts.
  const answerNumbers = (count: number) =>
    network.answer('bulk', [
      { status: 200, contents: { records: contacts.slice(0, count), next_offset: -1 } },
    ]);
  app.controller.navigate('Accounts/a1');
  await network.answer('Accounts/a1', { id: 'a1', name: 'Harbour' });
  await page.getByText('Related', { exact: true }).click();
  await answerNumbers(2);
  await page.getByText('(2)').click();
  await network.answer('link/contacts', { records: contacts, next_offset: -1 });
  await expect.element(page.getByText('Cid')).toBeVisible();
  app.controller.goBack();
  // Going back asks for the numbers again. 3 equals the length of the list loaded before, so the
  // list opens below without another answer for 'link/contacts'.
  await answerNumbers(3);
  await page.getByText('(3)').click();
  await expect.element(page.getByText('Cid')).toBeVisible();
  app.controller.goBack();
  // 1 no longer matches the three contacts loaded before, so opening the list takes a new answer,
  // and Cid goes.
  await answerNumbers(1);
  await page.getByText('(1)').click();
  await network.answer('link/contacts', { records: contacts.slice(0, 1), next_offset: -1 });
  await expect.element(page.getByText('Cid')).not.toBeInTheDocument();
});

test('the number follows a record that is unlinked while the user goes back', async () => {
  const network = startScreens();
  const contacts = [{ id: 'c1', name: 'Ada' }];
  const answerNumbers = (records: unknown[]) =>
    network.answer('bulk', [{ status: 200, contents: { records, next_offset: -1 } }]);
  app.controller.navigate('Accounts/a1');
  await network.answer('Accounts/a1', { id: 'a1', name: 'Harbour' });
  await page.getByText('Related', { exact: true }).click();
  await answerNumbers(contacts);
  await page.getByText('(1)').click();
  await network.answer('link/contacts', { records: contacts, next_offset: -1 });
  await expect.element(page.getByText('Ada')).toBeVisible();
  const ada = app.controller.layoutManager.getRootLayout()?.context.get('collection')?.at(0);
  // The request for this stays unanswered until after the user has gone back.
  const unlinking = ada?.destroy({ relate: true, wait: true });
  expect(unlinking).toBeTruthy();
  app.controller.goBack();
  // This response still counts the contact, as the unlinking has no answer yet. Once it has, the
  // account and its numbers are asked for again, and the last response gives "(0)".
  await answerNumbers(contacts);
  await network.answer('link/contacts/c1', {});
  await network.answer('Accounts/a1', { id: 'a1', name: 'Harbour' });
  await answerNumbers([]);
  await expect.element(page.getByText('(0)')).toBeVisible();
});
