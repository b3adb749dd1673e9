import type { Page } from 'playwright';
import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { restart } from './device-store.ts';
import { enter, getTitle, journey, startBusySync } from './journey.ts';

const CASE = 'Display fridge is noisy';
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

async function act(page: Page, name: string): Promise<void> {
  await press(page, 'Actions');
  await page.locator('.right-menu.show').getByRole('button', { name }).click();
}

/** Answers the case, with a file and a copy to somebody else. */
async function writeMail(page: Page, subject: string): Promise<void> {
  await page.locator('.action-button__dropdown').click();
  await press(page, 'Answer by email');
  await page.getByLabel('Subject').fill(subject);
  await press(page, 'CC');
  await page.locator('.email-recipients__add:visible').click();
  await page.keyboard.type('boss@x.example');
  const chooser = page.waitForEvent('filechooser');
  await press(page, 'Attach');
  await press(page, 'Upload From Local');
  const file = { name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('Plan') };
  await (await chooser).setFiles(file);
  await page.getByText('plan.txt').waitFor();
}

journey.for(['a sync', 'a new sign-in', 'the end of the app'])(
  'a mail, an escalation and a copy of a case return after %s, and are saved once',
  { timeout: 240_000 },
  async (event, { app, page }) => {
    let changes = 0;
    const interrupt = async (save: string) => {
      if (event === 'a sync') {
        changes += 1;
        await app.configure({ maxQueryResult: 20 + changes });
        // The app doesn't ask for a sync while somebody writes, unless they save.
        await press(page, save);
        await press(page, 'OK');
      } else if (event === 'the end of the app') {
        await page.evaluate(() => document.dispatchEvent(new Event('pause')));
        await restart(page, '/');
        return;
      } else {
        await app.fail({ path: '*', status: 401, body: { error: 'invalid_grant' } });
        await page.getByText('Your session expired.').waitFor();
        await app.recover();
        await page.getByLabel('Password').fill('sally');
        await press(page, 'Log In');
      }
      await page.locator('html.syncApp').waitFor({ state: 'detached' });
    };
    // The phone notices by itself that the session has ended. That it has to sync, it only learns from the save.
    await (event === 'a sync' ? enter(page, 'sally') : startBusySync(page));
    await page.goto('/#Cases/case-1');
    await getTitle(page, CASE).waitFor();

    await writeMail(page, 'The fan');
    await interrupt('Send');
    await press(page, 'Send');
    await getTitle(page, 'The fan').waitFor();
    await page.goBack();

    await act(page, 'Escalate');
    await page.getByLabel('Reason').fill('The third call');
    await interrupt('Save');
    await press(page, 'Save');
    await page.locator('.badge-escalated').waitFor();

    await act(page, 'Copy');
    await page.getByLabel('Subject').fill('Another fridge');
    await interrupt('Save');
    await press(page, 'Save');
    await getTitle(page, 'Another fridge').waitFor();

    const outbox = await (await fetch(`${app.address}/_sample/outbox`)).json();
    expect(outbox).toMatchObject([{ subject: 'The fan', recipients: [{}, {}], files: ['plan.txt'] }]);
    const sally = await signInAt(app.address, 'sally');
    expect(await sally.ids('GET Cases', { filter: [{ name: 'Another fridge' }] })).toHaveLength(1);
    expect(await sally.ids('GET Escalations', { filter: [{ name: 'The third call' }] })).toHaveLength(1);
  },
);
