import { expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import type { InnerListView } from '../list/inner-list-view';
import { exportSelected } from './export-selected';

test.each([
  ['says that the records could not be loaded', 500, 'failed', true],
  ['leaves it to the app to tell that the session has ended', 401, 'invalid_grant', false],
])('%s', async (_what, status, error, isShown) => {
  const network = startApp();
  Object.assign(app, { network: { type: 'wifi' }, router: { login: vi.fn() } });
  Object.assign(app, { overlayManager: { show: vi.fn(), hide: vi.fn() } });
  const list = { displayFields: [{ name: 'amount' }], getFullFieldList: () => [], trigger: vi.fn() };
  const selected = app.data.createBeanCollection('Opportunities', [{ id: 'o1' }]);
  selected.fields = ['id'];
  const end = exportSelected(list as unknown as InnerListView, selected);
  await network.answer('Opportunities?', { error }, status);
  await end;
  const keys = vi.mocked(app.alert.show).mock.calls.map(([key]) => key);
  expect(keys.includes('export_csv_all')).toBe(isShown);
  expect(list.trigger, 'the selection stays').not.toHaveBeenCalled();
});
