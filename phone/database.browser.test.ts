import { afterEach, beforeEach, expect, test } from 'vitest';
import { openDatabase, type SqlDatabase } from '../src/plugins/sql-database.ts';
import { database, startDatabaseWorker } from './database.ts';
import { standInPhone } from './stand-in-phone.ts';

const workers: Worker[] = [];
let notes: SqlDatabase;

/** Opens the database as a page does that has just been loaded. */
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
  await notes.transaction([
    { sql: 'DROP TABLE IF EXISTS notes' },
    { sql: 'CREATE TABLE notes (id INTEGER PRIMARY KEY, text TEXT)' },
    { sql: 'INSERT INTO notes (text) VALUES (?)', params: ['first'] },
    { sql: 'INSERT INTO notes (text) VALUES (?)', params: [null] },
  ]);
});

afterEach(() => {
  for (const worker of workers.splice(0)) worker.terminate();
});

test('a transaction that fails leaves no trace and tells why', async () => {
  const failing = notes.transaction([{ sql: 'DELETE FROM notes' }, { sql: 'DELETE FROM nothing' }]);
  await expect(failing).rejects.toMatchObject({ code: 5, message: expect.stringContaining('nothing') });
  expect(await notes.run('SELECT id, text FROM notes')).toEqual([
    { id: 1, text: 'first' },
    { id: 2, text: null },
  ]);
});

test('a second page is refused while the first one has the database, and nothing is lost', async () => {
  const [first] = workers;
  const { nativeBridge } = window;
  await expect(openInNewPage()).rejects.toMatchObject({ message: expect.stringContaining('another tab') });
  window.nativeBridge = nativeBridge;
  expect(await notes.run('SELECT count(*) AS count FROM notes')).toEqual([{ count: 2 }]);

  first?.terminate();
  const reopened = await openInNewPage();
  expect(await reopened.run('SELECT count(*) AS count FROM notes')).toEqual([{ count: 2 }]);
});

test('a database that cannot be started says so to every call, however late', async () => {
  const broken = database(() => new Worker('data:text/plain,', { type: 'module' }));
  const failure = { message: expect.stringContaining("can't be started") };
  await expect(broken?.transaction?.('notes', [])).rejects.toMatchObject(failure);
  await expect(broken?.transaction?.('notes', [])).rejects.toMatchObject(failure);
});
