/*
 * Checks how the app gets its metadata and user data from the server, and what it does if that
 * fails or the server has changed. A second session changes the user's language from outside,
 * after which the app asks before it syncs again. German titles prove that the new data has
 * arrived. Failures are set between these steps, so that they hit one particular sync.
 */
import { describe, expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { enter, getTitle, journey, leaveOutBackground, noteRequests, signIn, skipSetup } from './journey.ts';

/**
 * A small set of records: one account, and a default dashboard whose list shows accounts.
 */
const server = {
  data: {
    records: {
      Accounts: [{ id: 'bakery', name: 'Bakery' }],
      Dashboards: [
        {
          id: 'day',
          name: 'My day',
          dashboard_module: 'Home',
          default_dashboard: true,
          metadata: { dashlets: [{ id: 'deals', view: { type: 'dashablelist', module: 'Accounts' } }] },
        },
      ],
    },
    links: {},
  },
};

journey.override({
  // The screen of this module loads a list beside a record.
  device: 'tablet',
  server,
});

journey('the user can retry the first sync when the server is back', async ({ app, page }) => {
  await app.fail({ path: 'metadata', drop: 'before' });
  await signIn(page);
  await page.getByText('Unable to sync with server. Retry').waitFor();
  await app.recover();
  await page.getByRole('button', { name: 'Yes' }).click();
  // The setup steps come only after a successful sync, so the journey can't use `enter`, which
  // goes through them right after the login.
  await skipSetup(page);
  await getTitle(page, 'Global Search').waitFor();
});

journey(
  'the app works without a sync that has failed, and asks again when the connection changes',
  async ({ app, page }) => {
    await page.goto('/#Accounts');
    await enter(page);
    await getTitle(page, 'Accounts').waitFor();
    const elsewhere = await signInAt(app.address, 'max');
    // The same user changes the language in another session, so what the app has loaded is out of
    // date.
    await elsewhere.send('PUT me', { body: { preferred_language: 'de_DE' } });
    await page.goto('/#Accounts/bakery');
    const agree = page.getByRole('button', { name: 'OK' });
    await agree.waitFor();
    // Set while the question is open, so that it hits the sync that the answer starts.
    await app.fail({ path: 'metadata', status: 503, body: { error: 'maintenance' } });
    await agree.click();
    await getTitle(page, 'Bakery').waitFor();
    await page.getByRole('button', { name: 'Main menu' }).click();
    await page.getByRole('link', { name: 'My day' }).click();
    await getTitle(page, 'My day').waitFor();
    await page.goto('/#Contacts');
    await getTitle(page, 'Contacts').waitFor();
    await page.getByText('Nothing here').waitFor();
    // After the failed sync, several screens have been opened without the question coming back.
    expect(await agree.count()).toBe(0);

    await app.recover();
    await page.context().setOffline(true);
    // Going offline and online again is the change of connection that makes the app ask once more.
    await page.context().setOffline(false);
    await page.goto('/#Accounts');
    await agree.click();
    await getTitle(page, 'Firmen').waitFor();
  },
);

journey('the next user never continues with the data of the last one', async ({ app, page }) => {
  await enter(page, 'sally');
  await getTitle(page, 'Global Search').waitFor();
  await app.fail({ path: '*', status: 401, body: { error: 'invalid_grant' } });
  await page.goto('/#Accounts');
  await page.getByText('Your session expired.').waitFor();
  await app.recover();

  // Breaks the sync of the next user, after the login itself has succeeded. The device still has
  // data from the user before.
  await app.fail({ path: 'me', drop: 'before' });
  await signIn(page, 'max');
  await page.getByText('Unable to sync with server. Retry').waitFor();
  await app.recover();
  // The restart has to repeat the sync.
  await Promise.all([page.waitForRequest(/\/metadata/), page.reload()]);
});

describe('without offline mode, which sends more requests', () => {
  journey.override({ server: { ...server, offline: false } });

  journey('the app fetches changes from the server after a single request', async ({ app, page }) => {
    await page.goto('/#Contacts');
    await enter(page);
    await getTitle(page, 'Contacts').waitFor();
    const elsewhere = await signInAt(app.address, 'max');
    await elsewhere.send('PUT me', { body: { preferred_language: 'de_DE' } });

    const requests = noteRequests(page);
    await page.goto('/#Accounts/bakery');
    const agree = page.getByRole('button', { name: 'OK' });
    await agree.click();
    await getTitle(page, 'Firmen').waitFor();
    await getTitle(page, 'Bakery').waitFor();
    expect(await agree.count()).toBe(0);
    const sent = leaveOutBackground(requests);
    // Splits the list at the first request of the sync: refused loads come before it, repeated
    // ones after it.
    const start = sent.indexOf('GET me');
    // What the server has refused is sent again, while the user is asked and after the sync.
    const loads = ['GET Accounts', 'GET Accounts/bakery'];
    // Refused loads may be repeated while the question is open, so duplicates are removed and the
    // order is ignored.
    expect([...new Set(sent.slice(0, start))].sort()).toEqual(loads);
    const sync = ['GET me', 'GET metadata', 'GET labels/de_DE', 'GET PdfManager'];
    // Here the order counts: the user comes first, and the labels are already requested in the new
    // language.
    expect(sent.slice(start, start + sync.length)).toEqual(sync);
    // Without removing duplicates: after the sync, each load may be sent just once.
    expect(sent.slice(start + sync.length).sort()).toEqual(loads);
  });
});
