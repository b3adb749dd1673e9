import type { Page } from 'playwright';
import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import type { App } from '../src/framework/app.ts';
import { readAllStores } from './device-store.ts';
import { enter, getTitle, journey, noteRequests, signIn } from './journey.ts';
import { declineSignIn } from './sign-in.ts';

const Accounts = [
  { id: 'bakery', name: 'Bakery' },
  { id: 'dairy', name: 'Dairy' },
];

journey.override({ server: { data: { records: { Accounts }, links: {} } } });

const answer = (page: Page, name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true }).click();

async function signOut(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Main menu' }).click();
  await page.getByRole('link', { name: 'Log Out' }).click();
}

/** Changes the account's name without a network. */
async function rename(page: Page, before: string, name: string): Promise<void> {
  await page.goto('/#Accounts/bakery');
  await getTitle(page, before).waitFor();
  await page.goto('/#Accounts/bakery/edit');
  await page.getByLabel('Name', { exact: true }).fill(name);
  await page.context().setOffline(true);
  await page.getByRole('button', { name: 'Save' }).click();
  await getTitle(page, name).waitFor();
}

/** The account's name on the server. */
async function readName(address: string): Promise<unknown> {
  const lin = await signInAt(address, 'lin');
  return (await lin.send('GET Accounts/bakery')).body.name;
}

journey(
  'waiting changes are only deleted when the user who signs out, or the next user, agrees',
  async ({ app, page }) => {
    await enter(page, 'sally');
    await getTitle(page, 'Global Search').waitFor();
    await rename(page, 'Bakery', 'Mill');
    await signOut(page);
    await page.getByText('1 change has not been sent.').waitFor();
    // Closing the question means to stay, too.
    await page.keyboard.press('Escape');
    await getTitle(page, 'Mill').waitFor();
    await signOut(page);
    await answer(page, 'Log out');
    await page.context().setOffline(false);
    await signIn(page, 'max');
    // The question stays until the user answers it.
    await page.getByText('Changes of another user').waitFor();
    await page.reload();
    await declineSignIn(page);
    await enter(page, 'sally');
    await expect.poll(() => readName(app.address)).toBe('Mill');

    await rename(page, 'Mill', 'Smithy');
    await app.fail({ path: '*', status: 401, body: { error: 'invalid_grant' } });
    await page.context().setOffline(false);
    await page.getByText('Your session expired.').waitFor();
    expect(await page.getByText('Some of your changes wait').count()).toBe(0);
    await app.recover();
    await signIn(page, 'max');
    await answer(page, 'Log in');
    await page.getByRole('button', { name: 'Later in the settings' }).click();
    expect(await readAllStores(page)).not.toContain('Smithy');
    expect(await readName(app.address)).toBe('Mill');
  },
);

journey(
  'a form returns to its user after somebody else has decided not to sign in',
  async ({ app, page }) => {
    await enter(page, 'sally');
    await getTitle(page, 'Global Search').waitFor();
    await rename(page, 'Bakery', 'Mill');
    await page.goto('/#Contacts/create');
    await page.getByLabel('Last name').fill('Nightingale');
    await app.fail({ path: '*', status: 401, body: { error: 'invalid_grant' } });
    await page.context().setOffline(false);
    await page.getByText('Your session expired.').waitFor();
    await app.recover();
    await signIn(page, 'max');
    await declineSignIn(page);
    await enter(page, 'sally');
    await expect.poll(() => page.getByLabel('Last name').inputValue()).toBe('Nightingale');
    await expect.poll(() => readName(app.address)).toBe('Mill');
  },
);

