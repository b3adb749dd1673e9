/*
 * Checks how files attached to records wait on the device until their changes are accepted, given
 * up or undone. The tests act through `storage` as a caller would, then compare the waiting
 * changes from `listChanges`, the answers of the read methods and the files that `device` still
 * holds. Two tests cover a single file field, two the list of files of a note. `device` and
 * `storage` are shared variables that `beforeEach` fills anew, so no test depends on what another
 * one left.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { membersOf } from '../../framework/utils/members';
import type { LogRow } from '../sql/log-row';
import type { OfflineStorage } from './offline-storage';
import { createTestStorage, SERVER_TIME, type TestStorage } from './test-storage';

let device: TestStorage;
let storage: OfflineStorage;

const place = { module: 'Documents', id: 'd1', field: 'filename' };
/**
 * The content is the name itself, which gives the sizes expected below: 9 bytes for first.txt, 10
 * for second.txt.
 */
const file = (name: string) => ({ name, binary: new Blob([name]) });

beforeEach(async () => {
  device = await createTestStorage();
  ({ storage } = device);
  const records = [{ id: 'd1', document_name: 'Offer', filename: 'old.txt', date_modified: SERVER_TIME }];
  await storage.copies.saveRecords({ module: 'Documents', records });
});

/**
 * The log gives the newest change first. Reversed, the expectations read in the order in which the
 * changes were made.
 */
const listChanges = async () =>
  (await storage.log.readTransactions({ limit: 10 })).reverse().map((row) => row._tx_updated_fields);

test('only the newest file of a field waits, next to the other changes', async () => {
  await storage.changes.update('Documents', { id: 'd1', filename: 'typed.txt', description: 'Draft' });
  await storage.files.save(place, file('first.txt'));
  const { record, filename } = await storage.files.save(place, file('second.txt'));
  expect(record).toMatchObject({ filename: 'second.txt' });
  expect(filename).toMatchObject({ name: 'second.txt', fsEntry: { dir: 'offlineFiles' } });

  // The first file must be gone as soon as the second replaces it. The remaining key is what the
  // change notes under `__fsEntryfilename`.
  const [name = ''] = [...device.files.files.keys()];
  expect(device.files.files.size).toBe(1);
  expect(await listChanges()).toEqual([
    { description: { before: null, after: 'Draft', isUnknown: true } },
    {
      filename: {
        before: 'old.txt',
        after: 'second.txt',
        files: { before: { name: 'old.txt' }, after: { name: 'second.txt', size: 10 } },
        formerFiles: [{ name: 'typed.txt' }, { name: 'first.txt', size: 9 }],
      },
      __fsEntryfilename: { before: null, after: name },
    },
  ]);
  expect(await storage.files.read({ ...place, isContentRequired: true })).toMatchObject({
    filename: { name: 'second.txt', fsEntry: { binary: expect.any(Blob) } },
  });

  // The rows are read once before the loop, so resolving one doesn't disturb the iteration.
  // Afterwards neither the file nor its entry may be left.
  for (const row of await storage.log.readTransactions({ limit: 10 })) {
    await storage.log.resolve(row, { kind: 'accepted' });
  }
  expect([device.files.files.size, await storage.files.find(name)]).toEqual([0, undefined]);
});

test('removing a file or undoing its change leaves nothing behind', async () => {
  await storage.files.save(place, file('first.txt'));
  await storage.files.delete(place);
  expect(await listChanges()).toMatchObject([
    { filename: { before: 'old.txt', after: '', formerFiles: [{ name: 'first.txt' }] } },
  ]);
  // The file goes at once, although the change that empties the field still waits.
  expect(device.files.files.size).toBe(0);

  await storage.files.save(place, file('second.txt'));
  const [row] = await storage.log.readTransactions({ limit: 1 });
  // The deletion and the new file share one change, so undoing it leads back to old.txt and not to
  // the empty value in between.
  await storage.log.rollbackTransaction(row?._tx_uid ?? '');
  expect(await storage.records.read('Documents', 'd1')).toMatchObject({ filename: 'old.txt' });
  expect([await listChanges(), device.files.files.size]).toEqual([[], 0]);
});

