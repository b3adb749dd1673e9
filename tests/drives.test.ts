import type { Page } from 'playwright';
import { expect } from 'vitest';
import { enter, journey, onEachDevice } from './journey.ts';

/** Uses the last match: on a tablet, the list beside it has buttons with the same names. */
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click();

const plan = { name: 'Plan <i>2027.txt', mimeType: 'text/plain', buffer: Buffer.from('Two ovens') };

onEachDevice(() => {
  journey(
    "a file goes into a new folder of a customer's drive and from there to the documents",
    async ({ page }) => {
      await enter(page, 'sally');
      await page.goto('/#Accounts/account-1');
      await page.getByRole('tab', { name: 'Dashboards' }).click();
      await tap(page, 'Google Drive');
      await tap(page, 'Create a folder');
      await page.getByRole('dialog').getByRole('textbox').fill('Plans');
      await tap(page, 'OK');
      await tap(page, 'Plans');
      const choosing = page.waitForEvent('filechooser');
      await tap(page, 'Upload a file');
      await (await choosing).setFiles(plan);
      const opening = page.waitForEvent('popup');
      await tap(page, plan.name);
      await (await opening).getByText('Two ovens').waitFor();

      await tap(page, `Actions: ${plan.name}`);
      await tap(page, 'Create a document');
      await page.getByText('The document was created.').waitFor();
      await tap(page, `Actions: ${plan.name}`);
      await tap(page, 'Delete');
      await tap(page, 'Delete');
      await page.getByText('Nothing to show here yet.').waitFor();

      await page.goto('/#Accounts/account-1/link/documents');
      await page.getByRole('button', { name: plan.name, exact: true }).waitFor();
      // The user can't put files into the folder of shared files.
      await page.goBack();
      await tap(page, 'Shared with me');
      await page.getByText('Opening hours.txt').waitFor();
      await tap(page, 'Create a folder');
      await page.getByText("You can't add anything here.").waitFor();
      expect(await page.getByText(plan.name).count()).toBe(0);
    },
  );
});

journey('a missing folder for a customer is created', async ({ page }) => {
  await enter(page, 'sally');
  await page.goto('/#Accounts/account-33');
  await page.getByRole('tab', { name: 'Dashboards' }).click();
  // One service finds folders by name, the other by path.
  for (const drive of ['Google Drive', 'Dropbox']) {
    await tap(page, drive);
    const dashlet = page.getByRole('region', { name: drive });
    await dashlet.getByText('This folder does not exist yet.').waitFor();
    await tap(page, 'Create a folder');
    await dashlet.getByText('Nothing to show here yet.').waitFor();
    await page.goBack();
  }
});
