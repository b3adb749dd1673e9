import type { FrameLocator, Page } from 'playwright';

/** Signs in for the first time. Every user of the sample server has their name as password. */
export async function signIn(app: Page | FrameLocator, userName = 'max'): Promise<void> {
  await app.getByLabel('Username').fill(userName);
  await app.getByLabel('Password').fill(userName);
  await app.getByRole('button', { name: 'Log In' }).click();
}

/** Skips the setup steps that new users are offered, and waits for the first screen. */
export async function skipSetup(app: Page | FrameLocator): Promise<void> {
  await app.getByRole('button', { name: /Later in the settings|Später in den Einstellungen/ }).click();
  await app.getByRole('button', { name: /Skip|Überspringen/ }).click();
}

export async function enter(app: Page | FrameLocator, userName?: string): Promise<void> {
  await signIn(app, userName);
  await skipSetup(app);
}

/**
 * Decides not to sign in, because changes of another user wait. After that, the login screen is drawn again: nobody types as
 * quickly as a test.
 */
export async function declineSignIn(page: Page): Promise<void> {
  const signedOut = page.waitForResponse(/oauth2\/logout/);
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel', exact: true }).click();
  await signedOut;
  await page.reload();
}
