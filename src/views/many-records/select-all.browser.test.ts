import { expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import type { Endpoint } from '../../framework/records/sync-options';
import { lastRequest, requests } from '../../framework/records/test-app';
import { answerPage, makeAccounts, openList, setUpLists } from '../list/test-list';
import { selectAll } from './select-all';

test("loads the records from the list's own source, and leaves them unselected when that fails", async () => {
  setUpLists();
  Object.assign(app.config, { massUpdate: { fetchAllLimit: 1000 } });
  vi.mocked(app.dialogs.showActionSheet).mockImplementation(async (_labels, options) => {
    options?.onSelectCb?.(1);
  });
  const endpoint: Endpoint = (method, _list, { params }, callbacks) =>
    app.api.call(method, 'Reports/records', { ...params }, callbacks);
  const list = await openList();
  answerPage(makeAccounts(20), 20);
  list.options.getListStateParams = (settings) => ({ ...settings, endpoint });

  const selected = app.data.createBeanCollection('Accounts', makeAccounts(1));
  await selectAll(list, selected, ['email']);
  await expect.poll(() => requests.length).toBe(2);
  lastRequest().fail(500);
  expect(selected.length).toBe(1);

  await selectAll(list, selected, ['email']);
  await expect.poll(() => requests.length).toBe(3);
  expect(lastRequest().body).toMatchObject({ fields: 'id,email', max_num: 1000 });
  answerPage(makeAccounts(45));
  await expect.poll(() => selected.length).toBe(45);
  expect(list.collection.length).toBe(20);
  expect(app.alert.show).not.toHaveBeenCalledWith('selection_partial', expect.anything());

  await selectAll(list, selected, ['email']);
  await expect.poll(() => requests.length).toBe(4);
  answerPage(makeAccounts(50), 50);
  await expect.poll(() => selected.length).toBe(50);
  expect(app.alert.show).toHaveBeenCalledWith('selection_partial', expect.anything());
});
