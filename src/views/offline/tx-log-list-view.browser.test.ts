import '../../styles';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ui } from '../../app/config/ui';
import { registerViews } from '../../component-registrations';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { createDateHelper } from '../../framework/format/date-helper';
import { fillPlaceholders } from '../../framework/language/fill-placeholders';
import { Context } from '../../framework/records/context';
import { requests } from '../../framework/records/test-app';
import type { LogRow } from '../../offline/sql/log-row';
import { offline } from '../../strings/offline';
import { enterArea } from '../../ui/areas/area-loader';
import { FilteredListView } from '../list/filtered-list-view';
import { answerPage, setUpLists } from '../list/test-list';
import offlineScreens from '.';

let screen: FilteredListView;

/** The part of the device's log that the list uses. */
const log = {
  isSyncing: false,
  failure: undefined as Error | undefined,
  undo: vi.fn(async (_txId: string) => {
    if (log.failure) throw log.failure;
    return true;
  }),
};

beforeEach(async () => {
  setUpLists();
  const labels = new Map(Object.entries(offline));
  Object.assign(log, { isSyncing: false, failure: undefined });
  log.undo.mockClear();
  Object.assign(app, {
    date: createDateHelper(),
    dialogs: { showConfirm: vi.fn(async () => true), showAlert: vi.fn() },
    offline: {
      SyncActions: { UPDATE: 2 },
      storage: {
        log: { isTxRollbackAvailable: ({ _tx_uid }: { _tx_uid: string }) => _tx_uid !== 't2' },
      },
      layers: { push: { undo: log.undo } },
      syncManager: { isSyncing: () => log.isSyncing },
    },
  });
  Object.assign(app.config, { ui, modules: { ...app.config.modules, readonlyModules: [] } });
  Object.assign(app.controller, { clean: vi.fn(), goBack: vi.fn(), getScreenContextRoot: () => 'Offline' });
  Object.assign(app.lang, {
    get: (key: string, _module?: string, values = {}) => fillPlaceholders(labels.get(key) ?? key, values),
    getModuleName: (module: string) => module,
  });
  registerViews(app.componentRegistry);
  enterArea(offlineScreens);
  await open();
});
afterEach(() => screen.dispose());

const transactions = ['t1', 't2'].map((id, index) => ({
  id,
  _tx_uid: id,
  _tx_action: 2,
  _tx_bean_module: 'Accounts',
  _tx_ts: '2026-03-05T12:25:00.000Z',
  _tx_error: '422',
  _tx_error_count: index,
  bean: { name: id },
  // The first one waits for the second one.
  needed: index ? undefined : { _tx_uid: 't2', _tx_action: 2, _tx_bean_module: 'Accounts' },
}));

/** Opens the log with two changes. The second one can't be undone. */
async function open(): Promise<void> {
  const context = new Context({ module: 'TxLog' }).prepare();
  screen = app.view.createView({ name: FilteredListView, module: 'TxLog', context });
  document.body.innerHTML = '<div id="content" style="height: 600px; position: relative"></div>';
  document.querySelector('#content')?.append(screen.el);
  screen.render();
  screen.onAfterShow();
  screen.bindGlobalEvents();
  screen.loadData();
  await expect.poll(() => requests.length).toBe(1);
  answerPage(transactions);
}

function read(): string[] {
  return screen
    .$('.list-item__title')
    .get()
    .map(({ textContent }) => textContent ?? '');
}

/** Opens the menu of a change, and returns its actions. */
function openMenu(number: number): JQuery {
  const $item = screen.$('.list-item').eq(number - 1);
  $item.find('.grip').trigger('click');
  return $item.find('.context-menu__item');
}

test('shows what was done and why it was rejected, and opens a change', () => {
  expect(read()).toEqual(['Updated Accounts "t1"', 'Updated Accounts "t2"']);
  expect(screen.$('.tx-log__error').text().trim()).toBe('422');
  screen.$('.list-item').first().trigger('click');
  expect(app.controller.navigate).toHaveBeenCalledWith(expect.objectContaining({ url: 'Offline/TxLog/t1' }));
});

