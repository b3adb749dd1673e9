import type { Page } from 'playwright';
import { expect } from 'vitest';
import { journey, signIn } from './journey.ts';

const getFirstRecord = (page: Page) => page.locator('#content article').first();

journey('a signed-in user is back in the app after a restart, without another sync', async ({ page }) => {
  await signIn(page);
  await page.getByRole('button', { name: 'Skip' }).click();
  await getFirstRecord(page).waitFor();

  const requests: string[] = [];
  page.on('request', (request) => requests.push(new URL(request.url()).pathname));
  await page.reload();
  await getFirstRecord(page).waitFor();
  expect(requests.filter((path) => path.startsWith('/rest/'))).toEqual([expect.stringMatching(/\/recent$/)]);
});

journey('a first sync that fails can be tried again', async ({ app, page }) => {
  const fault = { path: 'metadata', status: 500, times: 1 };
  await fetch(`${app.address}/_sample/faults`, { method: 'POST', body: JSON.stringify(fault) });
  await signIn(page);
  await page.getByText('Unable to sync with server. Retry').waitFor();
  await page.getByRole('button', { name: 'Yes' }).click();
  await page.getByRole('button', { name: 'Skip' }).click();
  await getFirstRecord(page).waitFor();
});

journey('a second tab says that the app is open already, and takes over from the first', async ({ page }) => {
  const second = await page.context().newPage();
  await second.goto('/');
  await second.getByText('The app is open in another tab').waitFor();
  await page.close();
  await second.getByRole('button', { name: 'Try again' }).click();
  await second.getByLabel('Username').waitFor();
});
