/*
 * Takes the app through the loss and return of the network, and checks what the phone keeps, sends
 * and shows. The records and links below are the starting data. A journey usually opens records
 * online, so that the phone has them, then cuts the network with setOffline or makes the server
 * fail with app.fail, and edits through the screens. A second user then asks the server itself
 * what has arrived, by polling, because the app decides when it sends. The helpers each end by
 * waiting for a sign on the screen that their step is finished, so calls can follow each other
 * directly.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { readDevice, restart } from './device-store.ts';
import { enter, getTitle, journey, signIn, startBusySync as start, waitForAreas } from './journey.ts';

/**
 * Spread into the opportunity and into its line item, so both start in the same stage, with the
 * same closing date and account.
 */
const deal = { account_id: 'bakery', date_closed: '2027-01-31', sales_stage: 'Proposal', next_step: 'Sign' };
/** Phones read the records again that have changed since the user signed in. */
const old = { date_modified: '2026-01-01T00:00:00Z' };
/**
 * The dashboard holds this list under the id "deals", which is why its route is
 * Dashboards/day/deals.
 */
const dealList = { type: 'dashablelist', label: 'Deals', module: 'Opportunities', filter_id: 'all_records' };
/**
 * The ids return in the routes and requests of the tests. Mill, Quay and the winter quote carry
 * the old date, because one test needs records of which the phone has only a part.
 */
const records = {
  Accounts: [
    { id: 'bakery', name: 'Bakery', phone_office: '+44 20 555 0100', description: 'Old' },
    { id: 'dairy', name: 'Dairy' },
    { id: 'mill', name: 'Mill', phone_office: '+44 20 555 0101', description: 'Closes at 4', ...old },
    { id: 'quay', name: 'Quay', ...old },
  ],
  Contacts: [
    { id: 'ann', first_name: 'Ann', last_name: 'Lee' },
    { id: 'ben', first_name: 'Ben', last_name: 'Hall' },
  ],
  Dashboards: [
    {
      id: 'day',
      name: 'My day',
      dashboard_module: 'Home',
      default_dashboard: true,
      metadata: { dashlets: [{ id: 'deals', view: dealList }] },
    },
  ],
  Opportunities: [{ id: 'ovens', name: 'Two ovens', ...deal }],
  Quotes: [{ id: 'winter', name: 'Winter order', taxrate_value: 0, shipping: 0, ...old }],
  RevenueLineItems: [{ id: 'oven', name: 'Deck oven', opportunity_id: 'ovens', likely_case: 900, ...deal }],
};
/**
 * Pairs of an account and a contact. Bakery starts with two contacts, so tests expect three names
 * after one is added, and one row after Ben is unlinked. The cast is needed because TypeScript
 * would infer string[][] instead of pairs.
 */
const links = {
  accounts_contacts: [
    ['bakery', 'ann'],
    ['bakery', 'ben'],
  ] as [string, string][],
};

journey.override({ server: { data: { records, links } } });

/**
 * Within the app, only the part after # changes, so the browser loads no page and this works
 * offline too. For the same reason goto can't tell when the record is drawn, and the title has to.
 */
async function open(page: Page, id: string, name: string): Promise<void> {
  await page.goto(`/#Accounts/${id}`);
  await getTitle(page, name).waitFor();
}

/**
 * The number is an input in the form and a link in the record, so waiting for the link proves that
 * the form has closed and the new value is shown. Offline, that value can only come from the
 * phone.
 */
async function changePhone(page: Page, number: string): Promise<void> {
  await page.goto('/#Accounts/bakery/edit');
  await page.getByLabel('Phone').first().fill(number);
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('link', { name: number }).waitFor();
}

/**
 * A locator is looked up afresh at each use, so `stage` finds the field in the form and, after
 * saving, in the record, where it no longer has a select.
 */
async function winDeal(page: Page): Promise<void> {
  await page.goto('/#Opportunities/ovens/edit');
  const stage = page.locator('.field', { hasText: 'Stage' });
  await stage.getByRole('checkbox').check();
  await stage.getByRole('combobox').selectOption('Closed Won');
  await page.getByRole('button', { name: 'Save' }).click();
  await stage.getByRole('combobox').waitFor({ state: 'detached' });
}