test.each<[what: string, isRecordOpen: boolean]>([
  ['', false],
  [' and its screen is left', true],
])('a change is undone%s', async (_what, isRecordOpen) => {
  Object.assign(app.controller.layoutManager.recordLayout, { layoutRef: isRecordOpen ? {} : null });
  openMenu(1).trigger('click');
  await expect.poll(read).toEqual(['Updated Accounts "t2"']);
  expect(log.undo).toHaveBeenLastCalledWith('t1');
  expect(app.alert.show).toHaveBeenCalledWith(
    'rollback_success',
    expect.objectContaining({ level: 'success' }),
  );
  expect(app.controller.clean).toHaveBeenCalledOnce();
  expect(app.controller.goBack).toHaveBeenCalledTimes(isRecordOpen ? 1 : 0);
});

test.each<[why: string, failure: Error, messages: string]>([
  ['the device fails', new Error('disk full'), offline.LBL_OFFLINE_ROLLBACK_FAILED],
  ['the server may have it', new HttpError({}), offline.ERR_OFFLINE_ROLLBACK_UNCLEAR],
])("keeps a change that couldn't be undone, because %s", async (_why, failure, messages) => {
  log.failure = failure;
  openMenu(1).trigger('click');
  await expect
    .poll(() => vi.mocked(app.alert.show).mock.lastCall?.[1])
    .toMatchObject({ level: 'error', messages });
  expect(app.logger.error).toHaveBeenCalledWith(expect.stringContaining(String(failure)));
  expect(read()).toHaveLength(2);
  expect(app.controller.clean).not.toHaveBeenCalled();
});

test('says so when the server had the change already', async () => {
  log.undo.mockResolvedValueOnce(false);
  openMenu(1).trigger('click');
  await expect
    .poll(() => vi.mocked(app.dialogs.showAlert).mock.lastCall)
    .toEqual([offline.LBL_OFFLINE_TRANSACTION_SYNCED]);
  expect(app.controller.clean).not.toHaveBeenCalled();
});

test("doesn't offer to undo a change where that isn't possible", () => {
  expect(openMenu(1)).toHaveLength(1);
  expect(openMenu(2)).toHaveLength(0);
});

test.each<[when: string, answer: () => boolean, warnings: number]>([
  ['the user cancels', () => false, 0],
  [
    'sending starts before the user answers',
    () => {
      log.isSyncing = true;
      return true;
    },
    1,
  ],
  [
    'the change is sent before the user answers',
    () => {
      app.events.trigger('offline:tx:delete', { txOptions: { txId: 't1' } });
      return true;
    },
    1,
  ],
])('nothing is undone when %s', async (_when, answer, warnings) => {
  const showConfirm = vi.fn(async () => answer());
  Object.assign(app.dialogs, { showConfirm });
  openMenu(1).trigger('click');
  await showConfirm.mock.results[0]?.value;
  await Promise.resolve();
  expect(app.dialogs.showAlert).toHaveBeenCalledTimes(warnings);
  expect(log.undo).not.toHaveBeenCalled();
});

test('only shows a message while changes are being sent', () => {
  log.isSyncing = true;
  openMenu(1).trigger('click');
  expect(app.dialogs.showAlert).toHaveBeenCalledWith(offline.LBL_OFFLINE_SYNC_IN_PROGRESS);
  expect(app.dialogs.showConfirm).not.toHaveBeenCalled();
});

test('removes changes as they are sent, until the list is empty', () => {
  const isEmptyShown = () => !screen.$('.no-records-found').hasClass('hide');
  for (const txId of ['t1', 'other']) app.events.trigger('offline:tx:delete', { txOptions: { txId } });
  expect([read(), isEmptyShown()]).toEqual([['Updated Accounts "t2"'], false]);
  app.events.trigger('offline:tx:delete', { txOptions: { txId: 't2' } });
  expect([read(), isEmptyShown()]).toEqual([[], true]);
});

test.each<[when: string, happen: () => void]>([
  [
    'each time the list is shown',
    () => {
      screen.onDetachFromDom();
      screen.onAfterShow();
    },
  ],
  [
    'when a change is rejected',
    () =>
      app.events.trigger('offline:tx:error', { tx: transactions[1] as unknown as LogRow, errorCode: 422 }),
  ],
  [
    'when a rejected change is to be sent again',
    () => app.events.trigger('offline:data:sync:success', undefined),
  ],
  [
    'when a change is gone that another one waits for',
    () => app.events.trigger('offline:tx:delete', { txOptions: { txId: 't2' } }),
  ],
])('the log loads again %s', async (_when, happen) => {
  happen();
  await expect.poll(() => requests.length).toBe(2);
  answerPage(transactions.slice(1));
  expect(read()).toEqual(['Updated Accounts "t2"']);
});
