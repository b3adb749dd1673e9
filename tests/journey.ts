import { chromium, type FrameLocator, type Page } from 'playwright';
import { test } from 'vitest';
import { CHROMIUM_ARGUMENTS, findChromium } from '../build/chromium.ts';
import { startApp } from '../build/start-app.ts';
import type { SampleServerOptions } from '../server/index.ts';

const PHONE = { width: 390, height: 844 };

/** A test of the built app: it has a server of its own, and a page of a phone's size that shows the login. */
export const journey = test
  .extend('chromiumPath', { scope: 'file' }, () => findChromium())
  .extend('browser', { scope: 'file' }, async ({ chromiumPath }, { onCleanup }) => {
    const browser = await chromium.launch({ executablePath: chromiumPath, args: CHROMIUM_ARGUMENTS });
    onCleanup(() => browser.close());
    return browser;
  })
  .extend('server', (): SampleServerOptions => ({}))
  .extend('app', async ({ server }, { onCleanup }) => {
    const app = await startApp(server);
    onCleanup(() => app.close());
    return app;
  })
  .extend('page', async ({ app, browser }, { onCleanup }) => {
    const context = await browser.newContext({ baseURL: app.address, viewport: PHONE });
    onCleanup(() => context.close());
    const page = await context.newPage();
    await page.goto('/');
    return page;
  });

/** Signs in for the first time. The password of every user of the sample server is the name. */
export async function signIn(app: Page | FrameLocator, userName = 'max'): Promise<void> {
  await app.getByLabel('Username').fill(userName);
  await app.getByLabel('Password').fill(userName);
  await app.getByRole('button', { name: 'Log In' }).click();
  await app.getByRole('button', { name: 'Continue' }).click();
}
