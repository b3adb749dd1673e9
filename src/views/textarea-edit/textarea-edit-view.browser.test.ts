/*
 * Opens an account's form against a fake network and follows its description to the text screen
 * and back. The tests cover writing, discarding, leaving the form and locked fields, and compare
 * what the form shows with what its model holds.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { startScreens } from '../../test-screens';
import { getForm, writeText } from '../edit/test-form';

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
});

/**
 * On the form the description is a button, on the text screen a textbox. Which of the two is found
 * tells which screen is open.
 */
const field = page.getByRole('button', { name: /^Description/ });
const text = page.getByRole('textbox', { name: 'Description' });
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();

async function openForm(values: Attributes): Promise<void> {
  app.controller.navigate('Accounts/a1/edit');
  await network.answer('Accounts/a1', { id: 'a1', name: 'Mill', ...values });
}

test('an empty text can be written at once, and the form shows it without empty lines at the end', async () => {
  await openForm({ description: '' });
  getForm().getField('description')?.$('button').trigger('focus');
  await userEvent.keyboard('{Enter}');
  await expect.element(text).toHaveFocus();
  // The empty line between the words has to stay, while the line breaks at the end are removed.
  await userEvent.keyboard('Bakes{Enter}{Enter}at night{Enter}{Enter}');
  await press('Done');
  // This matcher collapses white space, so the line breaks are checked on the model below.
  await expect.element(field).toHaveTextContent('Bakes at night');
  await expect.element(field).toHaveFocus();
  expect(getForm().model?.get('description')).toBe('Bakes\n\nat night');
});

test('a changed text is only discarded when the user confirms it', async () => {
  // A textarea turns `\r\n` into `\n`. Closing it without typing must not count as a change for
  // that reason.
  await openForm({ description: 'Bakes\r\nbread' });
  await field.click();
  await press('Done');
  expect(getForm().hasUnsavedChanges()).toBe(false);
  await writeText('Description', 'Closed');
  app.controller.handleBackButton();
  await press('Keep editing');
  await expect.element(text).toHaveValue('Closed');
  await press('Cancel');
  await press('Discard');
  await expect.element(field).toHaveTextContent('Bakes bread');
  expect(getForm().hasUnsavedChanges()).toBe(false);
});

test('leaving the form, too, asks a single question about the text', async () => {
  await openForm({ description: 'Bakes' });
  await writeText('Description', 'Closed');
  app.controller.navigate('Contacts');
  await press('Keep editing');
  await expect.element(field).toHaveTextContent('Closed');
  app.controller.navigate('Contacts');
  // One answer is enough: a second question would keep the form open, and the record wouldn't be
  // requested again below.
  await press('Discard');
  app.controller.navigate('Accounts/a1/edit');
  await network.answer('Accounts/a1', { id: 'a1', name: 'Mill', description: 'Bakes' });
  await expect.element(field).toHaveTextContent('Bakes');
});

test('a locked text can be read but not changed, and an empty one stays closed', async () => {
  // Denies writing for this one field, while the rest of the record stays editable.
  const _acl = { fields: { description: { write: 'no' } } };
  await openForm({ description: 'Bakes', _acl });
  await page.getByText('Bakes').click();
  await expect.element(text).toHaveAttribute('readonly');
  expect(page.getByRole('button', { name: 'Done' }).query()).toBeNull();
  await press('Close');
  // With nothing to read and no right to write, a tap has no reason to open the screen.
  getForm().model?.set('description', '');
  getForm().getField('description')?.$('.field').trigger('click');
  await expect.poll(() => text.query()).toBeNull();
});
