import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { AlertManager } from '../../framework/components/alert-manager';
import { setUpApp } from '../../framework/components/test-app';
import type { AppEvents } from '../../framework/event-hub';
import { lastRequest } from '../../framework/records/test-app';
import { SyncAlertManager } from './sync-alert-manager';

let isCovered: boolean;

beforeEach(() => {
  vi.useFakeTimers();
  setUpApp();
  isCovered = false;
  const cover = (value: boolean) => () => {
    isCovered = value;
  };
  document.body.innerHTML = '<div id="alerts"></div>';
  app.config.ui.alertAutoCloseDelay = 3000;
  Object.assign(app, {
    alert: new AlertManager(),
    error: { handleHttpError: vi.fn() },
    offlineEnabled: false,
    overlayManager: { show: cover(true), hide: cover(false) },
    syncAlertManager: new SyncAlertManager(),
  });
  app.alert.init();
  app.syncAlertManager.init();
});

afterEach(() => {
  vi.useRealTimers();
});

const getTexts = () => [...document.querySelectorAll('.alert')].map(({ textContent }) => textContent);
const createAccount = () => app.data.createBean('Accounts', { id: 'a1', name: 'Bakery' });

test('covers the app while it saves, then briefly confirms the save', () => {
  createAccount().save();
  expect([getTexts(), isCovered]).toEqual([['LBL_SAVING'], true]);
  lastRequest().answer({});
  expect([getTexts(), isCovered]).toEqual([['LBL_SAVED'], false]);
  createAccount().save();
  expect(getTexts()).toEqual(['LBL_SAVING']);
  vi.advanceTimersByTime(5000);
  expect(getTexts()).toEqual(['LBL_SAVING']);
  lastRequest().answer({});
  vi.advanceTimersByTime(5000);
  expect(getTexts()).toEqual([]);
});

test('says so when a change is only saved on the device, and no longer when it was sent or after the next save', () => {
  const file = { txOptions: { txId: 'file' } } as AppEvents['offline:tx:create'][0];
  createAccount().save();
  app.events.trigger('offline:tx:create', file);
  lastRequest().answer({});
  expect(getTexts()).toEqual(['LBL_MOBILE_SAVED_HERE']);
  createAccount().save();
  app.events.trigger('offline:tx:create', file);
  app.events.trigger('offline:tx:delete', file);
  lastRequest().answer({});
  expect(getTexts()).toEqual(['LBL_SAVED']);
  createAccount().save();
  lastRequest().answer({});
  expect(getTexts()).toEqual(['LBL_SAVED']);
  Object.assign(app, { network: { type: 'none' }, offlineEnabled: true });
  createAccount().save();
  lastRequest().answer({});
  expect(getTexts()).toEqual(['LBL_MOBILE_SAVED_HERE']);
});

test('shows one alert for several loads until the last one has succeeded', () => {
  app.data.createBeanCollection('Accounts').fetch();
  expect(isCovered).toBe(false);
  const first = lastRequest();
  app.data.createBeanCollection('Contacts').fetch();
  first.answer({ records: [] });
  expect(getTexts()).toEqual(['LBL_LOADING']);
  lastRequest().answer({ records: [] });
  expect(getTexts()).toEqual([]);
});

test.each(['succeeds', 'fails'])('keeps the app covered until the save is done if a load %s first', (end) => {
  createAccount().fetch();
  const load = lastRequest();
  createAccount().save();
  if (end === 'fails') load.fail(500);
  else load.answer({});
  expect([getTexts(), isCovered]).toEqual([['LBL_SAVING'], true]);
  lastRequest().answer({});
  expect([getTexts(), isCovered]).toEqual([['LBL_SAVED'], false]);
});

test.each<[string, () => void]>([
  ['fails', () => lastRequest().fail(500)],
  ['is aborted', () => lastRequest().abort()],
])('removes every running alert when a request %s', (_end, end) => {
  createAccount().fetch();
  createAccount().save();
  expect([getTexts(), isCovered]).toEqual([['LBL_SAVING', 'LBL_LOADING'], true]);
  end();
  expect([getTexts(), isCovered]).toEqual([[], false]);
});

test.each<[string, Record<string, unknown>, string[]]>([
  ['read', { backgroundSync: true }, []],
  ['read', { message: null }, []],
  ['read', { backgroundFetch: true }, ['LBL_OFFLINE_SERVER_FETCH']],
  ['update', { message: 'Sending' }, ['Sending']],
  ['create', {}, ['Own text']],
  ['delete', { relate: true }, ['LBL_UNLINKING']],
])('a %s with %j shows %j', (method, options, texts) => {
  const record = { syncLabels: { inProgress: { create: 'Own text' } } };
  app.syncAlertManager.onSyncStart(method, record, options);
  expect(getTexts()).toEqual(texts);
});

test('shows no alert for responses from the device', () => {
  app.offlineEnabled = true;
  app.syncAlertManager.onSyncStart('read', {});
  expect(getTexts()).toEqual([]);
  app.syncAlertManager.onSyncStart('read', { offlineReadDisabled: true });
  expect(getTexts()).toEqual(['LBL_LOADING']);
});

test.each([
  [undefined, ['LBL_SAVED']],
  [new Error('Refused'), []],
])('shows one alert for a batch of saves; after the failure %s it shows %j', (failure, texts) => {
  app.syncAlertManager.pause('update');
  createAccount().save();
  lastRequest().answer({});
  expect(getTexts()).toEqual(['LBL_SAVING']);
  app.syncAlertManager.resume('update', undefined, failure);
  expect(getTexts()).toEqual(texts);
});

test('removes the alert of a load that ends while a batch is being saved', () => {
  app.data.createBeanCollection('Accounts').fetch();
  app.syncAlertManager.pause('update');
  lastRequest().answer({ records: [] });
  app.syncAlertManager.resume('update');
  expect(getTexts()).toEqual(['LBL_SAVED']);
  expect(app.syncAlertManager.readInProgress).toBe(0);
});

test('shows the requested alerts for a request without a record', async () => {
  app.api.callAsync = vi.fn().mockResolvedValue({});
  const answer = app.data.syncAsync({ loader: { url: 'merge' }, alerts: { success: 'Merged' } });
  expect(getTexts()).toEqual(['LBL_LOADING']);
  await answer;
  expect(getTexts()).toEqual(['Merged']);
});
