import { expect, test } from 'vitest';
import { startApp } from '../../test-app';
import { CloudDrive } from './cloud-drive';

const owner = { module: 'Accounts', id: 'a1' };
const path = JSON.stringify([{ name: 'My files', folderId: 'root' }, { name: 'Harbour Bakery' }]);

test('copies documents into the folder of the record', async () => {
  const network = startApp();
  const copying = new CloudDrive('google').copyDocuments(owner, { module: 'Documents', id: 'd1' });
  await network.answer('CloudDrive/path', { success: true, path });
  await network.answer('list/folders', { files: [{ id: 'f1', name: 'Harbour Bakery' }] });
  const { body } = await network.next('files/syncFile');
  expect(JSON.parse(String(body))).toMatchObject({ module: 'Documents', recordId: 'd1', path: 'f1' });
  await network.answer('files/syncFile', { message: 'Copied' });
  expect(await copying).toBe('Copied');
});

test('copies nothing into the root of the drive when the record has no folder', async () => {
  const network = startApp();
  const copying = new CloudDrive('google').copyDocuments(owner);
  const failure = expect(copying).rejects.toThrow('This folder does not exist yet.');
  await network.answer('CloudDrive/path', { success: true, path });
  await network.answer('list/folders', { files: [] });
  await failure;
});

test("creates a record's missing folders on the drive that the server names", async () => {
  const network = startApp();
  const drive = new CloudDrive('onedrive');
  const finding = drive.findFolderOf(owner);
  await network.answer('CloudDrive/path', { success: true, path, driveId: 'd2' });
  await network.answer('list/folders', { files: [] });
  const creating = drive.createPath((await finding).path);
  await network.answer('list/folders', { files: [] });
  expect(JSON.parse(String((await network.next('CloudDrive/folder')).body))).toMatchObject({
    driveId: 'd2',
    parent: 'root',
  });
  await network.answer('CloudDrive/folder', { id: 'f1' });
  expect((await creating).at(-1)).toMatchObject({ folderId: 'f1', driveId: 'd2' });
});

test('lists a folder that was found by name on the drive that contains it', async () => {
  const network = startApp();
  const drive = new CloudDrive('onedrive');
  const path = [
    { name: 'My files', folderId: 'root' },
    { name: 'Offers', folderId: 'f/1' },
  ];
  const sorting = { fieldName: 'name', direction: 'asc' } as const;
  const listing = drive.loadFiles({ path, isShared: true }, sorting);
  await network.answer('CloudDrive/file/f%2F1', { id: 'f/1', driveId: 'd2' });
  expect(JSON.parse(String((await network.next('list/files')).body))).toMatchObject({
    driveId: 'd2',
    sharedWithMe: true,
  });
  await network.answer('list/files', { success: true, files: [] });
  await listing;

  // The drive is known after the first request.
  drive.loadFiles({ path, isShared: true }, sorting, 'next');
  await network.next('list/files');
});
