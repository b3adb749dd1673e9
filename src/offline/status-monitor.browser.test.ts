/*
 * Drives the status monitor through outages, refused changes and a full device, with stubs for the
 * storage, the sync and the server. A test either calls `update` itself, or starts the monitor and
 * reports finished requests with `end`, which the monitor hears through the same event as real
 * ones. The outcome is read from the app's alerts, from the published status, or from how often
 * the monitor asks the server.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { showNetworkError } from '../app/errors/error-alerts';
import { listenToHub } from '../app/start-up/hub-handlers';
import { HttpError } from '../framework/api/http-error';
import type { HttpOutcome } from '../framework/api/http-layer';
import { announce, type RequestEvent } from '../framework/api/request-events';
import { app } from '../framework/app';
import type { AppEvents } from '../framework/event-hub';
import { startScreens } from '../test-screens';
import type { OfflineLayers } from './offline-layers';
import { OfflineMode } from './offline-mode';
import { StatusMonitor } from './status-monitor';

/** The monitor of a device on which one change waits. */
function createMonitor(
  getServerTime = async () => '',
  { failedTransactions = 0, areAllContested = false, isRefused = false, isHeld = false, space = {} } = {},
): StatusMonitor {
  startScreens();
  app.augment('offline', new OfflineMode());
  app.offlineEnabled = true;
  const count = vi.fn(async () => ({ totalTransactions: 1, failedTransactions, areAllContested }));
  const layers = {
    storage: { log: { countTransactions: count }, space },
    syncManager: { isSyncing: () => false, isHeld },
    server: { getServerTime, isRefused },
  };
  const monitor = new StatusMonitor(layers as unknown as OfflineLayers);
  // `update` gives up while offline mode has no status, so an empty one is needed before the first
  // call.
  Object.assign(app.offline ?? {}, { status: {} });
  // Stopping also allows the alerts to be shown again. Otherwise an alert from one test could stay
  // silent in the next.
  onTestFinished(() => monitor.stop());
  return monitor;
}

test('one message says that there is no connection, and that the first change is saved', async () => {
  const monitor = createMonitor();
  app.network.type = 'none';
  const getAlerts = () => [...app.alert.getAll().keys()];
  const read = () => showNetworkError(new HttpError({}), undefined, { method: 'read' });

  read();
  app.syncAlertManager.onSyncStart('update');
  await monitor.update();
  // While a change is being saved, the monitor holds its alert back and tries again shortly after,
  // so the two earlier alerts are still there.
  expect(getAlerts()).toEqual(['network_error', 'DATA_UPDATING']);
  app.syncAlertManager.onSyncSuccess('update');
  // The delayed update now shows its alert, which takes the place of the success message and of
  // the network error.
  await expect.poll(getAlerts).toEqual(['offline_state']);
  app.alert.dismissAll();
  // The next outage begins with a change.
  read();
  expect(getAlerts()).toEqual([]);
});

// The monitor isn't started here. The network event and the failed request could each raise an
// alert, but together they may show one, and none in the second outage.
test('on a train, the user is told once that the network is unavailable', () => {
  createMonitor();
  listenToHub();
  const loseNetwork = () => {
    app.network.type = 'none';
    app.events.trigger('network:changed');
    showNetworkError(new HttpError({}), undefined, { method: 'read' });
    return app.alert.getAll().size;
  };
  expect(loseNetwork()).toBe(1);
  app.alert.dismissAll();
  app.network.type = 'wifi';
  app.events.trigger('network:changed');
  expect(loseNetwork()).toBe(0);
});

test('tells of each change that the server refuses, also if the same one is refused again', async () => {
  const monitor = createMonitor(undefined, { failedTransactions: 1 });
  monitor.start();
  for (const errorCode of [422, 422]) {
    // The event lifts the rule that an alert is shown once per run. Without it, the second refusal
    // would go unnoticed, because its alert has the same label.
    app.events.trigger('offline:tx:error', { errorCode } as AppEvents['offline:tx:error'][0]);
    await expect.poll(() => app.alert.getAll().has('offline_state')).toBe(true);
    app.alert.dismissAll();
    // An update without a new refusal has to stay silent.
    await monitor.update();
    expect(app.alert.getAll().has('offline_state')).toBe(false);
  }
});

test('a full device is told once, and again when the user returns, until there is room', async () => {
  const space = { isOutOfSpace: false };
  const monitor = createMonitor(undefined, { space });
  await monitor.update();
  space.isOutOfSpace = true;
  const getText = () => app.alert.get('offline_state')?.$el.text().trim();
  await monitor.update();
  expect(getText()).toContain('This device has no space left');
  app.alert.dismissAll();
  await monitor.update();
  expect(getText()).toBeUndefined();
  // A repeated error alert is shown without its `uid`, so it appears although the user has seen it
  // before.
  monitor.showStateAlert({ isRepeated: true });
  expect(getText()).toContain('This device has no space left');
  // The change still waits, but the user was told before.
  space.isOutOfSpace = false;
  await monitor.update();
  expect(getText()).toBeUndefined();
});