journey('a conflict waits until the user decides, and asks nobody who signs out', async ({ app, page }) => {
  // Each question sends the app to the background, as on some phones.
  await page.evaluate(() => localStorage.setItem('phone:dialogs', 'early'));
  await enter(page, 'sally');
  await getTitle(page, 'Global Search').waitFor();
  await rename(page, 'Bakery', 'Mill');
  const lin = await signInAt(app.address, 'lin');
  await lin.send('PUT Accounts/bakery', { body: { name: 'Smithy' } });
  // The answer arrives while the user signs out.
  await app.fail({ method: 'PUT', path: 'Accounts/bakery', delay: 4000 });
  await page.context().setOffline(false);
  await signOut(page);
  await page.getByText('1 change has not been sent.').waitFor();
  expect(await page.getByRole('dialog').count()).toBe(1);
  await answer(page, 'Stay');
  const question = page.getByRole('dialog', { name: 'Smithy' });
  await question.waitFor();
  const requests = noteRequests(page);
  await page.keyboard.press('Escape');
  await page.goto('/#Offline/TxLog');
  await page.locator('#content').getByText('Synchronization conflict').waitFor();
  // The change isn't sent again, which would lead to the same question.
  expect(requests).not.toContain('PUT Accounts/bakery');
  await page.getByRole('button', { name: /^Updated Account/ }).click();
  await question.waitFor();
  await answer(page, 'Discard');
  await page.getByText('No changes are waiting').waitFor();
  await page.goto('/#Accounts/bakery');
  await getTitle(page, 'Smithy').waitFor();
});

journey(
  'a question about a conflict does not take the keys that are meant for a form',
  async ({ app, page }) => {
    await enter(page, 'sally');
    await getTitle(page, 'Global Search').waitFor();
    // The form opens without a network.
    await page.goto('/#Accounts/dairy');
    await getTitle(page, 'Dairy').waitFor();
    await rename(page, 'Bakery', 'Mill');
    const lin = await signInAt(app.address, 'lin');
    await lin.send('PUT Accounts/bakery', { body: { name: 'Smithy' } });
    await page.goto('/#Accounts/dairy/edit');
    const website = page.getByLabel('Website');
    await website.fill('');
    const refused = page.waitForResponse((response) => response.status() === 409);
    await page.context().setOffline(false);
    await refused;
    // The question would come within a second.
    await website.pressSequentially('dairy.example/monday', { delay: 100 });
    expect(await website.inputValue()).toBe('dairy.example/monday');
    await page.getByRole('button', { name: 'Save' }).click();
    await page.getByRole('dialog', { name: 'Smithy' }).waitFor();
    await answer(page, 'Merge');
    await expect.poll(() => readName(app.address)).toBe('Mill');
  },
);

journey('the phone sends its last changes when the server turns offline mode off', async ({ app, page }) => {
  await enter(page, 'sally');
  await getTitle(page, 'Global Search').waitFor();
  await rename(page, 'Bakery', 'Mill');
  await app.configure({ offlineEnabled: false });
  await page.context().setOffline(false);
  await answer(page, 'OK');
  await expect.poll(() => readName(app.address)).toBe('Mill');
  await page.waitForFunction(() => !(Reflect.get(window, 'app') as App).offlineEnabled);
  await expect.poll(() => readAllStores(page)).not.toContain('Mill');
});

journey(
  'nothing is lost when an updated server no longer knows the address that the app has used',
  async ({ app, page }) => {
    await enter(page);
    await getTitle(page, 'Global Search').waitFor();
    // The server had an older version when the user signed in.
    await page.evaluate(() => {
      const { loginManager }: App = Reflect.get(window, 'app');
      loginManager.setSetting('restVersion', '11_16');
      loginManager.applyLoginSettings();
    });
    await page.goto('/#Accounts/dairy');
    await getTitle(page, 'Dairy').waitFor();
    await rename(page, 'Bakery', 'Mill');
    await app.fail({ path: '*', version: '11_16', status: 404, body: 'Not found' });
    await page.context().setOffline(false);
    await page.goto('/#Accounts/dairy');
    await page.getByText('Your session expired.').waitFor();

    await page.getByLabel('Password').fill('max');
    await page.getByRole('button', { name: 'Log In' }).click();
    await getTitle(page, 'Dairy').waitFor();
    await expect.poll(() => readName(app.address)).toBe('Mill');
  },
);
