import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { setDashboard, startDashlets } from '../test-dashboard';

let network: FakeNetwork;

beforeEach(async () => {
  network = startDashlets();
  setDashboard([{ id: 'x', view: { type: 'cloud-drive', label: 'Drive' } }]);
  app.controller.navigate('Dashboards/d1/x');
  await network.answer('CloudDrive/path', { success: true, path: [{ name: 'My files', folderId: 'root' }] });
  await answerFiles([folder('Offers'), folder('Prices')]);
});

const folder = (name: string) => ({ id: name, name, isFolder: true, driveId: 'd1' });
const answerFiles = (files: object[]) => network.answer('list/files', { success: true, files });
const tap = (name: string) => page.getByRole('button', { name, exact: true }).click();
const see = (name: string) => expect.element(page.getByRole('button', { name, exact: true })).toBeVisible();

test('drops the late response for a folder that the user has left', async () => {
  await tap('Offers');
  const late = await network.next('list/files');
  network.sent.length = 0;
  await tap('My files');
  await answerFiles([folder('Offers'), folder('Prices')]);
  await see('Prices');
  await late.answer({ success: true, files: [{ id: 'f', name: 'Offer.txt' }] });
  await see('Prices');
  await expect.element(page.getByText('Offer.txt')).not.toBeInTheDocument();
});

test('loads more files when the user reaches the end, in rows that extensions can change', async () => {
  const provider = app.listItemDataProviders.storage['cloud-drive-item'];
  if (provider) onTestFinished(() => app.listItemDataProviders.add(provider));
  app.customizationApi.registerListItemDataProvider({
    name: 'cloud-drive-item',
    parent: 'cloud-drive-item',
    prepareItemData: (file, view) => ({
      ...provider?.prepareItemData(file, view),
      title: `Offer ${file.id}`,
    }),
  });
  await tap('Offers');
  const files = Array.from({ length: 40 }, (_, index) => ({ id: `${index}`, name: `${index}.txt` }));
  await network.answer('list/files', { success: true, files, nextPageToken: 'p2' });
  await see('Offer 39');
  // The next frame tells the scroller about the new rows.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  document.querySelector('.cloud-drive')?.closest('.scroll')?.scrollTo(0, 10_000);
  const { body, answer } = await network.next('list/files');
  expect(JSON.parse(String(body))).toMatchObject({ nextPageToken: 'p2' });
  await answer({ success: true, files: [{ id: '40', name: '40.txt' }] });
  await see('Offer 40');
});

test('deletes a file by the path of its folder, and creates a new folder there', async () => {
  await tap('Prices');
  await answerFiles([{ id: 'f', name: '<i>2026.txt' }]);
  await tap('Actions: <i>2026.txt');
  await tap('Delete');
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  const deletion = await network.next('CloudDrive/delete');
  const path = [{ name: 'My files' }, { name: 'Prices' }, { name: '<i>2026.txt' }];
  expect(JSON.parse(String(deletion.body))).toMatchObject({ fileId: 'f', folderPath: path });
  await deletion.answer({ success: true });
  await answerFiles([]);
  await tap('Create a folder');
  await page.getByRole('textbox').fill(' 2027 ');
  await tap('OK');
  const creation = await network.next('CloudDrive/folder');
  expect(JSON.parse(String(creation.body))).toMatchObject({ parent: 'Prices', name: '2027' });
  await creation.answer({ id: 'n' });
  await answerFiles([folder('2027')]);
  await see('2027');
});

test("turns a file into a document of the dashboard's own module, which the list of documents then has", async () => {
  app.controller.navigate('Documents');
  await network.answer('/Documents?', { records: [{ id: 'd1', name: 'Price list' }], next_offset: -1 });
  await expect.element(page.getByText('Price list')).toBeVisible();
  app.controller.goBack();
  await tap('Prices');
  await answerFiles([{ id: 'f', name: '2026.txt' }]);
  await tap('Actions: 2026.txt');
  await tap('Create a document');
  const { body, answer } = await network.next('CloudDrive/createKorvelDocument');
  expect(JSON.parse(String(body))).toMatchObject({ fileId: 'f', recordModule: 'Dashboards', recordId: 'd1' });
  await answer({ success: true });
  app.controller.navigate('Documents');
  await network.next('/Documents?');
});

