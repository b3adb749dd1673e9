/*
 * Signs in through a page inside the app, in two ways, and follows one user until another takes
 * over the device. The table of ways holds what differs, and a single journey runs for each entry.
 * It gives up a first attempt, lets the token be renewed unnoticed, then makes the renewal fail
 * and expects the unsaved form back after a new sign-in. At the end it searches the console, the
 * device and the page for the first user's tokens.
 */
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { describeSignIn } from '../build/local-run-plugin.ts';
import { readDevice, readTokens } from './device-store.ts';
import { changeSettings, getTitle, journey } from './journey.ts';

/**
 * Spread into the faults below, both for the app's own requests and for the renewal of tokens.
 */
const EXPIRED = { status: 401, body: { error: 'invalid_grant' } };
const records = { Contacts: [{ id: 'ann', first_name: 'Ann', last_name: 'Lee' }] };

const click = (page: Page, name: string) => page.getByRole('button', { name }).click();

/** The in-app browser. */
const getPage = (page: Page) => page.frameLocator('dialog iframe');

/**
 * The sample users have their names as passwords, so one argument fills both fields.
 */
async function fillPage(page: Page, user: string): Promise<void> {
  await getPage(page).getByLabel('Name').fill(user);
  await getPage(page).getByLabel('Password').fill(user);
  await getPage(page).getByRole('button', { name: 'Sign in' }).click();
}

async function enterTitle(page: Page, title: string): Promise<void> {
  await page.getByLabel('Job title').fill(title);
  await click(page, 'Save');
}

interface Way {
  signIn: 'identity' | 'page';
  /** A step to do once, before the button that opens the sign-in page. */
  prepare(page: Page, address: string): Promise<void>;
  button: string;
  /** The message for a user who closes the page. */
  givenUp: string;
  /** The address that renews tokens. */
  renewal: string;
}

const ways: Record<string, Way> = {
  'at an identity service': {
    signIn: 'identity',
    async prepare(page, address) {
      await page.getByLabel('Server URL').fill(address);
      await page.getByLabel('Use secure connection').uncheck();
    },
    button: 'Continue',
    givenUp: 'You need to login and accept permissions',
    renewal: '/_identity/token',
  },
  'on a page of the server': {
    signIn: 'page',
    async prepare(page) {
      await page.getByRole('button', { name: 'Login Settings' }).click();
      await page.getByLabel('Single Sign-On').check();
      await click(page, 'Update');
    },
    button: 'Single Sign-On',
    givenUp: 'Welcome',
    renewal: '/oauth2/token',
  },
};

describe.each(Object.entries(ways))('a user who signs in %s', (_place, way) => {
  // Offline mode would store the entered data.
  journey.override('server', { signIn: way.signIn, offline: false, data: { records, links: {} } });

  journey(
    'keeps the entered data when the session expires, and leaves nothing to the next user',
    async ({ app, page }) => {
      const log: string[] = [];
      // Listens from the start, so that the search for tokens at the end covers every sign-in up
      // to then.
      page.on('console', (line) => log.push(line.text()));
      // The settings need the host of the running server, which is known only once the journey has
      // started.
      await changeSettings(page, { loginSettings: describeSignIn(way.signIn, new URL(app.address).host) });
      await page.goto('/#Contacts/ann/edit');
      await way.prepare(page, app.address);
      await click(page, way.button);
      // Closes the page without signing in. The same button has to open it again afterwards,
      // without another call of prepare.
      await click(page, 'Done');
      await page.getByText(way.givenUp).waitFor();
      await click(page, way.button);
      await fillPage(page, 'sally');
      await click(page, 'Later in the settings');

      // The app renews the token while the form stays open.
      await page.getByLabel('Job title').waitFor();
      // Only one request is refused. The app has to renew the token and repeat the change, and the
      // second PUT then passes.
      await app.fail({ method: 'PUT', path: 'Contacts/ann', times: 1, ...EXPIRED });
      // Waits from before the save, because the renewal can be over by the time the next step
      // runs.
      const renewed = page.waitForResponse((response) => response.url().includes(way.renewal));
      await enterTitle(page, 'Trainee');
      expect((await renewed).ok()).toBe(true);
      await page.getByRole('tabpanel').getByText('Trainee').waitFor();

      // The token can't be renewed. The form comes back when the user has signed in again.
      await click(page, 'Edit');
      // Without a number of times, these faults last until recover. A repeated change is refused
      // like the first.
      for (const fault of [{ method: 'PUT', path: 'Contacts/ann' }, { path: 'oauth2/token' }]) {
        await app.fail({ ...fault, ...EXPIRED });
      }
      await enterTitle(page, 'Buyer');
      await page.getByText('Your session expired.').waitFor();
      await app.recover();
      await click(page, way.button);
      // The identity service still has the user's session.
      if (way.signIn === 'page') await fillPage(page, 'sally');
      await page.getByLabel('Job title').waitFor();
      await expect.poll(() => page.getByLabel('Job title').inputValue()).toBe('Buyer');
      await click(page, 'Save');
      await page.getByRole('tabpanel').getByText('Buyer').waitFor();

      // Reads the tokens while the user is still signed in, since the device shouldn't have them
      // after "Log Out".
      const tokens = await readTokens(page);
      expect(log.filter((line) => tokens.some((token) => line.includes(token)))).toEqual([]);
      await click(page, 'Main menu');
      await page.getByRole('link', { name: 'Log Out' }).click();
      await click(page, way.button);
      // Both ways ask for a name here, unlike after the expired session, so logging out has also
      // ended the session at the identity service.
      await fillPage(page, 'max');
      await click(page, 'Later in the settings');
      await getTitle(page, 'Global Search').waitFor();
      // Joins the stored data and the page's markup into one text, so each trace is looked for in
      // both.
      const left = (await readDevice(page)) + (await page.content());
      expect([...tokens, 'user-sally'].filter((trace) => left.includes(trace))).toEqual([]);
    },
  );
});
