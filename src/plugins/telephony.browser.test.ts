/*
 * Drives one real `Telephony` through fake services with two kinds of input: call states passed to
 * `callStateChanged`, and pause, resume and visibility events on the document. The started call
 * stays in the settings store between these steps, and an offer to log it shows up as a call of
 * `showConfirm`. The tests share that instance and `app`, so `beforeEach` puts back the services
 * and an empty store, with an iOS phone as the starting point.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { Interruptions } from '../app/screens/interruptions';
import { listenToDevice } from '../app/start-up/lifecycle';
import { SettingsStore } from '../app/stores/settings-store';
import { app } from '../framework/app';
import type { CallOrigin } from './call-origin';
import { Telephony } from './telephony';

/** The contact's name was erased, so it is missing here. */
const contact: CallOrigin = {
  parentModule: 'Contacts',
  parentModelId: 'c1',
  parentModelName: '',
  link: 'calls',
};
/**
 * Settles the open question. It is set only once `showConfirm` has been called, so wait for the
 * offer before using it.
 */
let answer: (isYes: boolean) => void;
const showConfirm = vi.fn();

beforeAll(() => {
  listenToDevice();
  app.augment('telephony', new Telephony());
});

beforeEach(() => {
  const cache = new Map<string, unknown>();
  showConfirm.mockReset().mockImplementation(
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  );
  Object.assign(app, {
    acl: { hasAccess: () => true },
    api: { isAuthenticated: () => true },
    cache: {
      get: (key: string) => cache.get(key),
      set: (key: string, value: unknown) => cache.set(key, value),
    },
    controller: { layoutManager: { onAppPause() {}, onAppResume() {} }, openFromOutside: vi.fn() },
    deviceServices: { _callPhone: vi.fn() },
    dialogs: { showConfirm },
    interruptions: new Interruptions(),
    isNative: true,
    isSynced: true,
    lang: { get: (key: string) => key },
    mapsApps: { updateAvailableMapsApps: async () => {} },
    metadata: { getModule: () => ({}) },
    platform: { ios: true, phone: true },
    settingsStore: new SettingsStore(),
    setupBuddyManager: { isActive: () => false },
    tarvo: { timePaused: 0 },
    user: { get: () => 'me' },
  });
});

const resume = () => document.dispatchEvent(new Event('resume'));
const leaveAndReturn = () => {
  document.dispatchEvent(new Event('pause'));
  resume();
};
const report = (...states: string[]) => {
  for (const state of states) app.telephony.callStateChanged([{ id: '7', state }]);
};

/** How often the app has offered to log a call, once it has had time to. */
async function countOffers(): Promise<number> {
  // The offer first awaits `untilFree`, so the dialog opens after the report has returned. A timer
  // lets those promise callbacks run before the count.
  await new Promise((resolve) => setTimeout(resolve));
  return showConfirm.mock.calls.length;
}

test('after a call, the app offers once to log it, and logs it if the user agrees', async () => {
  app.telephony.callPhone('555', contact);
  expect(app.deviceServices._callPhone).toHaveBeenCalledWith('555');
  report('DIALING', 'CONNECTED');
  expect(await countOffers()).toBe(0);
  report('IDLE');
  // The report of `IDLE` has already removed the stored call, so this return finds nothing to
  // offer.
  resume();
  expect(await countOffers()).toBe(1);
  expect(app.controller.openFromOutside).not.toHaveBeenCalled();
  answer(true);
  await expect.poll(() => app.controller.openFromOutside).toHaveBeenCalledOnce();
  const [request] = vi.mocked(app.controller.openFromOutside).mock.lastCall ?? [];
  // The contact's name is empty, yet `[^/]+` demands a value, so that the path keeps its pairs of
  // names and values.
  expect(request).toMatch(
    /^createCall\?direction\/Outbound\/.*\/parent_name\/[^/]+\/parent_type\/Contacts\/link\/calls$/,
  );
});

test('the app waits with the offer until the user has finished their notes', async () => {
  Object.assign(app, { drafts: { isWriting: true } });
  app.telephony.callPhone('555');
  report('DIALING', 'IDLE');
  expect(await countOffers()).toBe(0);
  // `beforeEach` doesn't reset `drafts`, so this also frees the tests that follow.
  app.drafts = undefined;
  await expect.poll(countOffers).toBe(1);
});

test('an Android phone reports the end of a call, because the user can return to the app during the call', async () => {
  Object.assign(app, { platform: { android: true, phone: true } });
  app.telephony.callPhone('555', contact);
  report('DIALING', 'CONNECTED');
  resume();
  expect(await countOffers()).toBe(0);
  report('IDLE');
  expect(await countOffers()).toBe(1);
});

test.each(['ios', 'android'])(
  'a tablet (%s) reports nothing: the call counts as over when the user returns to the app',
  async (system) => {
    Object.assign(app, { platform: { [system]: true, tablet: true } });
    app.telephony.callPhone('555');
    // The app returns from the phone's list of numbers.
    resume();
    // The call has no end yet and the app hasn't been paused since `callPhone`, so the stored call
    // is kept.
    expect(await countOffers()).toBe(0);
    leaveAndReturn();
    expect(await countOffers()).toBe(1);
  },
);

test('in a browser the call counts as over when the page is visible again', async () => {
  Object.assign(app, { isNative: false, platform: { android: true, phone: true } });
  app.telephony.callPhone('555');
  const isVisible = vi.spyOn(app.telephony, '_pageIsVisible');
  // While the page is hidden, the listener stays. The first visible event removes it and leads to
  // the offer, so the second adds nothing: the counts are 0, 1, 1.
  for (const visible of [false, true, true]) {
    isVisible.mockReturnValue(visible);
    document.dispatchEvent(new Event('visibilitychange'));
    expect(await countOffers()).toBe(Number(visible));
  }
});

test.each<[string, CallOrigin, changes: object]>([
  ['to a colleague', { parentModule: 'Employees', parentModelId: 'e1' }, {}],
  ['to the user', { parentModule: 'Users', parentModelId: 'me' }, {}],
  ['by a user who may not create calls', contact, { acl: { hasAccess: () => false } }],
  ['on a server without calls', contact, { metadata: { getModule: () => undefined } }],
])('a call %s is not logged', async (_name, origin, changes) => {
  Object.assign(app, changes);
  app.telephony.callPhone('555', origin);
  report('DIALING', 'IDLE');
  expect(await countOffers()).toBe(0);
  // The stored call is cleared before the check whether it can be logged, so a refused call isn't
  // left behind.
  expect(app.telephony.getCallLog()).toBeUndefined();
});

test('a call that never started is dropped; one that ended before the app was ready is offered later', async () => {
  app.telephony.callPhone('555');
  leaveAndReturn();
  // Without a report of `DIALING`, `started` is never set on a phone, so the call is cleared
  // without an offer.
  expect(app.telephony.getCallLog()).toBeUndefined();

  Object.assign(app, { isSynced: false });
  app.telephony.callPhone('555');
  report('DIALING', 'IDLE');
  Object.assign(app, { isSynced: true });
  // The end was stored while `isSynced` was false. `endedOn` is enough here, although no pause
  // came before this return.
  resume();
  expect(await countOffers()).toBe(1);
});