test("the phone's viewer gets a downloaded file by the name of its copy, never by that of another folder", async () => {
  const saveFile = vi.fn(async () => ({ name: '.._store.db' }));
  Object.assign(app, { isNative: true, localFileStore: { saveFile } });
  const openDoc = vi.spyOn(app.deviceServices, 'openDoc').mockResolvedValue();
  await tap('Prices');
  await answerFiles([{ id: 'f', name: '../store.db' }]);
  await tap('Actions: ../store.db');
  await tap('Download');
  await network.answer('CloudDrive/download', { success: true, content: btoa('Two ovens') });
  const file = expect.objectContaining({ filename: '.._store.db', deleteOnClose: true });
  await expect.poll(() => openDoc.mock.lastCall).toEqual([[{ '../store.db': file }]]);
});

test('a second tap does not create a second folder, and the list reloads after a failure', async () => {
  const button = page.getByRole('button', { name: 'Create a folder' }).element();
  // The first tap covers the button with a mask, but a keyboard can still reach it.
  const create = () => button.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  create();
  create();
  await page.getByRole('textbox').fill('2027');
  await tap('OK');
  await expect.element(page.getByText('Saving...')).toBeVisible();
  create();
  await network.answer('CloudDrive/folder', {}, 500);
  await answerFiles([folder('2027')]);
  await see('2027');
  await expect.element(page.getByText('Failed to create a folder. Internal error (500)')).toBeVisible();
  expect(document.querySelector('[role=dialog]')).toBeNull();
});

/** Returns the spy that opens the file chooser, where the user takes a file at once. */
function chooseFile() {
  const transfer = new DataTransfer();
  transfer.items.add(new File(['Two ovens'], 'Plan.txt'));
  return vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (
    this: HTMLInputElement,
  ) {
    this.files = transfer.files;
    this.dispatchEvent(new Event('change'));
  });
}

test('the file chooser opens while the folder still loads, and the file goes to the drive of the folder', async () => {
  await tap('Offers');
  await answerFiles([{ ...folder('2026'), driveId: undefined }]);
  await tap('2026');
  const search = await network.next('CloudDrive/file/2026');
  const open = chooseFile();
  await tap('Upload a file');
  expect(open).toHaveBeenCalledOnce();
  await search.answer({ success: true, driveId: 'd2' });
  await answerFiles([]);
  const { body } = await network.next('CloudDrive/file?');
  expect(Object.fromEntries(body as FormData)).toMatchObject({ parentId: '2026', driveId: 'd2' });
});

test('shows the file after an upload whose response was lost', async () => {
  chooseFile();
  await tap('Upload a file');
  await (await network.next('CloudDrive/file')).fail('error');
  await answerFiles([{ id: 'f', name: 'Plan.txt' }]);
  await see('Plan.txt');
  await expect.element(page.getByText('Failed to upload a file.')).toBeVisible();
  expect(document.querySelector('[role=dialog]')).toBeNull();
});

test('a failed upload can be repeated until the folder has the file', async () => {
  chooseFile();
  await tap('Upload a file');
  await network.answer('CloudDrive/file', {}, 500);
  await answerFiles([]);
  await expect.element(page.getByRole('dialog')).toHaveTextContent('Internal error (500)');
  await tap('Try again');
  await (await network.next('CloudDrive/file')).fail('error');
  await (await network.next('list/files')).fail('error');
  await page.getByRole('dialog').getByRole('button', { name: 'Try again' }).click();
  await answerFiles([{ id: 'f', name: 'Plan.txt' }]);
  await see('Plan.txt');
  expect(document.querySelector('[role=dialog]')).toBeNull();
});

test('offers the actions that extensions add for files', async () => {
  const send = vi.fn();
  const types = ['cloud-drive-context-menu'];
  app.customizationApi.registerRecordAction({
    name: 'send',
    label: 'Send to the printer',
    types,
    handler: send,
  });
  await tap('Actions: Prices');
  await tap('Send to the printer');
  const file = expect.objectContaining({
    id: 'Prices',
    attributes: expect.objectContaining({ isFolder: true }),
  });
  expect(send).toHaveBeenCalledExactlyOnceWith(expect.anything(), file);
});