/**
 * The route leads through the account, so the new contact is sent as a POST to
 * Accounts/bakery/link/contacts. Tests make that path fail or look for it in the log.
 */
async function addContact(page: Page, lastName: string): Promise<void> {
  await page.goto('/#Accounts/bakery/link/contacts/create');
  await page.getByLabel('Last name').fill(lastName);
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByLabel('Last name').waitFor({ state: 'detached' });
}

journey('changes made offline are sent the next morning, once and in order', async ({ app, page }) => {
  // The colleague's requests come from the test process, not from the browser, so setOffline
  // doesn't stop them.
  const colleague = await signInAt(app.address, 'max');
  await start(page);
  // The deal and the account must be opened while there is a network, since both are edited
  // without one.
  await page.goto('/#Opportunities/ovens');
  await getTitle(page, 'Two ovens').waitFor();
  await open(page, 'bakery', 'Bakery');
  await waitForAreas(page);
  await page.context().setOffline(true);
  await changePhone(page, '+44 20 555 0199');
  await addContact(page, 'Newman');
  await winDeal(page);
  // Changes another field of the account while the phone's change is waiting. If the phone sent
  // back its whole old record, the description would become "Old" again and the check below would
  // fail.
  await colleague.send('PUT Accounts/bakery', { body: { description: 'Closed on Mondays' } });

  // The battery dies, and the app restarts before it can reach the server.
  await app.fail({ path: '*', drop: 'before' });
  // The browser has a network again, but the server still drops requests and has never received
  // the new number. What appears after the restart was therefore kept on the phone.
  await page.context().setOffline(false);
  await restart(page, '/#Accounts/bakery');
  await page.getByRole('link', { name: '+44 20 555 0199' }).waitFor();
  await app.recover();

  const read = async (path: string) => (await colleague.send(`GET ${path}`)).body;
  // Compares only the named fields, and asks again for up to a minute, as the app may pause
  // between its attempts.
  const expectOnServer = (path: string, values: object) =>
    expect.poll(() => read(path), { timeout: 60_000 }).toMatchObject(values);
  await expectOnServer('Opportunities/ovens', { sales_stage: 'Closed Won' });
  await expectOnServer('Accounts/bakery', {
    phone_office: '+44 20 555 0199',
    description: 'Closed on Mondays',
  });
  // Read once, without polling: the contact was added before the deal was won, and the deal has
  // already arrived. This relies on changes being sent in order.
  const { records: contacts } = await read('Accounts/bakery/link/contacts');
  // A contact that was sent twice would give a fourth name here.
  expect(contacts.map(({ last_name }: Record<string, unknown>) => last_name).sort()).toEqual([
    'Hall',
    'Lee',
    'Newman',
  ]);
  const log: { method: string; path: string }[] = await (
    await fetch(`${app.address}/_sample/requests`)
  ).json();
  // If the account's change was tried before the server could be reached, the others go first.
  const sent = ['Accounts/bakery/link/contacts', 'Opportunities/ovens'].map((end) =>
    log.findLastIndex(({ method, path }) => method !== 'GET' && path.endsWith(end)),
  );
  // findLastIndex gives -1 for a request that was never made, and the next check alone would
  // accept that: [-1, 7] is in order, too.
  expect(sent).not.toContain(-1);
  // The copy matters, because sort changes its array and the list would be compared with itself.
  // The numbers need a comparison of their own, since sort would otherwise put 10 before 9. The
  // last request of each path counts, so earlier attempts that failed don't disturb the order.
  expect(sent).toEqual([...sent].sort((one, other) => one - other));
});

