/*
 * Starts the app in a real page with fake services and checks what the user sees: the first
 * screen, a notice with a retry button, or an alert over a working app. Each test begins with
 * services that start without errors and replaces those that should fail, hang or record their
 * calls. The text of the #tarvo element tells the outcomes apart, because it stays empty unless
 * the start-up puts a notice there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { EventHub } from '../../framework/event-hub';
import { MissingFileError } from '../../framework/utils/app-files';
import { createConfig } from '../config/config';
import { Interruptions } from '../screens/interruptions';
import { createTarvo } from './tarvo';

/** A service method that does nothing. */
const idle = () => vi.fn();
/**
 * Storage that opens at once. Tests spread it and replace one method, so that the start-up gets as
 * far as the step under test.
 */
const opened = { open: async () => {}, initBucket: async () => ({}) };

const TEXTS = {
  ERR_INTERNAL_ERR_MSG: 'Internal error',
  ERR_MOBILE_CONNECTION_FAILED: "Can't reach the server.",
  ERR_MOBILE_STORAGE_UNAVAILABLE: 'There is no storage.',
  LBL_PART_NEEDS_NEW_PAGE: 'Load the page again.',
  LBL_TRY_AGAIN: 'Try again',
};

/** Sets up services that start without errors. There is no sign-in and no metadata yet. */
function setUpApp(): void {
  // With isSynced false, showFirstScreen takes the path through app.start() and leaves out the
  // work that follows a sync. The fake lang.get returns its key, so alerts are recognized by keys,
  // while the start notice shows the sentences from TEXTS.
  Object.assign(app, {
    baseMetadata: { app_strings: TEXTS },
    cache: { init: idle(), get: idle(), store: undefined },
    config: createConfig(),
    controller: { setElement: idle() },
    dialogs: { showAlert: vi.fn() },
    events: new EventHub(),
    interruptions: new Interruptions(),
    isSynced: false,
    lang: { get: (key: string) => key },
    localStorageKeyValueStore: opened,
    loginManager: { getSetting: idle(), init: idle() },
    metadata: { prepare: idle() },
    navigation: { manager: { init: idle() } },
    platform: {},
    routing: { start: vi.fn() },
    settingsStore: { getSetting: idle() },
    supportedFeaturesDetector: { init: idle() },
  });
  app.augment('tarvo', createTarvo());
}

