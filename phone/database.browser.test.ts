/*
 * Checks the phone's database with real workers and real browser storage. Before each test a page
 * opens the database and rebuilds one table with two rows. Tests play a second or reloaded page by
 * calling openInNewPage again, which replaces window.nativeBridge and starts another worker on the
 * same files. The last tests use workers that get no folder or can't load at all.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openDatabase, type SqlDatabase } from '../src/plugins/sql-database.ts';
import { database, startDatabaseWorker } from './database.ts';
import workerUrl from './database-worker.ts?worker&url';
import { standInPhone } from './stand-in-phone.ts';

const workers: Worker[] = [];
let notes: SqlDatabase;

/** Opens the database as a newly loaded page does. */
function openInNewPage(): Promise<SqlDatabase> {
  const startWorker = () => {
    workers.push(startDatabaseWorker());
    return workers[workers.length - 1] as Worker;
  };
  window.nativeBridge = standInPhone({ Database: database(startWorker) });
  return openDatabase({ name: 'notes' });
}

beforeEach(async () => {
  notes = await openInNewPage();
  // The files outlast a test, so the old table is dropped first. In the new table the rows get the
  // ids 1 and 2.
  await notes.transaction([
    { sql: 'DROP TABLE IF EXISTS notes' },
    { sql: 'CREATE TABLE notes (id INTEGER PRIMARY KEY, text TEXT)' },
    { sql: 'INSERT INTO notes (text) VALUES (?)', params: ['first'] },
    { sql: 'INSERT INTO notes (text) VALUES (?)', params: [null] },
  ]);
});

afterEach(() => {
  // Emptying the list makes the next test's first worker workers[0] again.
  for (const worker of workers.splice(0)) worker.terminate();
});

test('a failed transaction changes nothing and reports the reason', async () => {
  // The first statement alone would succeed, so the two rows are only still there if it was undone
  // together with the second.
  const failing = notes.transaction([{ sql: 'DELETE FROM notes' }, { sql: 'DELETE FROM nothing' }]);
  await expect(failing).rejects.toMatchObject({ code: 5, message: expect.stringContaining('nothing') });
  expect(await notes.run('SELECT id, text FROM notes')).toEqual([
    { id: 1, text: 'first' },
    { id: 2, text: null },
  ]);
});

test('a second page can not open the database while the first one uses it, and no data is lost', async () => {
  const [first] = workers;
  // openInNewPage replaces the bridge even when opening fails, so the first page's bridge is put
  // back before its database is asked again.
  const { nativeBridge } = window;
  await expect(openInNewPage()).rejects.toMatchObject({ message: expect.stringContaining('another tab') });
  window.nativeBridge = nativeBridge;
  expect(await notes.run('SELECT count(*) AS count FROM notes')).toEqual([{ count: 2 }]);

  first?.terminate();
  const reopened = await openInNewPage();
  expect(await reopened.run('SELECT count(*) AS count FROM notes')).toEqual([{ count: 2 }]);
});

test('the database opens even if the first page was closed while it created the files', async () => {
  workers[0]?.terminate();
  const storage = await navigator.storage.getDirectory();
  const pool = await storage.getDirectoryHandle('.opfs-sahpool');
  // The browser only releases the files after a moment.
  await vi.waitFor(() => pool.removeEntry('.opaque', { recursive: true }), { timeout: 5000 });
  // A pool folder with a single empty file stands for a creation that was cut short.
  const files = await pool.getDirectoryHandle('.opaque', { create: true });
  await files.getFileHandle('first', { create: true });

  const reopened = await openInNewPage();
  // Without IF NOT EXISTS, this also shows that the old table went with the folder.
  await reopened.run('CREATE TABLE notes (id INTEGER PRIMARY KEY)');
  expect(await reopened.run('SELECT count(*) AS count FROM notes')).toEqual([{ count: 0 }]);
});

/** Starts the worker in a browser that fails to give it a folder. */
function startWithoutFolder(reason: string): Worker {
  const failure = `Promise.reject(new DOMException('No folder', '${reason}'))`;
  const change = `StorageManager.prototype.getDirectory = () => ${failure}`;
  // Imports run in order, so getDirectory is replaced before the worker's own code can call it. A
  // blob script can't resolve relative URLs, so this one is absolute.
  const imports = [
    `data:text/javascript,${encodeURIComponent(change)}`,
    new URL(workerUrl, location.href).href,
  ];
  const script = imports.map((url) => `import ${JSON.stringify(url)};`).join('');
  const worker = new Worker(URL.createObjectURL(new Blob([script], { type: 'text/javascript' })), {
    type: 'module',
  });
  workers.push(worker);
  return worker;
}

test('the database stays in memory if the browser refuses a folder, as in a private window', async () => {
  // With this key set, no notice about lost data opens over the test.
  sessionStorage.setItem('phone:memory', 'told');
  window.nativeBridge = standInPhone({ Database: database(() => startWithoutFolder('SecurityError')) });
  const memory = await openDatabase({ name: 'notes' });
  await memory.run('CREATE TABLE notes (id INTEGER PRIMARY KEY)');
  expect(await memory.run('SELECT count(*) AS count FROM notes')).toEqual([{ count: 0 }]);

  // A reason other than a refusal must reach the caller instead of leading to a database in
  // memory.
  window.nativeBridge = standInPhone({ Database: database(() => startWithoutFolder('UnknownError')) });
  await expect(openDatabase({ name: 'notes' })).rejects.toMatchObject({ message: 'No folder' });
});

test('every call fails if the database can not be started, even later ones', async () => {
  const broken = database(() => new Worker('data:text/plain,', { type: 'module' }));
  const failure = { message: expect.stringContaining("can't be started") };
  // The first call is already waiting when the worker's error arrives. The second meets the stored
  // failure.
  await expect(broken?.transaction?.('notes', [])).rejects.toMatchObject(failure);
  await expect(broken?.transaction?.('notes', [])).rejects.toMatchObject(failure);
});
