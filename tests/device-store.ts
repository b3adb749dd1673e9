import type { Page } from 'playwright';
import { expect } from 'vitest';
import type { App } from '../src/framework/app.ts';

/** What the phone stores for the app, without records and callers: its database and its keychain, as one text. */
export async function readDevice(page: Page, database?: string): Promise<string> {
  const tables = await query(page, "SELECT name FROM sqlite_master WHERE type = 'table'", [], database);
  const readRows = ({ name }: Row) => query(page, `SELECT * FROM "${name}"`, [], database);
  const rows = await Promise.all(tables.map(readRows));
  const storage = await page.evaluate(() => ({ ...localStorage, ...sessionStorage }));
  return JSON.stringify([storage, rows]);
}

/** The same, with records and callers. */
export async function readAllStores(page: Page): Promise<string> {
  const stores = [undefined, 'tarvo-prod', 'caller-id'].map((database) => readDevice(page, database));
  return (await Promise.all(stores)).join();
}

/** The tokens of the session, from the phone's keychain. */
export async function readTokens(page: Page): Promise<string[]> {
  const entries = await page.evaluate(() => Object.entries<string>(sessionStorage));
  return entries.filter(([key]) => key.endsWith('Token')).map(([, token]) => token);
}

/** Restarts the app once the phone has stored everything that it was given. */
export async function restart(page: Page, address = page.url()): Promise<void> {
  await waitUntilStored(page);
  await page.goto('about:blank');
  await page.goto(address);
}

/** Does the same on the open page. Leaving the page earlier can lose the first sync, and with it the way back. */
export async function reload(page: Page): Promise<void> {
  await waitUntilStored(page);
  await page.reload();
}

/** The phone closes the app in the background, and the user starts it again. */
export async function endApp(page: Page): Promise<void> {
  await page.evaluate(() => {
    document.dispatchEvent(new Event('pause'));
    // A phone lets the app finish what it has begun.
    return (Reflect.get(window, 'app') as App).drafts?.write();
  });
  await restart(page, '/');
}

/** The database answers in order, so a query sent now is answered after all earlier ones. */
async function waitUntilStored(page: Page): Promise<void> {
  await query(page, 'SELECT 1');
  await query(page, 'SELECT 1');
}

/** The JSON texts of the metadata that the app stores for its next start. */
export async function readStoredMetadata(page: Page): Promise<string[]> {
  const rows = await query(page, "SELECT value FROM ac WHERE key LIKE 'prod:tarvo:meta:%'");
  return rows.map(({ value }) => String(value));
}

/** Changes values that the app stores for its next start. */
export async function changeStoredValues(page: Page, values: Record<string, unknown>): Promise<void> {
  for (const [key, value] of Object.entries(values)) {
    await query(page, 'REPLACE INTO ac (key, value) VALUES (?, ?)', [
      `prod:tarvo:${key}`,
      JSON.stringify(value),
    ]);
  }
}

/** The names that the phone shows for callers. */
export async function readCallers(page: Page): Promise<unknown[]> {
  const sql = 'SELECT DISTINCT name FROM contacts JOIN phones ON contact_id = id ORDER BY name';
  return (await query(page, sql, [], 'caller-id')).map(({ name }) => name);
}

type Row = Record<string, unknown>;

/** Queries the phone through the app's page, because no other page can open its files at the same time. */
export function query(
  page: Page,
  sql: string,
  params: string[] = [],
  database = 'store-tarvo-prod',
): Promise<Row[]> {
  return page.evaluate(
    ([name, statement]) =>
      new Promise<Row[]>((resolve, reject) => {
        // The phone returns the rows of each statement.
        const answer = (rows: unknown) => resolve((rows as Row[][]).flat());
        window.nativeBridge?.exec(answer, reject, 'Database', 'transaction', [name, [statement]]);
      }),
    [database, { sql, params }] as const,
  );
}

/**
 * Leaves the app, and cuts off the second half of a database's file, as a phone does that loses its power. In the browser's
 * folder, each file begins with its name.
 */
export async function damageFile(page: Page, database: string): Promise<void> {
  await page.goto('/error-not-supported-platform.html');
  const cut = (name: string) => page.evaluate(cutFile, name);
  // The browser only releases the files after a moment.
  await expect.poll(() => cut(`/${database}`).catch(() => 0)).toBe(1);
}

/** Returns how many files have the name. */
async function cutFile(wanted: string): Promise<number> {
  const storage = await navigator.storage.getDirectory();
  const pool = await storage.getDirectoryHandle('.opfs-sahpool');
  let count = 0;
  for await (const handle of (await pool.getDirectoryHandle('.opaque')).values()) {
    if (!(handle instanceof FileSystemFileHandle)) continue;
    const file = await handle.getFile();
    const [name] = (await file.slice(0, 512).text()).split('\0');
    if (name !== wanted) continue;
    const writable = await handle.createWritable({ keepExistingData: true });
    await writable.truncate(file.size / 2);
    await writable.close();
    count += 1;
  }
  return count;
}
