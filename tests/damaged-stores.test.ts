import type { Page } from 'playwright';
import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { damageFile } from './device-store.ts';
import { enter, getTitle, journey, signIn } from './journey.ts';
import { declineSignIn } from './sign-in.ts';

const Accounts = [{ id: 'bakery', name: 'Bakery' }];

journey.override({ server: { data: { records: { Accounts }, links: {} } } });

const answer = (page: Page, name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true }).click();

/** Changes the account's name without a network, and ends the app before the network returns: it would send the change. */
async function rename(page: Page, before: string, name: string): Promise<void> {
  await page.goto('/#Accounts/bakery');
  await getTitle(page, before).waitFor();
  await page.goto('/#Accounts/bakery/edit');
  await page.getByLabel('Name', { exact: true }).fill(name);
  await page.context().setOffline(true);
  await page.getByRole('button', { name: 'Save' }).click();
  await getTitle(page, name).waitFor();
  await page.goto('about:blank');
  await page.context().setOffline(false);
}

journey('waiting changes outlive damaged settings, and still belong to their user', async ({ app, page }) => {
  await enter(page, 'sally');
  await getTitle(page, 'Global Search').waitFor();
  await rename(page, 'Bakery', 'Mill');
  await damageFile(page, 'store-tarvo-prod');
  await page.goto('/');
  await signIn(page, 'max');
  await page.getByText('Changes of another user').waitFor();
  await declineSignIn(page);
  await enter(page, 'sally');
  const lin = await signInAt(app.address, 'lin');
  await expect.poll(async () => (await lin.send('GET Accounts/bakery')).body.name).toBe('Mill');
  await page.reload();
  await getTitle(page, 'Global Search').waitFor();
});

journey('a user with damaged records is told once, and can work offline again', async ({ page }) => {
  await enter(page, 'sally');
  await getTitle(page, 'Global Search').waitFor();
  await rename(page, 'Bakery', 'Mill');
  await damageFile(page, 'tarvo-prod');
  await page.goto('/');
  await page.getByText('The records on this device are damaged').waitFor();
  await answer(page, 'Start over');
  await getTitle(page, 'Global Search').waitFor();
  await rename(page, 'Bakery', 'Smithy');
  await page.goto('/#Accounts/bakery');
  await getTitle(page, 'Smithy').waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);
});
