/*
 * Starts two servers with the same data and opens an app on each, one with offline mode and one
 * without. What the first does with its own storage is compared with what the second gets from its
 * server. The order matters: the download fills the storage, the screens and the search then use
 * it with the network cut, and `measureWriting` finally restores the network to send the saved
 * changes. Most of the work is done by functions that run in the page and read the clock there, so
 * that calls between the processes don't count.
 */
import type { Browser, Page } from 'playwright';
import { startApp } from '../build/start-app.ts';
import { createSampleData } from '../server/data/index.ts';
import type { SampleServerOptions } from '../server/index.ts';
import type { App } from '../src/framework/app.ts';
import { enter } from '../tests/sign-in.ts';
import { waitForAreas } from '../tests/wait-for-areas.ts';
import { type Figure, median } from './figures.ts';
import { measureScreen, repeat } from './measure.ts';
import { measureScripts, measureStart } from './start.ts';

const CONTACTS = 3000;
const PAGE = 300;
const CHANGES = 200;

const LIST = { address: '#Contacts', selector: 'article', count: 20 };

/** Downloads contacts and uses them offline, compared with an app that asks a server on the same machine. */
export async function measureOfflineMode(browser: Browser, options: object): Promise<Figure[]> {
  const { records } = createSampleData({ large: true });
  const { Accounts = [], Contacts = [] } = records;
  // Both servers get at most 3000 contacts, each with the same assigned user.
  const data = {
    records: {
      Accounts,
      Contacts: Contacts.slice(0, CONTACTS).map((contact) => ({ ...contact, assigned_user_id: 'user-max' })),
    },
    links: {},
  };
  const online = await openApp(browser, options, { data, offline: false });
  const offline = await openApp(browser, options, { data, offline: true });
  const figures = await measureDownload(offline.page);
  figures.push(...(await measureStart(offline.page, ' with offline mode')));
  figures.push(...(await measureScripts(offline.page)));
  await waitForAreas(offline.page);
  // Cuts the network for the whole context. It stays off until `measureWriting` turns it on again.
  await offline.page.context().setOffline(true);
  // The first contact is always within the part given to the servers, so both apps can open it.
  const contact = { address: `#Contacts/${Contacts[0]?.id}`, selector: '.record-summary__fields', count: 1 };
  for (const [what, measure] of [
    ['a list', (page: Page) => measureScreen(page, LIST)],
    ['a record', (page: Page) => measureScreen(page, contact)],
    ['a search', (page: Page) => page.evaluate(search)],
  ] as const) {
    // The two apps are measured one after the other. Screens and searches are timed with real
    // time, so the apps would slow each other down.
    const [value, yardstick] = [await repeat(offline.page, measure), await repeat(online.page, measure)];
    figures.push({
      what: `Without a network: ${what}`,
      value,
      unit: 'ms',
      yardstick: { what: 'from the server', value: yardstick },
      goal: 2,
    });
  }
  // These are the first 200 contacts, which are among the 3000 that both servers have.
  const ids = Contacts.slice(0, CHANGES).map(({ id }) => id);
  figures.push(...(await measureWriting(online.page, offline.page, ids)));
  for (const { page, close } of [online, offline]) {
    await page.context().close();
    await close();
  }
  return figures;
}

async function openApp(browser: Browser, options: object, server: SampleServerOptions) {
  const { address, close } = await startApp(server);
  const page = await (await browser.newContext({ ...options, baseURL: address })).newPage();
  // Gives waiting operations in this context, such as `waitForFunction`, up to two minutes.
  page.context().setDefaultTimeout(120_000);
  await page.addInitScript('console.log = () => {}');
  await page.goto('/');
  await enter(page);
  return { page, close };
}

/** Opens the list again and again while the app stores one page after the other. */
async function measureDownload(page: Page): Promise<Figure[]> {
  const before = await measureHeap(page);
  // `download` skips a missing loader without an error, so it must not be called before there is
  // one.
  await page.waitForFunction(() => (Reflect.get(window, 'app') as App).bulkLoader);
  // 3000 / 300 makes 10 pages.
  await page.evaluate(download, CONTACTS / PAGE);
  // The list is empty until the first contacts are stored.
  while ((await page.evaluate(countContacts)) < PAGE) await page.waitForTimeout(50);
  const during: number[] = [];
  // The download decides how many runs there are. If it fails, `isDownloading` throws and so ends
  // the loop.
  while (await page.evaluate(isDownloading)) during.push(await measureScreen(page, LIST));
  // Closes the message that the records are on the device.
  await page.getByRole('button', { name: 'OK' }).click();
  const after = await measureHeap(page);
  // Measured after the download, so that the list at rest has all the records to choose from.
  const idle = await repeat(page, (each) => measureScreen(each, LIST));
  const stored = await page.evaluate(storePages, { pages: 5, size: PAGE });
  // Each pair holds the time of the app's own way to store a page and that of plain SQL. The
  // medians are taken separately, so they can come from different pages.
  const [storing, replacing] = [median(stored.map(([own]) => own)), median(stored.map(([, bare]) => bare))];
  return [
    {
      what: 'Opening a list during the download',
      value: median(during),
      unit: 'ms',
      yardstick: { what: 'that alone, and storing a page', value: idle + storing },
      goal: 2,
    },
    {
      what: `Storing ${PAGE} contacts`,
      value: storing,
      unit: 'ms',
      yardstick: { what: 'replacing their rows', value: replacing },
      goal: 3,
    },
    {
      what: `Memory with ${CONTACTS} contacts downloaded`,
      value: after,
      unit: 'kB',
      yardstick: { what: 'before', value: before },
      goal: 1.5,
    },
  ];
}

