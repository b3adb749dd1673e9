import type { Page } from 'playwright';
import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import type { App } from '../src/framework/app.ts';
import { enter, getTitle, journey, startBusySync, waitForAreas } from './journey.ts';

const Accounts = [{ id: 'bakery', name: 'Bakery' }];

journey.override({ server: { data: { records: { Accounts }, links: {} } } });

async function rename(page: Page, name: string): Promise<void> {
  await page.goto('/#Accounts/bakery/edit');
  await page.getByLabel('Name', { exact: true }).fill(name);
  await page.getByRole('button', { name: 'Save' }).click();
  await getTitle(page, name).waitFor();
}

/** Opens a waiting change from the menu, as a user does. */
async function openChange(page: Page, status: string): Promise<void> {
  await page.goto('/#Offline');
  await page.getByText(status).waitFor();
  await page.getByRole('link', { name: 'Waiting changes' }).click();
  await page
    .getByRole('button', { name: /^Updated Account/ })
    .first()
    .click();
  await getTitle(page, 'Change').waitFor();
}

journey(
  'a refused change stays visible until the user deletes it, and a waiting one can be undone',
  async ({ app, page }) => {
    await enter(page);
    await getTitle(page, 'Global Search').waitFor();
    await page.goto('/#Accounts/bakery');
    await getTitle(page, 'Bakery').waitFor();
    await page.context().setOffline(true);
    await rename(page, 'Refused');
    await app.fail({
      method: 'PUT',
      path: 'Accounts/bakery',
      status: 422,
      body: { error: 'invalid_parameter', error_message: 'Another account has this name' },
    });
    await page.context().setOffline(false);
    await openChange(page, 'Some changes could not be sent');
    await page.getByText('Another account has this name').waitFor();
    await page.getByRole('deletion').getByText('Bakery').waitFor();
    // While other changes are being sent, the app asks the user to wait.
    await page.context().setOffline(true);
    await page.waitForFunction(() => !(Reflect.get(window, 'app') as App).offline?.syncManager?.isSyncing());
    await page.getByRole('button', { name: 'Delete' }).click();
    await page.getByText('The change has been deleted.').waitFor();

    await page.goto('/#Accounts/bakery');
    await getTitle(page, 'Bakery').waitFor();
    await rename(page, 'By mistake');
    await openChange(page, 'Changes are waiting to be sent');
    await page.getByRole('button', { name: 'Undo' }).click();
    await page.getByRole('dialog').getByRole('button', { name: 'Undo' }).click();
    await page.getByText('The change has been undone.').waitFor();
    await page.goto('/#Accounts/bakery');
    await getTitle(page, 'Bakery').waitFor();
  },
);

journey(
  'a change that met a fault of the server is sent again when its form is saved',
  async ({ app, page }) => {
    await enter(page);
    await getTitle(page, 'Global Search').waitFor();
    await page.goto('/#Accounts/bakery');
    await getTitle(page, 'Bakery').waitFor();
    await page.context().setOffline(true);
    await rename(page, 'Mill');
    await app.fail({ method: 'PUT', path: 'Accounts/bakery', status: 500, times: 1 });
    await page.context().setOffline(false);
    await page.goto('/#Offline');
    await page.getByText('Some changes could not be sent').waitFor();
    await page.getByRole('link', { name: 'Show changes' }).click();
    await getTitle(page, 'Waiting changes').waitFor();
    await page.goto('/#Accounts/bakery/edit');
    await page.getByRole('button', { name: 'Save' }).click();
    const colleague = await signInAt(app.address, 'max');
    await expect.poll(async () => (await colleague.send('GET Accounts/bakery')).body.name).toBe('Mill');
  },
);

journey(
  'changes wait while the app asks for a sync, so that a text whose field was removed is not lost',
  async ({ app, page }) => {
    await page.clock.install();
    await startBusySync(page);
    await waitForAreas(page);
    await page.goto('/#Accounts/bakery');
    await getTitle(page, 'Bakery').waitFor();
    await page.context().setOffline(true);
    await page.goto('/#Accounts/bakery/edit');
    await page.getByLabel('Website').fill('bakery.example');
    await page.getByRole('button', { name: 'Save' }).click();
    await getTitle(page, 'Bakery').waitFor();
    const body = JSON.stringify({ module: 'Accounts', name: 'website' });
    await fetch(`${app.address}/_sample/fields`, { method: 'DELETE', body });
    await page.context().setOffline(false);
    const agree = page.getByRole('button', { name: 'OK' });
    await agree.waitFor();
    // Time for another exchange.
    await page.waitForTimeout(3000);
    await app.fail({ path: 'metadata*', status: 500 });
    await agree.click();
    await getTitle(page, 'Bakery').waitFor();
    await page.waitForTimeout(3000);
    await app.recover();
    await page.goto('/#Offline');
    await page.getByText('Your changes are sent when the app has synced').first().waitFor();
    expect(await agree.count()).toBe(0);
    // The app soon tries it again.
    await page.clock.fastForward('00:30');
    await agree.click();
    await openChange(page, 'Some changes could not be sent');
    await page.getByText('bakery.example').waitFor();
  },
);
