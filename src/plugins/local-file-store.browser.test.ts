import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fileSystem } from '../../phone/file-system';
import { standInPhone } from '../../phone/stand-in-phone';
import { app } from '../framework/app';
import { LocalFileStore } from './local-file-store';
import type { StoredFile } from './platform-calls';

const store = new LocalFileStore();
const save = (fileName: string | undefined, text: string, useCacheFolder = false) =>
  store.saveFile({ fileName, content: new Blob([text]), useCacheFolder });
const read = async (fileName: string) => new Blob([(await store.getFile({ fileName })).binary]).text();

// The bridge has to be in place before `clear`, which returns at once without one.
beforeEach(async () => {
  window.nativeBridge = standInPhone({ FileSystem: fileSystem });
  Object.assign(app, { platform: { ios: false } });
  await store.clear();
});

afterEach(() => delete window.nativeBridge);

test('a file replaces a longer one of the same name, and can be deleted', async () => {
  await save('offer.txt', 'a long offer');
  expect(await save('offer.txt', 'short')).toMatchObject({
    name: 'offer.txt',
    dir: 'offlineFiles',
    fullPath: '/data/offlineFiles/offer.txt',
  });
  expect(await read('offer.txt')).toBe('short');
  expect(await store.hasFile({ fileName: 'offer.txt' })).toBe(true);
  // The second deletion meets a file that is already gone, and the empty name is skipped before
  // the phone is called. Neither may throw.
  for (const fileName of ['offer.txt', 'offer.txt', '']) await store.deleteFile({ fileName });
  await expect(store.getFile({ fileName: 'offer.txt' })).rejects.toThrow('no file');
  expect(await store.hasFile({ fileName: 'offer.txt' })).toBe(false);
});

// In the second row, the backslash and the line break each become an underscore, and the dots stay
// because they are only part of a name. Alone, `..` would be the parent folder, so a UUID of 36
// characters replaces it, as it does for a missing name.
test.each([
  ['Q1/Q2.pdf', 'Q1_Q2.pdf'],
  ['..\\a\nb', '.._a_b'],
  ['..', expect.stringMatching(/^[\da-f-]{36}$/)],
  [undefined, expect.stringMatching(/^[\da-f-]{36}$/)],
])('the name %j does not lead to another folder', async (given, name) => {
  expect(await save(given, 'x')).toMatchObject({ name });
});

test('a clean-up keeps the named files and those of the viewer', async () => {
  for (const name of ['a', 'b', 'c']) await save(name, name);
  // This second `a` lies in the viewer's folder. The clean-up doesn't list that folder, and the
  // failing `read` below concerns the first `a`.
  await save('a', 'for the viewer', true);
  await store.clear({ filesToKeep: ['b'] });
  expect(await read('b')).toBe('b');
  await expect(read('a')).rejects.toThrow('no file');
});

test.each([
  { phone: 'Android', ios: false, left: [0, 1] },
  // There, the copies are among the files of other services.
  { phone: 'an iPhone', ios: true, left: [1, 1] },
])('the copies for the viewer can be deleted on $phone: $left stay', async ({ ios, left }) => {
  app.platform.ios = ios;
  await save('contacts.csv', 'Ann');
  const { uri } = await save('contacts.csv', 'Ann', true);
  await store.clearViewerCache();
  const folders = [uri.replace(/^file:\/\/\/data\/|\/?contacts.csv$/g, ''), 'offlineFiles'];
  const files = await Promise.all(folders.map((folder) => fileSystem?.list?.(folder)));
  expect(files.map((each) => each?.length)).toEqual(left);
});

test('a clean-up does not wait for a phone that is silent, and deletes nothing when the list comes late', async () => {
  vi.useFakeTimers();
  let answerLate = (_files: StoredFile[]) => {};
  const remove = vi.fn();
  const list = () =>
    new Promise<StoredFile[]>((resolve) => {
      answerLate = resolve;
    });
  window.nativeBridge = standInPhone({ FileSystem: { list, remove } });
  const clearing = store.clear();
  await vi.advanceTimersByTimeAsync(10_000);
  await clearing;
  // By now `clearing` has ended with an empty list, so this answer reaches a promise that nobody
  // waits for. The timers run once more to let a wrong deletion show itself.
  answerLate([{ name: 'a', uri: '', url: '', internalUri: '' }]);
  await vi.runAllTimersAsync();
  expect(remove).not.toHaveBeenCalled();
  vi.useRealTimers();
});

test('in a plain web page, files are not stored and no error is reported', async () => {
  delete window.nativeBridge;
  expect(await save('a', 'x')).toMatchObject({ dir: 'offlineFiles', fullPath: expect.any(String) });
  await store.deleteFile({ fileName: 'a' });
  await store.clear();
});
