import type { FrameLocator, Page } from 'playwright';

/** Signs in for the first time. The password of every user of the sample server is the name. */
export async function signIn(app: Page | FrameLocator, userName = 'max'): Promise<void> {
  await app.getByLabel('Username').fill(userName);
  await app.getByLabel('Password').fill(userName);
  await app.getByRole('button', { name: 'Log In' }).click();
}

/** Signs in and leaves the set-up for later: the first screen comes up. */
export async function enter(page: Page, userName?: string): Promise<void> {
  await signIn(page, userName);
  await page.getByRole('button', { name: 'Skip' }).click();
}
