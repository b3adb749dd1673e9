import { describe, expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { enter, getTitle, journey, leaveOutBackground, noteRequests, signIn, skipSetup } from './journey.ts';

const server = { data: { records: { Accounts: [{ id: 'bakery', name: 'Bakery' }] }, links: {} } };

journey.override({
  // Its screen loads a list beside a record.
  device: 'tablet',
  server,
});

journey('a first sync that finds no server can be tried again when it is back', async ({ app, page }) => {
  await app.fail({ path: 'metadata', drop: 'before' });
  await signIn(page);
  await page.getByText('Unable to sync with server. Retry').waitFor();
  await app.recover();
  await page.getByRole('button', { name: 'Yes' }).click();
  await skipSetup(page);
  await getTitle(page, 'Global Search').waitFor();
});

describe('without records on the phone, for which more is fetched', () => {
  journey.override({ server: { ...server, offline: false } });

  journey('what has changed on the server is fetched after a single question', async ({ app, page }) => {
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
    const loads = [expect.stringMatching('GET Accounts'), expect.stringMatching('GET Accounts')];
    const sync = ['GET me', 'GET metadata', 'GET labels/de_DE', 'GET PdfManager'];
    expect(leaveOutBackground(requests)).toEqual([...loads, ...sync, ...loads]);
  });
});