journey(
  'without a network, a dashboard follows a change of a line item, and its undoing',
  async ({ page }) => {
    await enter(page, 'sally');
    // Looks at the amount in the row of the deal, not of the line item, so it shows whether the
    // deal follows its item.
    const seeDeal = async (amount: string) => {
      await page.goto('/#Dashboards/day/deals');
      await page.getByRole('article').filter({ hasText: 'Two ovens' }).getByText(amount).waitFor();
    };
    await page.goto('/#RevenueLineItems/oven');
    await getTitle(page, 'Deck oven').waitFor();
    // Besides checking the first amount, this visit brings the dashboard's list to the phone
    // before the network goes.
    await seeDeal('€900.00');
    await waitForAreas(page);
    await page.context().setOffline(true);
    await page.goto('/#RevenueLineItems/oven/edit');
    const total = page.getByLabel('Total', { exact: true });
    await total.fill('1200');
    await page.getByRole('button', { name: 'Save' }).click();
    await total.waitFor({ state: 'detached' });
    // Only the line item was edited, and no server can be asked, so the app itself has to carry
    // 1200 over to the deal.
    await seeDeal('€1,200.00');
    await page.goto('/#Offline/TxLog');
    await page.getByRole('button', { name: /^Updated/ }).click();
    await page.getByRole('button', { name: 'Undo' }).click();
    // The question has a button of the same name as the one that opened it, hence the search
    // within the dialog.
    await page.getByRole('dialog').getByRole('button', { name: 'Undo' }).click();
    await page.getByText('No changes are waiting').waitFor();
    await seeDeal('€900.00');
  },
);

journey('a value that the phone lacks is not shown as empty', async ({ app, page }) => {
  await enter(page, 'sally');
  await page.goto('/#Accounts');
  // Finds the label of the description inside a field that is marked with the given class.
  const find = (state: string) => page.locator(state).getByText('Description');
  await page.getByText('Quay').waitFor();
  await waitForAreas(page);
  // Three seconds leave time to see the field while its value is still on the way.
  await app.fail({ method: 'GET', path: 'Accounts/*', delay: 3000 });
  await open(page, 'mill', 'Mill');
  await find('.field-coming').waitFor();
  // isVisible doesn't wait, so the number must be there at the moment when the description is
  // still coming.
  expect(await page.getByRole('link', { name: '+44 20 555 0101' }).isVisible()).toBe(true);
  await page.getByText('Closes at 4').waitFor();
  // Once the answer is there, no field may keep either mark.
  await expect.poll(() => page.locator('.field-coming, .field-missing').count()).toBe(0);
  await page.goto('/#Quotes');
  await page.getByText('Winter order').waitFor();
  await page.context().setOffline(true);
  // Checks the record and its form, for example #Accounts/quay and #Accounts/quay/edit. Quay and
  // the quote were seen only in their lists, so the phone knows them in part.
  for (const end of ['', '/edit']) {
    await page.goto(`/#Accounts/quay${end}`);
    await find('.field-missing').waitFor();
    await page.goto(`/#Quotes/winter${end}`);
    await page.getByRole('tab', { name: 'Line items' }).click();
    await page.getByText('(not on this device)').waitFor();
  }
});

journey('a contact is created only once when the response is lost', async ({ app, page }) => {
  const colleague = await signInAt(app.address, 'max');
  await start(page);
  await open(page, 'bakery', 'Bakery');
  // The server handles the request, but its response is lost, so the app can't know that the
  // contact exists. The failure happens once, and a repeated request gets through.
  await app.fail({ method: 'POST', path: 'Accounts/bakery/link/contacts', times: 1, drop: 'after' });
  await addContact(page, 'Newman');
  await page.goto('/#Offline');
  // Counting must wait until nothing is left to send. Before that, a single contact could just
  // mean that the repeat hasn't happened yet.
  await page.getByText('No changes are waiting').waitFor();
  const filter = [{ last_name: 'Newman' }];
  const { body } = await colleague.send('GET Contacts', { query: { filter } });
  expect(body.records).toHaveLength(1);
});

journey('waiting changes stay until the same user signs in again', async ({ app, page }) => {
  const colleague = await signInAt(app.address, 'max');
  await start(page);
  await open(page, 'bakery', 'Bakery');
  await page.context().setOffline(true);
  await changePhone(page, '+44 20 555 0199');
  // Logging out happens offline, so the change can't be sent first and has to outlast the user's
  // session on the phone.
  await page.goto('/#logout/?clear=1');
  await page.getByRole('button', { name: 'Log out' }).click();
  await page.getByLabel('Username').waitFor();
  await page.context().setOffline(false);
  await signIn(page, 'sally');
  const phone = async () => (await colleague.send('GET Accounts/bakery')).body.phone_office;
  await expect.poll(phone, { timeout: 30_000 }).toBe('+44 20 555 0199');
});