/** Saves contacts offline, and then sends the changes. */
async function measureWriting(online: Page, offline: Page, ids: string[]): Promise<Figure[]> {
  // One contact is enough for a save. The full list is needed only for sending.
  const save = (page: Page) => page.evaluate(saveContacts, { ids: ids.slice(0, 1) });
  const committing = await repeat(offline, (page) => page.evaluate(commit, ids[0]));
  // A save on the server writes no rows on the device. That is why the yardstick adds `committing`
  // to it.
  const [saving, savingOnline] = [await repeat(offline, save), await repeat(online, save)];
  await offline.context().setOffline(false);
  // The repeated saves above were made without a network. Sending their changes now keeps them out
  // of the push that is measured.
  await offline.evaluate(push);
  // The network is back, so these saves ask for `deferSync`, to leave the changes for the next
  // push.
  await offline.evaluate(saveContacts, { ids, parameters: { deferSync: true } });
  const pushing = await offline.evaluate(push);
  // Sends the same contacts one request at a time. If that takes 2000 ms and one commit 5 ms, the
  // yardstick for 200 changes is 2000 + 200 x 5 = 3000 ms.
  const asking = await offline.evaluate(sendContacts, ids);
  return [
    {
      what: 'Without a network: saving a record',
      value: saving,
      unit: 'ms',
      yardstick: { what: 'on the server, and writing its rows', value: savingOnline + committing },
      goal: 2,
    },
    {
      what: `Sending ${ids.length} changes`,
      value: pushing,
      unit: 'ms',
      yardstick: {
        what: 'as many requests, and writing their rows',
        value: asking + ids.length * committing,
      },
      goal: 3,
    },
  ];
}

async function measureHeap(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Without this, garbage that hasn't been collected yet would count as memory in use.
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  // The heap is given in bytes, and the table shows kB.
  return usedSize / 1000;
}

// These functions run in the page, and use the global `app` like extensions.

/** Downloads all records of the user, without pauses between the pages. */
async function download(pages: number): Promise<void> {
  const { bulkLoader, config } = Reflect.get(window, 'app') as App;
  const { offline } = config;
  // The settings are changed in the running app, and so have to be in place before the download is
  // queued.
  offline.bulkLoad.requestDelay = 0;
  offline.bulkLoad.complete.numPages.modules.Contacts = pages;
  await bulkLoader?.queueCompleteDownload();
}

/** Fails if the download has stopped before its end, or couldn't read all records. */
function isDownloading(): boolean {
  const { bulkLoader } = Reflect.get(window, 'app') as App;
  const state = bulkLoader?.getState().state;
  // There are three outcomes: work in progress gives true, an idle loader whose results all have
  // status 200 gives false, and everything else throws. A download that broke off is therefore
  // never taken for a finished one.
  if (state === 'working') return true;
  const results = Object.entries(bulkLoader?.getCache().status ?? {});
  const failed = results.filter(([, { status }]) => status !== 200);
  if (state !== 'idle' || failed.length) {
    throw new Error(`The download is ${state}, with these failures: ${JSON.stringify(failed)}`);
  }
  return false;
}

async function countContacts(): Promise<number> {
  const { storage } = (Reflect.get(window, 'app') as App).offline ?? {};
  // Gives 0 while there is no storage or no count yet, so that `measureDownload` keeps asking.
  return (await storage?.space.getStats(['Contacts']))?.count.Contacts ?? 0;
}

function search(): Promise<number> {
  const { api } = Reflect.get(window, 'app') as App;
  const start = performance.now();
  return new Promise((resolve, reject) => {
    // The clock is read in the callback itself, before the result travels back to the measuring
    // process.
    const success = () => resolve(performance.now() - start);
    api.search({ q: 'an', module_list: 'Contacts', max_num: 20 }, { success, error: reject });
  });
}

