/*
 * Checks in a real browser what happens to a login and its data when the session expires, ends or
 * passes to another user. The journeys make the server refuse requests with `app.fail`, lift that
 * with `app.recover`, and compare what the page shows with what was sent, stored or logged. Order
 * matters within them: recorders, held requests and failures are set up before the step that
 * triggers them, since they can't catch what has already been sent. The records in `server` serve
 * the whole file, except where a group overrides them.
 */
import type { Route } from 'playwright';
import { describe, expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { offline } from '../src/app/config/offline.ts';
import { readAllStores, readCallers, readDevice, readTokens } from './device-store.ts';
import {
  changeSettings,
  enter,
  getTitle,
  journey,
  leaveOutBackground,
  noteRequests,
  onEachDevice,
  signIn,
  skipSetup,
} from './journey.ts';

/**
 * Spread into the options of `app.fail`, so that a journey adds just the paths and, if needed, how
 * many times they are refused.
 */
const EXPIRED = { status: 401, body: { error: 'invalid_grant' } };

const server = { data: { records: { Accounts: [{ id: 'bakery', name: 'Bakery' }] }, links: {} } };

journey.override({
  // The screen of this module loads a list beside a record.
  device: 'tablet',
  server,
});

describe('without offline mode, so that a list and a record are requested at the same time', () => {
  journey.override({ server: { ...server, offline: false } });

  journey('an expired session is renewed only once for all waiting requests', async ({ app, page }) => {
    await page.goto('/#Contacts');
    await enter(page);
    await getTitle(page, 'Contacts').waitFor();

    // Starts after the first screen is complete, so that the requests of signing in don't end up
    // in the list.
    const requests = noteRequests(page);
    // The pattern matches the list as well as the record, so each of them is refused once. Both
    // then depend on the same new token.
    await app.fail({ path: 'Accounts*', times: 2, ...EXPIRED });
    await page.goto('/#Accounts/bakery');
    await getTitle(page, 'Bakery').waitFor();
    await page.getByRole('article').getByText('Bakery').waitFor();
    const [list, record] = ['GET Accounts', 'GET Accounts/bakery'];
    // The requests run side by side, so their order isn't fixed. Sorting makes them comparable,
    // with the POST behind the GETs.
    const noted = leaveOutBackground(requests).sort();
    // Two loads, each refused once and repeated once, make four requests, plus one for the token.
    // A second renewal would add another `POST oauth2/token` and fail here.
    expect(noted).toEqual([list, list, record, record, 'POST oauth2/token']);
  });
});

journey(
  'after a session has ended, only the same user continues on the last screen',
  async ({ app, page }) => {
    await page.goto('/#Settings');
    await enter(page);
    await page.getByLabel('Theme').selectOption('Dark');
    await page.getByRole('button', { name: 'Save' }).click();
    const dark = page.locator('body.theme-dark');
    await dark.waitFor();

    // Refuses every path, the renewal of the token included, so the app can't recover by itself.
    // The failure is lifted only after the message is visible: if it ended earlier, a renewal
    // could succeed and no login screen would come.
    const openWithoutSession = async (url: string) => {
      await app.fail({ path: '*', ...EXPIRED });
      await page.goto(url);
      await page.getByText('Your session expired.').waitFor();
      await app.recover();
    };
    // The calendar shows failures itself, but only signing in helps here.
    await openWithoutSession('/#Calendar');
    // Leaves the username alone, because the login screen still has to know who was signed in.
    await page.getByLabel('Password').fill('max');
    await page.getByRole('button', { name: 'Log In' }).click();
    await getTitle(page, 'Calendar').waitFor();
    // The history has to survive the login too: one step back is the search that followed saving
    // the settings.
    await page.goBack();
    await getTitle(page, 'Global Search').waitFor();

    // Another user signs in at the address of a record, but has to land on the search, without the
    // dark theme of the user before.
    await openWithoutSession('/#Accounts/bakery');
    await enter(page, 'sally');
    await getTitle(page, 'Global Search').waitFor();
    expect(await dark.count()).toBe(0);
  },
);

onEachDevice(() => {
  journey('the next user finds no data of a user who has signed out', async ({ page }) => {
    const openMenu = () => page.getByRole('button', { name: 'Main menu' }).click();
    const menu = page.getByRole('navigation', { name: 'Main menu' }).getByRole('link');
    await page.goto('/#Accounts/bakery');
    await enter(page, 'max');
    await getTitle(page, 'Bakery').waitFor();
    // Texts that can only come from the first user's session and data. The same list is used
    // before and after signing out.
    const traces = [...(await readTokens(page)), 'user-max', 'Weller'];
    const device = await readDevice(page);
    // Makes sure that each trace really is on the device now. Otherwise the check at the end would
    // also pass if they had never been stored.
    expect(traces.filter((trace) => !device.includes(trace))).toEqual([]);
    await openMenu();
    const order = await menu.allTextContents();
    // Changes the order of the menu, which is one more thing that the next user must not inherit.
    await page.getByRole('button', { name: 'Move Contacts' }).press('ArrowUp');
    expect(await menu.allTextContents()).not.toEqual(order);

    await menu.getByText('Log Out').click();
    await enter(page, 'sally');
    await getTitle(page, 'Global Search').waitFor();
    await openMenu();
    // The first entry carries the user's name, so it is compared separately. The others must be
    // back in the order from before the move.
    expect(await menu.allTextContents()).toEqual([expect.stringContaining('Sally'), ...order.slice(1)]);
    const left = (await readDevice(page)) + (await page.content());
    expect(traces.filter((trace) => left.includes(trace))).toEqual([]);
  });
});

describe('while requests are running', () => {
  // Takes the place of the bakery data. The journey creates the records that it looks for itself.
  journey.override({ server: {} });

  journey('a user signs out, and no late response reaches the next user', async ({ app, page }) => {
    const sally = await signInAt(app.address, 'sally');
    // The name is the marker: it is awaited on the device before signing out, and must be gone at
    // the end.
    const hush = { name: 'Hush', assigned_user_id: 'user-sally' };
    const { id } = (await sally.send('POST Accounts', { body: hush })).body;
    await sally.send('POST Tasks', { body: { ...hush, date_due: new Date().toISOString() } });
    await changeSettings(page, {
      callerId: { pageSize: 2 },
      offline: { bulkLoad: { ...offline.bulkLoad, requestDelay: 50, setupOnStartEnabled: true } },
    });
    // Resolves with the route but doesn't continue it, so the request stays open until the journey
    // lets it go. With `times: 1`, later requests of the same kind pass, among them those of the
    // next user.
    const hold = (requests: RegExp) =>
      new Promise<Route>((resolve) => page.route(requests, (route) => resolve(route), { times: 1 }));
    // One request from each of three sources, caught before signing in. With two callers per page,
    // the first pattern holds a later page, so two callers are stored while the download is still
    // unfinished. The last one leaves out requests for deleted tasks.
    const late = [
      hold(/Contacts\?.*max_num=3&offset=1/),
      hold(/Accounts\?.*view=edit/),
      hold(/Tasks\?(?!.*deleted=)/),
    ];
    await signIn(page, 'sally');
    await page.getByRole('button', { name: 'Enable' }).click();
    await page.getByRole('button', { name: 'Allow', exact: true }).click();
    await page.getByRole('button', { name: 'Skip' }).click();
    await page.getByRole('button', { name: 'Download' }).click();
    await getTitle(page, 'Global Search').waitFor();
    await page.goto(`/#Accounts/${id}`);
    await getTitle(page, 'Hush').waitFor();
    await page.goto('/#Dashboards/dashboard-1');
    await page.getByRole('button', { name: 'Open tasks' }).click();
    // Waits until all three requests are really under way. Signing out before that would leave no
    // late response to test.
    const answers = await Promise.all(late);
    await expect.poll(() => readAllStores(page)).toContain('Hush');
    await expect.poll(() => readCallers(page)).toHaveLength(2);

    await page.goto('/#logout/?clear=1');
    await page.getByLabel('Username').waitFor();
    await signIn(page, 'max');
    // The old responses are let go only after the next user has sent the login form, so they
    // arrive in the middle of the new session.
    for (const answer of answers) await answer.continue();
    await page.getByRole('button', { name: 'Skip' }).click();
    await page.getByRole('button', { name: 'Not now' }).click();
    await page.goto('/#Offline/offlineStats');
    const users = page.getByRole('row', { name: 'Users' }).getByRole('cell');
    // Once users are counted, the download of the next user has stored something. So the missing
    // marker below doesn't just come from an empty device.
    await expect.poll(async () => Number(await users.textContent())).toBeGreaterThan(0);
    expect((await readAllStores(page)) + (await page.content())).not.toContain('Hush');
  });
});

journey('a new user agrees to cookies, and the server gets to know it', async ({ app, page }) => {
  await signIn(page, 'teresa');
  await page.getByRole('button', { name: 'Continue' }).click();
  await skipSetup(page);
  await getTitle(page, 'Global Search').waitFor();
  // Asks the server through a session of its own, so the answer doesn't depend on what the app
  // remembers.
  const teresa = await signInAt(app.address, 'teresa');
  expect((await teresa.send('GET me')).body.current_user.cookie_consent).toBe(true);
});

journey('the log never contains a password or a token', async ({ app, page }) => {
  const lines: string[] = [];
  const secrets = ['a wrong secret'];
  page.on('console', (line) => lines.push(line.text()));
  // Collects the tokens of each successful answer. The refused login has no tokens and is left out
  // by `ok()`.
  page.on('response', async (response) => {
    if (response.url().includes('/oauth2/token') && response.ok()) {
      const { access_token, refresh_token, download_token } = await response.json();
      secrets.push(access_token, refresh_token, download_token);
    }
  });
  // Switches on detailed logging by adding a setting to the start page on its way to the browser.
  // The page is already open by then, hence the reload.
  await page.route('/', async (route) => {
    const response = await route.fetch();
    const body = (await response.text()).replace('"siteUrl"', '"logger":{"logLevel":"dev"},"siteUrl"');
    await route.fulfill({ response, body });
  });
  await page.reload();
  await page.getByLabel('Username').fill('max');
  await page.getByLabel('Password').fill('a wrong secret');
  await page.getByRole('button', { name: 'Log In' }).click();
  await page.getByText('Invalid username or password.').waitFor();
  await enter(page);
  // Forces a renewal, so that a second set of tokens passes through the app.
  await app.fail({ path: 'Accounts', times: 1, ...EXPIRED });
  await page.goto('/#Accounts');
  await page.getByRole('article').first().waitFor();
  await page.getByRole('button', { name: 'Main menu' }).click();
  await page.getByRole('link', { name: 'Log Out' }).click();
  await page.getByLabel('Password').waitFor();

  // Guards against a check that passes because hardly anything was logged.
  expect(lines.length).toBeGreaterThan(100);
  // One wrong password, three tokens from the login and three from the renewal: 1 + 3 + 3 = 7. Any
  // other number means that a token was missed or an extra one was issued.
  expect(secrets).toHaveLength(7);
  for (const secret of secrets) expect(lines.filter((line) => line.includes(secret))).toEqual([]);
});