test('files uploaded before their note are added to it, and are deleted when the note loses them', async () => {
  const ahead = { module: 'Notes', id: 'temp', field: 'filename' };
  const attachments = [];
  for (const name of ['a.png', 'b.txt']) {
    const { record } = await storage.files.save(ahead, file(name));
    const { id, ...values } = membersOf(record);
    // The note refers to an uploaded file by `filename_guid`; `listAttachments` turns that into
    // the id of the list's entry.
    attachments.push({ ...values, filename_guid: id });
  }
  const note = await storage.changes.create('Notes', {
    name: 'Photos',
    attachments: { create: attachments },
  });
  const { attachment_list } = await storage.files.read({ module: 'Notes', id: note.id });
  expect(attachment_list).toMatchObject({ records: [{ name: 'a.png', isImage: true }, { name: 'b.txt' }] });

  // A form that is given up leaves a file behind. It is deleted after a week.
  await storage.files.save(ahead, file('c.txt'));
  // Eight days in milliseconds, so just past the week. Only `Date` is faked, because the storage's
  // asynchronous work may need real timers.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 691_200_000 });
  onTestFinished(() => void vi.useRealTimers());

  const [{ filename_guid }] = attachments as [{ filename_guid: string }];
  await storage.changes.update('Notes', { id: note.id, attachments: { delete: [filename_guid] } });
  // Of three files only b.txt stays: a.png was removed from the note, and c.txt is too old. b.txt
  // is even older, but belongs to a note.
  expect(device.files.files.size).toBe(1);
  // One row for the note, one for its current files.
  expect(await listChanges()).toMatchObject([
    { name: { after: 'Photos' } },
    { attachment_list: { before: null, after: { records: [{ name: 'b.txt' }] } } },
  ]);
});

// The table is built before `beforeEach` has run, so each `finish` must be a function that looks
// up `storage` only when called.
test.each<[end: string, shown: string[], finish: (row: LogRow) => Promise<unknown>]>([
  ['is accepted', ['b.txt'], (row) => storage.log.resolve(row, { kind: 'accepted' })],
  ['comes too late', ['b.txt'], (row) => storage.log.resolve(row, { kind: 'gone' })],
  ['is undone', ['a.txt', 'b.txt'], (row) => storage.log.rollbackTransaction(row._tx_uid)],
])(
  'a note no longer lists an attached note whose deletion waits, and when it %s lists %j',
  async (...row) => {
    const [, shown, finish] = row;
    const files = ['a.txt', 'b.txt'].map((name) => ({ id: `id of ${name}`, name, filename: name }));
    const note = { id: 'n1', name: 'Photos', attachment_list: { records: files, next_offset: -1 } };
    // The attached files are stored as records of Notes too, so that one can be deleted by its own
    // id, without a change of the note.
    await storage.copies.saveRecords({ module: 'Notes', records: [note, ...files] });
    // A single record, a list of records and the files of a record are read in different ways, and
    // all three must agree.
    const readLists = async () => {
      const answers = [
        await storage.records.read('Notes', 'n1'),
        (await storage.records.list('Notes', {})).find(({ id }) => id === 'n1'),
        await storage.files.read({ module: 'Notes', id: 'n1' }),
      ];
      const lists = answers.map((answer) => membersOf(answer?.attachment_list).records as { name: string }[]);
      return lists.map((list) => list.map(({ name }) => name));
    };

    await storage.changes.delete('Notes', 'id of a.txt');
    expect(await readLists()).toEqual([['b.txt'], ['b.txt'], ['b.txt']]);
    const [change] = await storage.log.readTransactions({ limit: 1 });
    await finish(change as LogRow);
    expect(await readLists()).toEqual([shown, shown, shown]);
  },
);
