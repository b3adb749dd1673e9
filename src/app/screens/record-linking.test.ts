import { expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { linkRecords } from './record-linking';

test.each<[what: string, ids: string[], deleted: string[], isOver: boolean, isOnShow?: boolean]>([
  ['ends when the others are linked', ['c1', 'c2', 'c3'], ['c2'], true],
  ['leaves a user alone who has gone on meanwhile', ['c1', 'c2'], ['c2'], false, false],
  ['stays open when no other is chosen', ['c1'], ['c1'], false],
  ['stays open when the account itself is gone', ['c1', 'c2'], [], false],
])('after a failed link the selection %s', async (_what, ids, deleted, isOver, isOnShow = true) => {
  const network = startApp();
  const navigate = vi.fn();
  Object.assign(app, {
    controller: { navigate, layoutManager: { noteChange() {}, watchShown: () => () => isOnShow } },
    syncAlertManager: { pause: vi.fn(), resume: vi.fn() },
  });
  const contacts = ids.map((id) => app.data.createBean('Contacts', { id, last_name: id }));
  const linking = linkRecords(contacts, { parentModule: 'Accounts', parentModelId: 'a1', link: 'contacts' });
  const answer = (path: string, isFound: boolean) =>
    network.answer(path, isFound ? {} : { error: 'not_found' }, isFound ? 200 : 404);
  const isLinked = (id: string) => deleted.length > 0 && !deleted.includes(id);
  for (const id of ids) await answer(`link/contacts/${id}`, isLinked(id));
  for (const id of ids) if (!isLinked(id)) await answer(`Contacts/${id}?`, !deleted.includes(id));
  const isEachSettled = deleted.length > 0;
  expect((await linking).map(({ id }) => id).sort()).toEqual(isEachSettled ? ids : []);
  const losses = vi.mocked(app.alert.show).mock.calls.filter(([, options]) => options?.level === 'warning');
  expect([losses.map(([key]) => key), navigate.mock.calls.length]).toEqual([
    deleted.map((id) => `lost_record_${id}`),
    isOver ? 1 : 0,
  ]);
});

test('the selection says which record the user may not link, and ends if others are linked', async () => {
  const network = startApp();
  const navigate = vi.fn();
  Object.assign(app, {
    controller: { navigate, layoutManager: { noteChange() {}, watchShown: () => () => true } },
    syncAlertManager: { pause: vi.fn(), resume: vi.fn() },
  });
  const choose = async (...ids: string[]) => {
    const contacts = ids.map((id) => app.data.createBean('Contacts', { id }));
    const linking = linkRecords(contacts, {
      parentModule: 'Accounts',
      parentModelId: 'a1',
      link: 'contacts',
    });
    await network.answer('link/contacts/c1', { error: 'not_authorized' }, 403);
    if (ids.includes('c2')) await network.answer('link/contacts/c2', {});
    await network.answer('Contacts/c1?', { id: 'c1' });
    expect(await linking).toHaveLength(ids.length);
  };
  for (const [ids, ends] of [
    [['c1'], 0],
    [['c1', 'c2'], 1],
  ] as const) {
    vi.mocked(app.alert.show).mockClear();
    await choose(...ids);
    expect(app.alert.show).toHaveBeenLastCalledWith(
      'lost_record_c1',
      expect.objectContaining({ messages: expect.stringContaining('you may not link it') }),
    );
    expect(app.alert.dismiss).toHaveBeenCalledWith('not_found_error');
    expect(navigate).toHaveBeenCalledTimes(ends);
  }
});

test('the selection stays open if only some of the records were linked', async () => {
  const network = startApp();
  const navigate = vi.fn();
  Object.assign(app, {
    controller: { navigate, layoutManager: { noteChange() {}, watchShown: () => () => true } },
    syncAlertManager: { pause: vi.fn(), resume: vi.fn() },
  });
  const contacts = ['c1', 'c2'].map((id) => app.data.createBean('Contacts', { id }));
  const linking = linkRecords(contacts, { parentModule: 'Accounts', parentModelId: 'a1', link: 'contacts' });
  await network.answer('link/contacts/c1', {});
  await network.answer('link/contacts/c2', {}, 500);
  await network.answer('Contacts/c2?', { id: 'c2' });
  expect((await linking).map(({ id }) => id)).toEqual(['c1']);
  expect(navigate).not.toHaveBeenCalled();
});

test('the other records stay selected, and the user can go on, if the server does not answer for one', async () => {
  const network = startApp();
  const setBusy = vi.fn();
  Object.assign(app, {
    controller: { layoutManager: { noteChange() {}, watchShown: () => () => true } },
    syncAlertManager: { pause: vi.fn(), resume: vi.fn() },
  });
  const contacts = ['c1', 'c2'].map((id) => app.data.createBean('Contacts', { id }));
  const place = { parentModule: 'Accounts', parentModelId: 'a1', link: 'contacts' };
  const linking = linkRecords(contacts, place, { setBusy });
  await network.last('link/contacts/c1').fail('timeout');
  expect(await linking).toEqual([]);
  expect(network.sent).toHaveLength(1);
  expect(setBusy.mock.calls).toEqual([[true], [false]]);
});
