/*
 * Follows the list of callers from the server to the device: that a call shows a name, that an
 * interrupted download goes on, and that a change of user leaves nothing behind. The last two set
 * pages of two callers and use `holdSecondPage` to stop the download at a known point, with the
 * first page stored and the second still open.
 */
import type { Page, Route } from 'playwright';
import { expect } from 'vitest';
import { readCallers, restart } from './device-store.ts';
import { changeSettings, getTitle, journey, signIn } from './journey.ts';

const names = ['Ann Lee', 'Ben Hall', 'Cleo Marsh', 'Dan Moss', 'Eva Stone', 'Finn Berg'];
/**
 * The index ends the number, so '+44 20 555 0102' belongs to index 2, Cleo Marsh.
 */
const contacts = names.map((name, index) => {
  const [first_name = '', last_name = ''] = name.split(' ');
  return { id: `person-${index}`, first_name, last_name, phone_work: `+44 20 555 010${index}` };
});

journey.override({ server: { data: { records: { Contacts: contacts }, links: {} } } });

/** Signs in and lets the phone identify callers. The server sends them in pages of two. */
async function allowNames(page: Page, userName: string): Promise<void> {
  await signIn(page, userName);
  await page.getByRole('button', { name: 'Enable' }).click();
  await page.getByRole('button', { name: 'Allow', exact: true }).click();
  await page.getByRole('button', { name: 'Skip' }).click();
  await getTitle(page, 'Global Search').waitFor();
}

/** Holds back the next request for the second page of callers, which starts with the last one of the first page. */
function holdSecondPage(page: Page): Promise<Route> {
  // Hands over the route unanswered, so the request hangs until the caller aborts or continues it.
  // Call this before the download starts, and await it afterwards. It catches one request only; a
  // later one passes.
  return new Promise((resolve) => {
    page.route(/Contacts\?.*max_num=3&offset=1/, (route) => resolve(route), { times: 1 });
  });
}

journey('the phone shows who is calling if the user allows it', async ({ page }) => {
  await page.setViewportSize({ width: 1300, height: 1200 });
  await page.goto('/phone');
  const phone = page.frameLocator('iframe');
  const ring = page.getByRole('button', { name: 'Ring' });
  await page.getByLabel('Incoming call').fill('+44 20 555 0102');
  await ring.click();
  // The same number has no name before the download. Declining ends this call before the next one
  // rings.
  await phone.getByRole('dialog', { name: 'Unknown caller' }).getByText('Decline').click();
  await page.getByLabel('Android').check();
  await signIn(phone);
  await phone.getByRole('button', { name: 'Enable' }).click();
  await phone.getByRole('button', { name: 'Allow', exact: true }).click();
  await phone.getByRole('button', { name: 'Skip' }).click();
  await page.getByLabel('Link into the app').fill('CallerIdSettings');
  await page.getByRole('button', { name: 'Open' }).click();
  await phone.getByText(/Last Sync: \d/).waitFor();
  await ring.click();
  await phone.getByRole('dialog', { name: 'Cleo Marsh' }).waitFor();
});

journey('the download of callers survives a lost connection and a restart', async ({ page }) => {
  await changeSettings(page, { callerId: { pageSize: 2 } });
  const lost = holdSecondPage(page);
  await allowNames(page, 'sally');
  const request = await lost;
  // The connection goes first, so that the app is already offline when its request fails.
  await page.context().setOffline(true);
  await request.abort();
  // Has to be set before the network returns, because the app then asks again by itself.
  const held = holdSecondPage(page);
  await page.context().setOffline(false);
  await held;
  expect(await readCallers(page)).toHaveLength(2);

  const offsets: (string | undefined)[] = [];
  // For a match, `slice(1)` leaves just the captured digit; other requests add nothing.
  page.on('request', (each) =>
    offsets.push(...(/Contacts\?.*max_num=3&offset=(\d)/.exec(each.url()) ?? []).slice(1)),
  );
  await restart(page);
  await expect.poll(() => readCallers(page)).toEqual(names);
  // Each page starts with the last caller already known: offset 1 brings indexes 1 to 3, and
  // offset 3 brings 3 to 5, the end of the six names.
  expect(offsets).toEqual(['1', '3']);
});

journey('the next user does not get the callers of the previous one', async ({ page }) => {
  await changeSettings(page, { callerId: { pageSize: 2 } });
  const held = holdSecondPage(page);
  await allowNames(page, 'sally');
  const request = await held;
  expect(await readCallers(page)).toHaveLength(2);
  await page.goto('/#logout/?clear=1');
  await page.getByLabel('Username').waitFor();
  // This route is never answered, so the new user can't have received any callers of their own
  // when the store is read.
  const next = new Promise((resolve) => page.route(/Contacts\?.*max_num=2&offset=0/, resolve));
  await signIn(page, 'max');
  // The answer meant for the first user arrives only now, with the second one signed in. None of
  // it may be stored.
  await request.continue();
  await next;
  expect(await readCallers(page)).toEqual([]);
});
