import { type Browser, chromium, type Page } from 'playwright';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { CHROMIUM_ARGUMENTS, findChromium } from '../build/chromium.ts';
import { type RunningApp, startApp } from '../build/start-app.ts';

let browser: Browser;
let app: RunningApp;
let page: Page;

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: await findChromium(), args: CHROMIUM_ARGUMENTS });
});
afterAll(() => browser?.close());

beforeEach(async () => {
  app = await startApp();
  const context = await browser.newContext({ viewport: { width: 390, height: 844 } });
  page = await context.newPage();
  await page.goto(app.address);
});
afterEach(async () => {
  await page.context().close();
  await app.close();
});

async function signIn(): Promise<void> {
  await page.getByLabel('Username').fill('max');
  await page.getByLabel('Password').fill('max');
  await page.getByRole('button', { name: 'Log In' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
}

const getFirstAccount = () => page.locator('#content article').first();

test('a signed-in user is back in the list after a restart, without another sync', async () => {
  await signIn();
  await page.getByRole('button', { name: 'Skip' }).click();
  await getFirstAccount().waitFor();

  const requests: string[] = [];
  page.on('request', (request) => requests.push(new URL(request.url()).pathname));
  await page.reload();
  await getFirstAccount().waitFor();
  expect(requests.filter((path) => path.startsWith('/rest/'))).toEqual([
    expect.stringMatching(/\/Accounts$/),
  ]);
});

test('a first sync that fails can be tried again', async () => {
  const fault = { path: 'metadata', status: 500, times: 1 };
  await fetch(`${app.address}/_sample/faults`, { method: 'POST', body: JSON.stringify(fault) });
  await signIn();
  await page.getByText('Unable to sync with server. Retry').waitFor();
  await page.getByRole('button', { name: 'Yes' }).click();
  await page.getByRole('button', { name: 'Skip' }).click();
  await getFirstAccount().waitFor();
});

test('a second tab says that the app is open already, and takes over when the first one is closed', async () => {
  const second = await page.context().newPage();
  await second.goto(app.address);
  await second.getByText('The app is open in another tab').waitFor();
  await page.close();
  page = second;
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByLabel('Username').waitFor();
});