// Both the services and the page are made anew, because a notice or a replaced service from one
// test would change the result of the next.
beforeEach(() => {
  setUpApp();
  document.body.innerHTML = '<div id="tarvo"></div>';
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

afterEach(() => vi.restoreAllMocks());

const fail = () => {
  throw new Error('broken');
};
/** The app asks for public metadata before the services start. */
const answerLater = (error?: Error) => ({
  config: createConfig({ syncConfig: true }),
  metadata: { prepare: idle(), sync: (goOn: (error?: Error) => void) => setTimeout(() => goOn(error)) },
});
/**
 * The message of the cause, not that of the error itself, has to appear behind the storage text in
 * the notice.
 */
const openElsewhere = async () => {
  throw new Error("Can't open the database", { cause: { message: 'The app is open in another tab.' } });
};

test('lets the navigation choose the first screen if nothing fails', async () => {
  await app.tarvo.deviceReady();
  expect(app.routing.start).toHaveBeenCalledOnce();
  expect(document.querySelector('#tarvo')?.textContent).toBe('');
});

// Each row breaks one step. Errors without a text of their own give "Internal error", whereas
// storage, connection and missing files have their own sentences. The rows with answerLater fail
// only after a timer, so they also prove that deviceReady waits for the answer and catches late
// errors.
test.each([
  [
    'the store',
    { localStorageKeyValueStore: { open: openElsewhere } },
    'There is no storage. The app is open in another tab.',
  ],
  ['a bucket', { localStorageKeyValueStore: { ...opened, initBucket: fail } }, 'There is no storage.'],
  ['the navigation', { navigation: { manager: { init: fail } } }, 'Internal error'],
  ['the start of the services', { cache: { init: fail } }, 'Internal error'],
  ['the public metadata', answerLater(new Error('refused')), 'Internal error'],
  ['a file of the app', answerLater(new MissingFileError(true)), 'Load the page again.'],
  ['the connection', answerLater(new HttpError({ xhr: { status: 0 } })), "Can't reach the server."],
  [
    'a service that has waited for the server',
    { ...answerLater(), controller: { setElement: fail } },
    'Internal error',
  ],
  ['the first screen', { routing: { start: fail } }, 'Internal error'],
])('shows an error and a retry button when %s fails', async (_what, services, message) => {
  // Object.assign replaces whole services and doesn't merge their members, so a row must repeat
  // the members that are needed before its failure, as the bucket row does with "opened".
  Object.assign(app, services);
  // This resolves even when a step throws, because deviceReady catches the error and shows the
  // notice itself.
  await app.tarvo.deviceReady();
  const notice = document.querySelector('#tarvo [role=alert]');
  expect(notice?.querySelector('p')?.textContent).toBe(message);
  expect(notice?.querySelector('button')?.textContent).toBe('Try again');
});

test('waits for the services, and lets the phone wait, while the server is asked for public metadata', async () => {
  const heard: string[] = [];
  Object.assign(app, {
    config: createConfig({ syncConfig: true }),
    metadata: {
      prepare: idle(),
      // The callback is handed over while deviceReady still holds interruptions, so it must wait
      // until appInit has finished. The timer delays the answer, which gives a service that
      // doesn't wait the chance to be heard too early.
      sync(goOn: () => void) {
        app.interruptions.admit(() => heard.push('screen of a notification'));
        setTimeout(goOn);
      },
    },
    controller: { setElement: () => heard.push('services') },
    loginManager: { init: () => heard.push('server'), getSetting: () => void heard.push('device settings') },
    routing: { start: () => heard.push('first screen') },
  });
  await app.tarvo.deviceReady();
  await expect.poll(() => heard).toContain('screen of a notification');
  // Only the first three entries have a fixed order. The notification's screen and the first
  // screen must come after them, in either order.
  expect(heard.slice(0, 3)).toEqual(['server', 'services', 'device settings']);
  expect(heard).toContain('first screen');
});

test('says that there is no storage while it does not answer, and goes on when it does', async () => {
  vi.useFakeTimers();
  let answer = () => {};
  // Keeps the resolve function, so that the test decides when the storage answers.
  const open = () => new Promise<void>((resolve) => (answer = resolve));
  Object.assign(app, { localStorageKeyValueStore: { ...opened, open } });
  const getText = () => document.querySelector('#tarvo')?.textContent;
  // Not awaited, because it can't finish before answer() is called. No promise callback runs until
  // then either, so deviceReady must call open and set the timer for the notice before it first
  // yields. Otherwise answer would still be the empty function and the start would never end.
  const starting = app.tarvo.deviceReady();
  expect(getText()).toBe('');
  vi.advanceTimersByTime(60_000);
  expect(getText()).toContain('There is no storage.');
  answer();
  await starting;
  // restoreAllMocks doesn't bring back the real clock, so the test does so itself.
  vi.useRealTimers();
  expect(getText()).toBe('');
  expect(app.routing.start).toHaveBeenCalledOnce();
});

// The error comes from postInit, whose rejection is caught separately in deviceReady. The call log
// must still be cleared, and an alert takes the place of the start notice.
test("shows the first screen even if the device settings can't be applied", async () => {
  app.loginManager.getSetting = fail;
  const clearCallLog = vi.fn();
  Object.assign(app, { telephony: { clearCallLog } });
  await app.tarvo.deviceReady();
  expect(clearCallLog).toHaveBeenCalledOnce();
  expect(app.dialogs.showAlert).toHaveBeenCalledWith('ERR_INTERNAL_ERR_MSG', { title: 'ERR_GENERIC_TITLE' });
  expect(app.routing.start).toHaveBeenCalledOnce();
});

test('hides the progress panel and tells the user when the stored metadata is unusable', async () => {
  vi.useFakeTimers();
  Object.assign(app, {
    isSynced: true,
    migrationManager: { start: async () => fail() },
    overlayManager: { hide: vi.fn() },
  });
  await app.tarvo.onAppSyncComplete();
  // Runs the timers that the call has left behind, since they would be lost with the return to the
  // real clock.
  vi.runAllTimers();
  vi.useRealTimers();
  expect(app.dialogs.showAlert).toHaveBeenCalledWith('ERR_INTERNAL_ERR_MSG', { title: 'ERR_GENERIC_TITLE' });
  expect(app.overlayManager.hide).toHaveBeenCalledWith('app:sync', { animate: true });
});