journey('no waiting change is lost when the server gets a new field', async ({ app, page }) => {
  const colleague = await signInAt(app.address, 'max');
  await start(page);
  await open(page, 'bakery', 'Bakery');
  await page.context().setOffline(true);
  await changePhone(page, '+44 20 555 0199');
  const field = { module: 'Accounts', name: 'ovens_c', type: 'int', label: 'Ovens' };
  // The field is added while the phone is offline, so the phone learns of it only on its return,
  // with a change still waiting.
  await fetch(`${app.address}/_sample/fields`, { method: 'POST', body: JSON.stringify(field) });
  await colleague.send('PUT Accounts/bakery', { body: { ovens_c: 3 } });
  await page.context().setOffline(false);
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click();
  const read = async () => (await colleague.send('GET Accounts/bakery')).body;
  // Both values must be there: the phone's number has arrived, and the colleague's 3 in the new
  // field has survived it.
  await expect.poll(read, { timeout: 30_000 }).toMatchObject({ phone_office: '+44 20 555 0199', ovens_c: 3 });
  await open(page, 'bakery', 'Bakery');
  await page.getByText('Ovens').waitFor();
});

journey('the phone receives records that a colleague changes, deletes and unlinks', async ({ app, page }) => {
  const colleague = await signInAt(app.address, 'max');
  await start(page);
  // Opens Dairy so that the phone has a copy, which its deletion must remove later.
  await open(page, 'dairy', 'Dairy');
  await page.goto('/#Accounts/bakery/link/contacts');
  const rows = page.getByRole('article');
  await expect.poll(() => rows.count()).toBe(2);
  await colleague.send('PUT Accounts/bakery', { body: { name: 'Bakery and Sons' } });
  await colleague.send('DELETE Accounts/dairy');
  // This removes the link between Ben and the bakery, so the list of contacts goes from two rows
  // to one.
  await colleague.send('DELETE Accounts/bakery/link/contacts/ben');
  await restart(page);
  await rows.first().waitFor();
  await expect.poll(() => rows.count()).toBe(1);

  // Deletions arrive by themselves.
  await expect
    .poll(() => readDevice(page, 'tarvo-prod'), { timeout: 60_000, interval: 1000 })
    .not.toContain('Dairy');
  await page.goto('/#Accounts');
  await rows.getByText('Bakery and Sons').waitFor();
  await restart(page);
  // count() doesn't wait, and a list without rows yet would also give zero for Dairy. The first
  // row has to be there before the next check means anything.
  await rows.first().waitFor();
  expect(await rows.getByText('Dairy').count()).toBe(0);
  // Without a network, the new name can only come from the copy on the phone.
  await page.context().setOffline(true);
  await open(page, 'bakery', 'Bakery and Sons');
});

journey('the app retries a failed file upload by itself', async ({ app, page }) => {
  const colleague = await signInAt(app.address, 'max');
  await start(page);
  await page.goto('/#Documents/create');
  await page.getByLabel('Name').fill('Plan');
  const file = { name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('Counter: 260 cm') };
  await page.locator('.field--file input').setInputFiles(file);
  // Only the upload of the file fails, and only once. The document itself is saved by another
  // request, so its title appears as usual.
  await app.fail({ method: 'POST', path: 'Documents/*/file/filename', drop: 'before', times: 1 });
  await page.getByRole('button', { name: 'Save' }).click();
  await getTitle(page, 'Plan').waitFor();

  const read = async () => {
    const { body } = await colleague.send('GET Documents');
    const [document] = body.records;
    // Gives undefined while the server has no document, which lets the poll go on instead of
    // failing on a missing id.
    return document && (await colleague.send(`GET Documents/${document.id}/file/filename`)).body;
  };
  // The test touches nothing after the title appears, so the second attempt is the app's own.
  // Comparing the content shows that the file arrived whole.
  await expect.poll(read, { timeout: 60_000 }).toBe('Counter: 260 cm');
});
