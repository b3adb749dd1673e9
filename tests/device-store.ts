import type { Page } from 'playwright';

/** What the phone keeps of the app besides records and callers: its database and its keychain, as one text. */
export async function readDevice(page: Page, database?: string): Promise<string> {
  const tables = await query(page, "SELECT name FROM sqlite_master WHERE type = 'table'", [], database);
  const readRows = ({ name }: Row) => query(page, `SELECT * FROM "${name}"`, [], database);
  const rows = await Promise.all(tables.map(readRows));
  const storage = await page.evaluate(() => ({ ...localStorage, ...sessionStorage }));
  return JSON.stringify([storage, rows]);
}

/** The same with the records and the callers. */
export async function readAllStores(page: Page): Promise<string> {
  const stores = [undefined, 'tarvo-prod', 'caller-id'].map((database) => readDevice(page, database));
  return (await Promise.all(stores)).join();
}

/** Starts the app again when the phone has stored all that it was given. */
export async function restart(page: Page, address = page.url()): Promise<void> {
  await waitUntilStored(page);
  await page.goto('about:blank');
  await page.goto(address);
}

/** The same on the page that is open. One that goes earlier can lose the first sync, and with it the way back. */
export async function reload(page: Page): Promise<void> {
  await waitUntilStored(page);
  await page.reload();
}

/** The database answers in the order in which it is asked. What the app has yet to ask comes next. */
async function waitUntilStored(page: Page): Promise<void> {
  await query(page, 'SELECT 1');
  await query(page, 'SELECT 1');
}

/** The JSON text of a value that the app keeps for its next start. */
export async function readStoredValue(page: Page, name: string): Promise<string> {
  const [row] = await query(page, 'SELECT value FROM ac WHERE key = ?', [`prod:tarvo:${name}`]);
  return String(row?.value);
}

/** Changes values that the app keeps for its next start. */
export async function changeStoredValues(page: Page, values: Record<string, unknown>): Promise<void> {
  for (const [key, value] of Object.entries(values)) {
    await query(page, 'REPLACE INTO ac (key, value) VALUES (?, ?)', [
      `prod:tarvo:${key}`,
      JSON.stringify(value),
    ]);
  }
}

/** The names by which the phone knows callers. */
export async function readCallers(page: Page): Promise<unknown[]> {
  const sql = 'SELECT DISTINCT name FROM contacts JOIN phones ON contact_id = id ORDER BY name';
  return (await query(page, sql, [], 'caller-id')).map(({ name }) => name);
}

type Row = Record<string, unknown>;

/** Asks the phone as the app does: no other page can open its files at the same time. */
function query(
  page: Page,
  sql: string,
  params: string[] = [],
  database = 'store-tarvo-prod',
): Promise<Row[]> {
  return page.evaluate(
    ([name, statement]) =>
      new Promise<Row[]>((resolve, reject) => {
        // The phone answers the rows of each statement.
        const answer = (rows: unknown) => resolve((rows as Row[][]).flat());
        window.nativeBridge?.exec(answer, reject, 'Database', 'transaction', [name, [statement]]);
      }),
    [database, { sql, params }] as const,
  );
}