// One change waits in each case, and none has failed. A failed change or a full device would take
// precedence over these alerts.
test.each([
  ['the decision about a conflict', { areAllContested: true }, 'Synchronization conflict'],
  ['a server that refuses everything', { isRefused: true }, 'The server refuses all requests'],
  ['its turn after a start with a connection', {}, 'are about to be sent'],
  ['the app, which has to sync first', { isHeld: true }, 'when the app has synced'],
])(
  'does not promise that a connection is enough for a change that waits for %s',
  async (_what, state, text) => {
    await createMonitor(undefined, state).update();
    expect(app.alert.get('offline_state')?.$el.text()).toContain(text);
  },
);

const CRM = '/rest/v11_20/me';
const TIME = '/rest/v11_20/ping/whattimeisit';
const PAGE = '<h1>Welcome</h1>';

/** A request ends. */
function end(url: string, textStatus: HttpOutcome['textStatus'], responseText: string): void {
  // An empty answer stands for a request that got no response, which has the status 0.
  const status = responseText ? 200 : 0;
  // A sign-in page gets the same status and content type as an answer from the CRM, so the monitor
  // has to tell them apart by the text.
  const response = { status, responseText, getResponseHeader: () => 'application/json' };
  const detail = { request: { url }, response, textStatus };
  announce('ajaxComplete', detail as unknown as RequestEvent['detail']);
}

test.each<[who: string, url: string, textStatus: HttpOutcome['textStatus'], text: string, isLost: boolean]>([
  ['the CRM', CRM, 'success', '{}', false],
  ['the CRM, which refuses the request', CRM, 'error', '{"error":"not_authorized"}', false],
  ['the sign-in page of a Wi-Fi', CRM, 'parsererror', PAGE, true],
  ['a proxy that can not reach the CRM', CRM, 'error', PAGE, true],
  ['a map service', 'https://maps.example/search', 'success', '{}', true],
  ['nobody, because the app has canceled the request', CRM, 'abort', '', true],
])('after an outage, the first answer comes from %s', async (...[, url, textStatus, text, isLost]) => {
  const monitor = createMonitor();
  monitor.start();
  // This begins the outage. The map service and the canceled request say nothing about the CRM, so
  // after them the connection still counts as lost.
  end(CRM, 'error', '');
  end(url, textStatus, text);
  await monitor.update();
  expect(app.offline?.status?.noConnection).toBe(isLost);
});

test('the app loads what is missing after each outage, but not over and over when only a certain request fails', async () => {
  let misses = 0;
  let asked = 0;
  const monitor = createMonitor(async () => {
    asked += 1;
    misses -= 1;
    if (misses >= 0) end(TIME, 'parsererror', PAGE);
    else end(TIME, 'success', '{}');
    return '';
  });
  // The monitor checks every millisecond. This has to be set before `start`, which reads it once
  // for its timer.
  app.config.offline.monitorTimeout = 1;
  // Loading runs into the same failure again, which must not set off another round of loading.
  const load = vi.fn(() => end(CRM, 'error', ''));
  monitor.start();
  app.events.on('network:changed', load);
  end(CRM, 'error', '');
  // Another request succeeds before the monitor looks for the server.
  end(TIME, 'success', '{}');
  await expect.poll(() => asked).toBeGreaterThan(5);
  // The address had already failed, so the pause between two loads stays in force, however often
  // the server answers the monitor.
  expect(load).toHaveBeenCalledTimes(1);
  // An address that hasn't failed before counts as a new outage. It ends the pause, so the next
  // answer loads the content a second time.
  end(`${CRM}/preferences`, 'error', '');
  await expect.poll(() => load.mock.calls.length).toBe(2);
  // The next three questions get a page, as `misses` falls to 2, 1 and 0. The fourth brings it to
  // -1 and succeeds, and the content is loaded once more.
  misses = 3;
  await expect.poll(() => load.mock.calls.length).toBe(3);
});

test('a server that is out of order is asked once a minute in the end, and at once when the user returns', async () => {
  // The clock has to be replaced before the monitor starts, or its interval would run in real
  // time.
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
  });
  const ask = vi.fn(async () => {
    end(TIME, 'error', PAGE);
    return '';
  });
  const monitor = createMonitor(ask);
  monitor.start();
  end(CRM, 'error', PAGE);
  const countIn = async (seconds: number) => {
    // This forgets the earlier calls but keeps the stub's behavior, so each count covers its own
    // span of time.
    ask.mockClear();
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    return ask.mock.calls.length;
  };
  expect(await countIn(15)).toBe(3);
  // The pause doubles with each question, and has reached its limit of about a minute after this
  // wait.
  await countIn(120);
  // Up to a quarter is taken off the pause at random, so the count varies. With 50 to 60 seconds
  // between questions, ten minutes hold 12 to 10 of them.
  expect([10, 11, 12]).toContain(await countIn(600));
  ask.mockClear();
  monitor.lookAgain();
  // The question is sent within the call itself, so the clock doesn't have to move on.
  expect(ask).toHaveBeenCalledTimes(1);
});
