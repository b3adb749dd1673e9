import { expect, onTestFinished, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import type { InnerListView } from '../list/inner-list-view';
import { exportSelected } from './export-selected';

test.each([
  ['says that the records could not be loaded, and why', 500, 'failed', true],
  ['leaves it to the app to tell that the session has ended', 401, 'invalid_grant', false],
])('%s', async (_what, status, error, isShown) => {
  const network = startApp();
  Object.assign(app, { network: { type: 'wifi' }, router: { login: vi.fn() } });
  Object.assign(app, { overlayManager: { show: vi.fn(), hide: vi.fn() } });
  const cause = { key: 'system_error', options: { messages: ['Internal error'] } };
  Object.assign(app.alert, { get: (key: string) => (key === cause.key ? cause : undefined) });
  const list = { displayFields: [{ name: 'amount' }], getFullFieldList: () => [], trigger: vi.fn() };
  const selected = app.data.createBeanCollection('Opportunities', [{ id: 'o1' }]);
  selected.fields = ['id'];
  const end = exportSelected(list as unknown as InnerListView, selected);
  await network.answer('Opportunities?', { error }, status);
  await end;
  const alerts = vi.mocked(app.alert.show).mock.calls.filter(([key]) => key === 'export_csv_all');
  const messages = ['Failed fetching data for selected records, please retry', 'Internal error'];
  expect(alerts.map(([, options]) => options?.messages)).toEqual(isShown ? [messages] : []);
  expect(list.trigger, 'the selection stays').not.toHaveBeenCalled();
});

test('says which records no longer exist: all, or some that the table lacks', async () => {
  const network = startApp();
  Object.assign(app, { network: { type: 'wifi' }, overlayManager: { show: vi.fn(), hide: vi.fn() } });
  const openDoc = vi.fn();
  Object.assign(app, { deviceServices: { openDoc } });
  const module = 'Opportunities';
  const list = { module, displayFields: [{ name: 'amount' }], getFullFieldList: () => [], trigger: vi.fn() };
  const selected = app.data.createBeanCollection(module, [{ id: 'o1' }, { id: 'o2' }]);
  selected.fields = ['id'];
  for (const records of [[], [{ id: 'o2', amount: 5 }]]) {
    const end = exportSelected(list as unknown as InnerListView, selected);
    await network.answer('Opportunities?', { records, next_offset: -1 });
    await end;
    expect(openDoc).toHaveBeenCalledTimes(records.length);
  }
  const texts = vi.mocked(app.alert.show).mock.calls.map(([, options]) => options?.messages);
  expect(texts).toContain('The selected records are no longer in this list.');
  expect(texts.at(-1)).toBe('Records that no longer exist and are not in the table: 1');
});

test('leaves out what a colleague has deleted from a list that still shows it, but not what the server lacks', async () => {
  const network = startApp();
  const storage = { log: { findUnsent: async () => new Set(['o3']) } };
  Object.assign(app, { network: { type: 'wifi' }, overlayManager: { show: vi.fn(), hide: vi.fn() } });
  const openDoc = vi.fn();
  Object.assign(app, { deviceServices: { openDoc }, offline: { storage } });
  onTestFinished(() => void Object.assign(app, { offline: undefined }));
  const module = 'Opportunities';
  const list = { module, displayFields: [{ name: 'name' }], trigger: vi.fn() };
  const records = ['o1', 'o2', 'o3'].map((id) => ({ id, name: id }));
  const selected = app.data.createBeanCollection(module, records);
  const readLast = async () => {
    const [[document]] = openDoc.mock.lastCall as [[{ 'Export Document': { fsEntry: Blob } }]];
    return (await document['Export Document'].fsEntry.text()).split('\n').slice(1, -1);
  };
  const exportAll = () => exportSelected(list as unknown as InnerListView, selected);
  let end = exportAll();
  await network.answer('Opportunities?', { records: [{ id: 'o1' }], next_offset: -1 });
  await end;
  expect(await readLast()).toEqual(['"o1"', '"o3"']);
  expect(app.alert.show).toHaveBeenLastCalledWith(
    'export_csv_all',
    expect.objectContaining({ messages: 'Records that no longer exist and are not in the table: 1' }),
  );

  // The list is all there is while nobody can tell.
  end = exportAll();
  await network.answer('Opportunities?', { error: 'failed' }, 500);
  await end;
  expect(await readLast()).toHaveLength(3);
  Object.assign(app, { network: { type: 'none' } });
  await exportAll();
  expect(openDoc).toHaveBeenCalledTimes(3);
  expect(list.trigger).toHaveBeenLastCalledWith('multiselect:toggle', false);
});

test('also has the changes that the server lacks, as the list shows them', async () => {
  const network = startApp();
  const log = { findUnsent: async () => new Map([['o2', new Set(['name'])]]) };
  const storage = { log, records: { read: async () => ({ id: 'o2', name: 'Ovens', next_step: null }) } };
  Object.assign(app, { network: { type: 'wifi' }, overlayManager: { show: vi.fn(), hide: vi.fn() } });
  const openDoc = vi.fn();
  Object.assign(app, { deviceServices: { openDoc }, offline: { storage } });
  onTestFinished(() => void Object.assign(app, { offline: undefined }));
  const module = 'Opportunities';
  const list = {
    module,
    displayFields: [{ name: 'name' }, { name: 'next_step' }],
    getFullFieldList: () => [],
    trigger: vi.fn(),
  };
  const selected = app.data.createBeanCollection(module, [{ id: 'o1' }, { id: 'o2' }]);
  selected.fields = ['id'];
  const end = exportSelected(list as unknown as InnerListView, selected);
  const records = ['o1', 'o2'].map((id) => ({ id, name: 'Signs', next_step: 'Call' }));
  await network.answer('Opportunities?', { records, next_offset: -1 });
  await end;
  const [[[document]]] = openDoc.mock.calls as [[[{ 'Export Document': { fsEntry: Blob } }]]];
  expect(await document['Export Document'].fsEntry.text()).toContain('"Signs","Call"\n"Ovens","Call"\n');
});

test('keeps the selection if the phone has no space for the table', async () => {
  startApp();
  const saveFile = vi.fn().mockRejectedValue(new Error('No space left'));
  Object.assign(app, { isNative: true, localFileStore: { saveFile } });
  const list = { displayFields: [], trigger: vi.fn() };
  await exportSelected(list as unknown as InnerListView, app.data.createBeanCollection('Opportunities'));
  expect(app.alert.show).toHaveBeenCalledWith(
    'export_csv_all',
    expect.objectContaining({ messages: ['Export failed'] }),
  );
  expect(list.trigger).not.toHaveBeenCalled();
});