/** Changes contacts, one after the other. */
async function saveContacts({
  ids,
  parameters = {},
}: {
  ids: string[];
  parameters?: object;
}): Promise<number> {
  const { api } = Reflect.get(window, 'app') as App;
  const start = performance.now();
  for (const id of ids) {
    // The current time makes each description differ from the one before, so every save has
    // something to change.
    const values = { id, description: `Saved after ${performance.now()}` };
    // Turns the callbacks into a promise, so that the next save starts only when this one has
    // succeeded. An error ends the loop. Each call gets its own copy of the parameters.
    await new Promise((success, error) =>
      api.records('update', 'Contacts', values, { ...parameters }, { success, error }),
    );
  }
  return performance.now() - start;
}

/** Sends all waiting changes while the app does nothing else. */
async function push(): Promise<number> {
  const { offline, config } = Reflect.get(window, 'app') as App;
  // Stopped before the clock starts, so that the manager doesn't send part of the changes on its
  // own.
  offline?.syncManager?.stop();
  config.offline.syncManager.executors.txLog.interval = 0;
  const start = performance.now();
  await offline?.layers?.push.sync();
  return performance.now() - start;
}

/** Sends changes as plain requests. */
async function sendContacts(ids: string[]): Promise<number> {
  const { offline } = Reflect.get(window, 'app') as App;
  const start = performance.now();
  for (const id of ids) {
    const values = { id, description: `Sent after ${performance.now()}` };
    // Asks the server layer directly, while `saveContacts` goes through the `api` of the app.
    await offline?.layers?.server.ask((server, callbacks) =>
      server.records('update', 'Contacts', values, { viewed: true, view: 'record' }, callbacks),
    );
  }
  return performance.now() - start;
}

/** Writes a contact and a row about it with plain SQL, the minimum that every save needs. */
async function commit(id?: string): Promise<number> {
  // One text serves as the new value in both rows. It differs in each run, so the update always
  // changes something.
  const time = String(performance.now());
  const change = 'UPDATE Contacts SET description = ?, _client_date_modified = ? WHERE id = ?';
  const note = 'REPLACE INTO _view_dates (bean_id, bean_module, date_last_viewed) VALUES (?, ?, ?)';
  // Both statements go over in one call, as a single transaction, and are built before the clock
  // starts.
  const statements = [
    { sql: change, params: [time, time, id] },
    { sql: note, params: [id, 'Contacts', time] },
  ];
  const start = performance.now();
  await new Promise((resolve, reject) => {
    window.nativeBridge?.exec(resolve, reject, 'Database', 'transaction', ['tarvo-prod', statements]);
  });
  return performance.now() - start;
}

/**
 * Stores pages of new contacts, and then writes the resulting rows again with plain SQL. Removes them afterwards: with
 * too many contacts, the app would clean up at its next start.
 */
async function storePages({ pages, size }: { pages: number; size: number }): Promise<[number, number][]> {
  const { storage } = (Reflect.get(window, 'app') as App).offline ?? {};
  // Resolves with one list of rows for each statement.
  const transact = (statements: object[]): Promise<Record<string, unknown>[][]> =>
    new Promise((resolve, reject) => {
      const answer = (rows: unknown) => resolve(rows as Record<string, unknown>[][]);
      window.nativeBridge?.exec(answer, reject, 'Database', 'transaction', ['tarvo-prod', statements]);
    });
  const time = async (run: () => Promise<unknown>) => {
    const start = performance.now();
    await run();
    return performance.now() - start;
  };
  // Up to 300 contacts from the download serve as patterns for the new ones.
  const models = (await storage?.records.list('Contacts', { max_num: size })) ?? [];
  const times: [number, number][] = [];
  for (let page = 0; page < pages; page++) {
    // The ids are new, so these are additional records: page 2 has page-2-0, page-2-1 and so on.
    // Their common start is also how they are found and deleted below.
    const records = models.map((model, index) => ({ ...model, id: `page-${page}-${index}` }));
    const storing = await time(async () => storage?.copies.saveRecords({ module: 'Contacts', records }));
    const sql = `SELECT * FROM Contacts WHERE id LIKE 'page-${page}-%'`;
    // Reads back what the app has written, so that plain SQL writes the same columns and values.
    const [rows = []] = await transact([{ sql, params: [] }]);
    const columns = Object.keys(rows[0] ?? {});
    // A list in a template is joined with commas: the columns id and name give ("id","name") and
    // (?,?).
    const replace = `REPLACE INTO Contacts (${columns.map((name) => `"${name}"`)}) VALUES (${columns.map(() => '?')})`;
    // All rows come from one query, so their values are in the order of the columns taken from the
    // first row.
    const statements = rows.map((row) => ({ sql: replace, params: Object.values(row) }));
    times.push([storing, await time(() => transact(statements))]);
    // Runs outside both timings, and lets each page start with a table of the same size.
    await transact([{ sql: `DELETE FROM Contacts WHERE id LIKE 'page-${page}-%'`, params: [] }]);
  }
  return times;
}
