import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { restart } from './device-store.ts';
import { enter, getTitle, journey, startBusySync } from './journey.ts';

const records = { Contacts: [{ id: 'ann', first_name: 'Ann', last_name: 'Lee' }] };
journey.override('server', { data: { records, links: {} } });

const save = (page: Page) => page.getByRole('button', { name: 'Save' }).click();

async function openForm(page: Page): Promise<void> {
  await page.goto('/#Contacts/ann/edit');
  await enter(page, 'sally');
  await page.getByLabel('Job title').waitFor();
}

journey("a save keeps a colleague's changes, or asks about conflicts", async ({ app, page }) => {
  const colleague = await signInAt(app.address, 'max');
  const change = (values: object) => colleague.send('PUT Contacts/ann', { body: values });
  const read = async () => (await colleague.send('GET Contacts/ann')).body;
  await openForm(page);
  await page.getByLabel('Job title').fill('Buyer');
  await change({ department: 'Kitchen' });
  await save(page);
  await getTitle(page, 'Ann Lee').waitFor();
  expect(await read()).toMatchObject({ title: 'Buyer', department: 'Kitchen' });

  await page.getByRole('button', { name: 'Edit' }).click();
  await page.getByLabel('Job title').fill('Head of purchasing');
  // Change the record just before the save arrives, so that the form, which may still be loading it, doesn't notice.
  await page.route(/Contacts\/ann/, async (route) => {
    if (route.request().method() === 'PUT') await change({ title: 'Trainee' });
    await route.continue();
  });
  await save(page);
  await page.getByText('Someone has edited the same record on the server.').waitFor();
  await page.getByRole('button', { name: 'Discard' }).click();
  await expect.poll(() => page.getByLabel('Job title').inputValue()).toBe('Trainee');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('tabpanel').getByText('Trainee').waitFor();
});

journey(
  'a comment that was being sent when the phone closed the app returns, and is saved once',
  async ({ app, page }) => {
    await page.goto('/#Contacts/ann');
    await enter(page, 'sally');
    await page.getByRole('button', { name: 'Add a Comment' }).click();
    const text = page.getByRole('textbox', { name: 'Comment' });
    await text.fill('Prefers mornings');
    await app.fail({ method: 'PUT', path: 'Contacts/ann', silent: true });
    await page.getByRole('button', { name: 'Done' }).click();
    await getTitle(page, 'Ann Lee').waitFor();
    await restart(page, '/');
    await app.recover();
    await expect.poll(() => text.inputValue()).toBe('Prefers mornings');
    await page.getByRole('button', { name: 'Done' }).click();
    const colleague = await signInAt(app.address, 'max');
    const read = async () => (await colleague.send('GET Contacts/ann')).body.commentlog?.records;
    await expect.poll(read).toMatchObject([{ entry: 'Prefers mornings' }]);
  },
);

describe('without offline mode, which would store the change', () => {
  journey.override('server', { data: { records, links: {} }, offline: false });

  journey('nothing is lost when the session expires during a save', async ({ app, page }) => {
    const expired = { status: 401, body: { error: 'invalid_grant' } };
    await openForm(page);
    await page.getByLabel('Job title').fill('Trainee');
    await app.fail({ method: 'PUT', path: 'Contacts/ann', times: 1, ...expired });
    await save(page);
    await page.getByRole('tabpanel').getByText('Trainee').waitFor();

    await page.getByRole('button', { name: 'Edit' }).click();
    await page.getByLabel('Job title').fill('Buyer');
    // Background requests must not notice the expired session first.
    await app.fail({ method: 'PUT', path: 'Contacts/ann', ...expired });
    await app.fail({ path: 'oauth2/token', ...expired });
    await save(page);
    await page.getByText('Your session expired.').waitFor();
    await app.recover();
    await page.getByLabel('Password').fill('sally');
    await page.getByRole('button', { name: 'Log In' }).click();
    await page.getByLabel('Job title').waitFor();
    await expect.poll(() => page.getByLabel('Job title').inputValue()).toBe('Buyer');
    await save(page);
    await page.getByRole('tabpanel').getByText('Buyer').waitFor();
  });

  journey('saving again after a lost response does not create a second record', async ({ app, page }) => {
    await page.goto('/#Contacts/create');
    await enter(page, 'sally');
    await page.getByLabel('Last name').fill('Moreau');
    await app.fail({ method: 'POST', path: 'Contacts', drop: 'after' });
    await save(page);
    await page.getByText("Can't reach the server.").waitFor();
    await app.recover();
    await page.getByLabel('Last name').fill('Moreau-Lee');
    await save(page);
    await getTitle(page, 'Moreau-Lee').waitFor();
    const { body } = await (await signInAt(app.address, 'sally')).send('GET Contacts');
    expect(body.records.map(({ name }: { name: string }) => name).sort()).toEqual(['Ann Lee', 'Moreau-Lee']);
  });
});

journey('unsaved data is only discarded when the user confirms it', async ({ page }) => {
  await openForm(page);
  await page.getByLabel('Job title').fill('Buyer');
  await page.goBack();
  await page.getByRole('button', { name: 'Keep editing' }).click();
  await expect.poll(() => page.getByLabel('Job title').inputValue()).toBe('Buyer');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('button', { name: 'Discard' }).click();
  await getTitle(page, 'Ann Lee').waitFor();
});

journey(
  'a text is written to its end after an administrator has changed the settings',
  async ({ app, page }) => {
    const colleague = await signInAt(app.address, 'max');
    const tap = (name: string) => page.getByRole('button', { name, exact: true }).click();
    await startBusySync(page);
    await page.goto('/#Contacts/ann/edit');
    await tap('Description');
    const text = page.getByRole('textbox', { name: 'Description' });
    await text.pressSequentially('Bakes');
    await app.configure({ offlineEnabled: false });
    await text.pressSequentially(' at night', { delay: 300 });
    await tap('Done');
    await save(page);
    await tap('OK');
    const readText = async () => (await colleague.send('GET Contacts/ann')).body.description;
    await expect.poll(readText).toBe('Bakes at night');
  },
);
