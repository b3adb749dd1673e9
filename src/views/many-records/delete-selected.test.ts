/*
 * Follows the deletion of selected records from the question to the user up to the messages,
 * events and stored changes that result. The dialogs are replaced by fixed replies and the server
 * by a fake network. Where a deletion goes ahead, its promise is kept and awaited only after the
 * requests are answered, because it can't finish earlier.
 */
import { expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { createTestStorage } from '../../offline/storage/test-storage';
import { startApp } from '../../test-app';
import type { InnerListView } from '../list/inner-list-view';
import { deleteSelected } from './delete-selected';

/**
 * Stands in for a list, with just the two members needed here. The ids given are those of selected
 * records that the list no longer shows.
 */
const createList = (unseen: string[] = []) =>
  ({ trigger: vi.fn(), getUnloadedSelection: () => unseen }) as unknown as InnerListView;

test('asks about the records by name, and first about those that the list no longer shows', async () => {
  startApp({ user: { acl: { Accounts: {} } } });
  // The reply is no, so nothing is sent and the same test can ask twice.
  const showConfirm = vi.fn(async (_question: string) => false);
  Object.assign(app, { dialogs: { showConfirm } });
  const ask = async (count: number) => {
    const records = Array.from({ length: count }, (_each, index) => ({
      id: `a${index}`,
      name: `Mill ${index}`,
    }));
    // The first record may not be deleted, so its name must not appear in the question.
    Object.assign(records[0] ?? {}, { _acl: { delete: 'no' } });
    await deleteSelected(createList(['a2']), app.data.createBeanCollection('Accounts', records));
    // Skips the first two lines of the question, leaving the names.
    return showConfirm.mock.lastCall?.[0].split('\n').slice(2);
  };
  expect(await ask(3)).toEqual(['Mill 2', 'Mill 1']);
  // 39 of the 40 may be deleted. Five are named, which leaves 34.
  expect(await ask(40)).toEqual(['Mill 2', 'Mill 1', 'Mill 3', 'Mill 4', 'Mill 5', 'and 34 more']);
});

test('removes deleted records from all screens, as if each had been deleted individually', async () => {
  const network = startApp();
  const dialogs = { showConfirm: async () => true };
  Object.assign(app, { dialogs, overlayManager: { show: vi.fn(), hide: vi.fn() } });
  const gone: string[] = [];
  // Collects the method and the text form of each record, so one event per record is expected, not
  // one for the whole request.
  app.events.on('data:sync:success', (method, record) => gone.push(`${method} ${record}`));
  const list = createList();
  const selected = app.data.createBeanCollection('Opportunities', [{ id: 'o1' }, { id: 'o2' }]);
  const end = deleteSelected(list, selected);
  await network.answer('MassUpdate', { status: 'done' });
  await end;
  expect(gone).toEqual(['delete bean:Opportunities/o1', 'delete bean:Opportunities/o2']);
});

test.each([
  [
    'why the server refuses',
    4,
    { error: 'locked', error_message: 'Locked' },
    422,
    ['Locked'],
    '1 could not be deleted.',
  ],
  [
    'that the server has failed',
    4,
    {},
    500,
    [['Something went wrong on the server.', 'Please try again later.']],
    '1 may have been deleted. The list shows it when it loads again.',
  ],
  // The app has already told the user.
  [
    'nothing more when the session has ended',
    1,
    { error: 'invalid_grant' },
    401,
    [],
    '1 could not be deleted.',
  ],
])('says how many records are left, and %s', async (_what, attempts, answer, status, reasons, text) => {
  const network = startApp();
  const dialogs = { showConfirm: async () => true };
  Object.assign(app, { dialogs, overlayManager: { show: vi.fn(), hide: vi.fn() } });
  const list = createList();
  const end = deleteSelected(list, app.data.createBeanCollection('Opportunities', [{ id: 'o1' }]));
  // Four attempts are the first request and three retries. A refusal is retried like a failure,
  // and only the ended session stops at once.
  for (const _attempt of Array(attempts)) await network.answer('MassUpdate', answer, status);
  // The check for remaining records fails as well, so the outcome rests on the kind of error:
  // after a 500 the record may be gone, while after a 422 or 401 it counts as kept.
  await network.answer('Opportunities?', {}, status);
  await end;
  const alerts = vi.mocked(app.alert.show).mock.calls.map(([, options]) => options);
  // Errors give the reason and are compared separately, since the number of records left comes
  // last, as a warning.
  expect(alerts.filter((alert) => alert?.level === 'error').map((alert) => alert?.messages)).toEqual(reasons);
  expect(alerts.at(-1)).toMatchObject({ level: 'warning', messages: [text] });
});

test('deletes records with waiting changes, also one that the server has refused to create', async () => {
  const { storage } = await createTestStorage();
  const network = startApp();
  const dialogs = { showConfirm: async () => true };
  Object.assign(app, { dialogs, overlayManager: { show: vi.fn(), hide: vi.fn() } });
  Object.assign(app, { offlineEnabled: true, offline: { storage } });
  await storage.copies.saveRecords({ module: 'Accounts', records: [{ id: 'a1', name: 'Mill' }] });
  await storage.changes.create('Accounts', { id: 'a2', name: 'Bakery' });
  // Takes the creation of a2 from the log and marks it as refused, so a2 exists on the device but
  // not on the server.
  const created = await storage.log.next();
  if (created) await storage.log.resolve(created.row, { kind: 'failed', status: 422 });
  // Leaves a change of a1 waiting, together with a link to the task t1.
  await storage.changes.update('Accounts', { id: 'a1', name: 'Windmill', tasks: { add: ['t1'] } });
  const list = createList();
  // The records have only their ids, so the deletion can't depend on loaded values.
  const remove = async (module: string, ids: string[]) => {
    const records = ids.map((id) => ({ id }));
    const end = deleteSelected(list, app.data.createBeanCollection(module, records));
    await network.answer('MassUpdate', { status: 'done' });
    await end;
  };
  // The device doesn't keep tasks, only the waiting link to this one.
  await remove('Tasks', ['t1']);
  await remove('Accounts', ['a1', 'a2']);
  expect(await storage.records.list('Accounts', {})).toEqual([]);
  const waiting = await storage.log.readTransactions({ limit: 10 });
  // a1 appears before and after t1, as its update was logged first and its deletion last. Nothing
  // is left waiting for a2, whose creation was refused.
  expect(waiting.map(({ _tx_bean_id }) => _tx_bean_id)).toEqual(['a1', 't1', 'a1']);
});
