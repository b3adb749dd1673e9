import { expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { startApp } from '../../test-app';
import type { InnerListView } from '../list/inner-list-view';
import { multiSelectActions } from './multi-select-actions';

test.each([
  ['is offered', {}, {}, {}, true],
  ['is not offered if the role forbids it', { export: 'no' }, {}, {}, false],
  ['is not offered if one of the records is closed', {}, { export: 'no' }, {}, false],
  ['is not offered for what is near another record', {}, {}, { isMapsList: true }, false],
])('the export of selected records %s', (_what, ofModule, _acl, list, isOffered) => {
  startApp({ user: { acl: { Accounts: ofModule } } });
  // The user has also opened one of the records from a list of what is near.
  const records = [
    { id: 'a1', maps_distance: '2 km' },
    { id: 'a2', _acl },
  ];
  const selected = app.data.createBeanCollection('Accounts', records);
  const offered = multiSelectActions.getMultiSelectActions(list as InnerListView, selected);
  expect(offered.some(({ name }) => name === 'export-action')).toBe(isOffered);
});

test.each([
  [true, ['Mill', 'Harbour']],
  [false, ['Mill']],
])(
  'asks about selected records that the list no longer shows before it fills in a template',
  async (...row) => {
    const [isIncluded, names] = row;
    startApp({ user: { acl: { Accounts: {} } } });
    const selected = app.data.createBeanCollection('Accounts', [
      { id: 'a1', name: 'Mill' },
      { id: 'a2', name: 'Harbour' },
    ]);
    const showConfirm = vi.fn(async (_question: string) => isIncluded);
    const mergeDocument = vi.fn();
    const areas = { loadForUser: async () => ({ mergeDocument }) };
    Object.assign(app, { dialogs: { showConfirm }, areas, supportedFeatures: { docMerges: true } });
    const list = {
      getUnloadedSelection: () => ['a2'],
      trigger: (_event: string, record: TarvoBean) => selected.remove(record),
    } as unknown as InnerListView;
    const actions = multiSelectActions.getMultiSelectActions(list, selected);
    await actions.find(({ name }) => name === 'docmerges')?.handler?.(list, selected);
    expect(showConfirm.mock.lastCall?.[0]).toMatch(/\n\nHarbour$/);
    expect(mergeDocument).toHaveBeenCalledWith(selected);
    expect(selected.map((record) => record.get('name'))).toEqual(names);
  },
);
