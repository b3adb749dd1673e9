import { beforeEach, expect, test, vi } from 'vitest';
import { SyncableViewsManager } from '../../app/errors/syncable-views-manager';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import type { SyncSettings } from '../../framework/records/sync-options';
import { lastRequest } from '../../framework/records/test-app';
import { OverlayManager } from '../../ui/overlays/overlay-manager';
import { registerTemplates } from '../../ui/template-inventory';
import { setUpApp } from '../../ui/test-app';
import { RecordView } from './record-view';

beforeEach(() => {
  setUpApp();
  registerTemplates(app.template);
  Object.assign(app, {
    network: { type: 'wifi' },
    overlayManager: new OverlayManager(),
    syncableViewsManager: new SyncableViewsManager(),
  });
  app.error.isAccessError = ({ isForbidden, isGone }) => isForbidden || isGone;
});

const VALUES = { id: 'a1', name: 'Bakery', status: 'New', employees: 5, date_modified: '2026-01-01' };

function open({ link }: { link?: string } = {}): RecordView {
  const place = link ? { link, parentModule: 'Contacts', parentModelId: 'c1' } : { module: 'Accounts' };
  const context = new Context({ ...place, modelId: 'a1' }).prepare();
  context.get('model')?.set(VALUES);
  const view = app.view.createView({ name: RecordView, module: 'Accounts', context });
  view.render();
  return view;
}

test.each<[status: number, link: string | undefined, notice: string]>([
  [404, undefined, 'LBL_RECORD_NOT_FOUND'],
  [403, 'accounts', 'LBL_RECORD_NOT_FOUND'],
  [404, 'accounts', 'LBL_RELATED_RECORD_NOT_FOUND'],
  [500, undefined, ''],
])('a load that ends with %i behind the link %s shows "%s"', (status, link, notice) => {
  const view = open({ link });
  const other = { cid: 'other', receiveSyncData: vi.fn() };
  app.syncableViewsManager.registerView(other);
  const onNameChange = vi.fn();
  view.model?.on('change:name', onNameChange);
  for (const _attempt of [1, 2]) {
    view.model?.fetch();
    lastRequest().fail(status, { error: 'refused' });
  }
  expect(view.$('.box__overlay-record').text().trim()).toBe(notice);
  expect(view.model?.attributes).toEqual(notice ? { id: 'a1' } : VALUES);
  expect(onNameChange).toHaveBeenCalledTimes(notice ? 1 : 0);
  const published = other.receiveSyncData.mock.calls[0];
  expect(published).toEqual(notice ? [VALUES, expect.objectContaining({ status })] : undefined);
  view.model?.fetch();
  lastRequest().answer(VALUES);
  expect(view.$('.box__overlay-record')).toHaveLength(0);
});

test('reports a missing record again when its screen is opened again', () => {
  for (const _visit of [1, 2]) {
    const view = open();
    view.model?.fetch();
    lastRequest().fail(404, { error: 'not_found' });
    expect(view.$('.box__overlay-record')).toHaveLength(1);
    view.dispose();
  }
});

test('each view of a missing record has its own notice', () => {
  const [first, second] = [open(), open()];
  for (const view of [first, second]) {
    view.model?.fetch();
    lastRequest().fail(404, { error: 'not_found' });
    expect(view.$('.box__overlay-record')).toHaveLength(1);
  }
  second.dispose();
  expect(first.$('.box__overlay-record')).toHaveLength(1);
});

test.each<[what: string, data: Attributes | Attributes[], options: SyncSettings, changes: Attributes]>([
  ['a list with the record', [{ id: 'a2' }, { ...VALUES, name: 'Mill' }], {}, { name: 'Mill' }],
  ['another record', { id: 'a2', name: 'Mill' }, {}, {}],
  ['unchanged values', { ...VALUES }, {}, {}],
  [
    'the few fields in a search result',
    { ...VALUES, name: 'Mill', status: '', employees: 0 },
    { module_list: ['Accounts'] },
    { name: 'Mill' },
  ],
])('an update from another view with %s', (_what, data, options, changes) => {
  const view = open();
  view.receiveSyncData(data, null, options);
  expect(view.model?.attributes).toEqual({ ...VALUES, ...changes });
  expect(view._isModelUpdated).toBe(Object.keys(changes).length > 0);
});

test('two views of a record have separate related records', () => {
  const [form, card] = [open(), open()];
  const people = { records: [{ id: 'c1', _module: 'Contacts', _link: 'contacts' }] };
  form.model?.fetch();
  lastRequest().answer({ ...VALUES, date_modified: '2026-02-01', people });
  form.model?.set('people', []);
  expect(card.model?.get('people')).toHaveLength(1);
  expect(card.model?.hasChanged('people')).toBe(false);
});

test('a record that was deleted on another screen disappears from the fields that list it', () => {
  const view = open();
  const records = ['c1', 'c2'].map((id) => ({ id, _module: 'Contacts', _link: 'contacts' }));
  view.model?.set({ people: { records } }, { method: 'read' });
  app.syncableViewsManager.triggerViewSync(undefined, { id: 'c1' }, undefined, { method: 'delete' });
  const people = view.model?.getRecords('people');
  expect(people?.pluck('id')).toEqual(['c2']);
  // It isn't a change to save with the record.
  expect(people?.hasDelta()).toBe(false);
});
