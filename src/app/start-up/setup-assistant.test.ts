/*
 * Walks SetupAssistant through its steps with fakes for the parts of the app that it uses. A fake
 * step doesn't draw anything: it adds an entry with its callback to `screens`, and the test calls
 * that callback to finish the step. Three flags decide which steps are needed or possible. The
 * assistant continues asynchronously, so the tests poll for the next screen or for the final
 * callback.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { EventHub } from '../../framework/event-hub';
import { SetupAssistant } from './setup-assistant';

/** The open screens, latest last, each with the callback of its last button. */
let screens: { name: string; finish: () => void }[];
/**
 * While this is false, the caller ID step is required.
 */
let isExtensionEnabled: boolean;
/**
 * The answer to whether the local security step can be performed now; that step always counts as
 * needed here.
 */
let holdsPassword: boolean;
/**
 * While this is false, the bulk load is required.
 */
let isLoaded: boolean;

/**
 * Returns the function that the assistant calls to open a step, so `finish` is the assistant's own
 * callback.
 */
const show = (name: string) => (finish: () => void) => screens.push({ name, finish });
const getShown = () => screens.map(({ name }) => name);

/** Closes the current screen and lets the assistant continue. */
async function finishScreen(): Promise<void> {
  // The entry stays in the list, so `screens` is also the history of what was shown.
  screens.at(-1)?.finish();
  await Promise.resolve();
}

beforeEach(() => {
  screens = [];
  isExtensionEnabled = false;
  holdsPassword = true;
  isLoaded = false;
  // Keeps the assistant's record within one test, where several assistants can share it as if the
  // app had restarted.
  const settings = new Map<string, unknown>();
  Object.assign(app, {
    bulkLoader: { isRequired: () => !isLoaded, setupBulkLoad: show('bulk load') },
    callerIdSetup: {
      checkCallerId: async () => {},
      isRequired: () => !isExtensionEnabled,
      setup: show('caller id'),
    },
    controller: { disposeDynamic: vi.fn() },
    events: new EventHub(),
    config: { setupBuddyEnabled: true, offline: { bulkLoad: { setupOnStartEnabled: true } } },
    localSecurityManager: {
      isStepNeeded: () => true,
      canPerformStep: () => holdsPassword,
      showSetupView: show('finger'),
      cleanupStep: vi.fn(),
    },
    loginManager: {
      getSetting: (name: string) => settings.get(name),
      setSetting: (name: string, value: unknown) => settings.set(name, value),
      removeSetting: (name: string) => settings.delete(name),
    },
  });
});

test('shows each step once per sign-in', async () => {
  const assistant = new SetupAssistant();
  const done = vi.fn();
  assistant.show(done);
  for (const name of ['caller id', 'finger', 'bulk load']) {
    await expect.poll(() => getShown().at(-1)).toBe(name);
    expect([assistant.isActive(), done.mock.calls.length]).toEqual([true, 0]);
    // Has to change before the screen finishes, as the load would otherwise still be required
    // afterwards.
    if (name === 'bulk load') isLoaded = true;
    await finishScreen();
  }
  await expect.poll(() => done).toHaveBeenCalledOnce();
  expect(assistant.isActive()).toBe(false);
  // The bulk load has no entry here, although it counts as completed below.
  expect(app.loginManager.getSetting('setupBuddy')).toEqual({
    viewed: { callerId: true, localSecurity: true },
  });
  expect(assistant.isSetupBuddyItemCompleted('bulkLoad')).toBe(true);

  // Calls back a second time without a new screen, so the count stays at three.
  assistant.show(done);
  await expect.poll(() => done).toHaveBeenCalledTimes(2);
  expect(screens).toHaveLength(3);
});

test('asks only for the download again when the app has ended before the answer was stored', async () => {
  const done = vi.fn();
  new SetupAssistant().showLast(done);
  await expect.poll(getShown).toEqual(['bulk load']);
  isLoaded = true;
  // A new assistant with the same settings acts as the restarted app. The first one's screen was
  // never finished, so the single call of `done` comes from the second.
  new SetupAssistant().showLast(done);
  await expect.poll(() => done).toHaveBeenCalledOnce();
  expect(screens).toHaveLength(1);
});

test("repeats a step that isn't possible yet, but never one that isn't needed", async () => {
  const assistant = new SetupAssistant();
  const done = vi.fn();
  isExtensionEnabled = true;
  holdsPassword = false;
  isLoaded = true;
  assistant.show(done);
  await expect.poll(() => done).toHaveBeenCalled();
  expect(screens).toEqual([]);
  // The caller ID step isn't needed and is recorded as viewed. The security step is needed but
  // impossible without the password, so it stays unrecorded and can be offered later.
  expect(app.loginManager.getSetting('setupBuddy')).toEqual({ viewed: { callerId: true } });
});

test('lets the user leave a step through a link, and offers the step again later', async () => {
  const assistant = new SetupAssistant();
  const done = vi.fn();
  assistant.show(done);
  await expect.poll(getShown).toEqual(['caller id']);
  // A change to a dynamic view leaves the assistant active, whereas the change to Contacts below
  // ends it, without showing the remaining steps.
  app.events.trigger('app:view:change', { isDynamic: true });
  await Promise.resolve();
  expect(assistant.isActive()).toBe(true);
  app.events.trigger('app:view:change', { module: 'Contacts' });
  await expect.poll(() => done).toHaveBeenCalledOnce();
  expect([assistant.isActive(), assistant.isSetupBuddyItemCompleted('callerId')]).toEqual([false, false]);
  expect(getShown()).toEqual(['caller id']);
});

test('stays at the same step when the app resumes, unless the user has completed it elsewhere', async () => {
  const assistant = new SetupAssistant();
  const [first, second, third] = [vi.fn(), vi.fn(), vi.fn()];
  assistant.show(first);
  await expect.poll(getShown).toEqual(['caller id']);
  await assistant.resume(second);
  expect(getShown()).toEqual(['caller id']);

  // The step on the screen is no longer required, so resuming moves on to the next one.
  isExtensionEnabled = true;
  await assistant.resume(third);
  await expect.poll(() => getShown()).toEqual(['caller id', 'finger']);
  // A late callback from the screen that was left must not skip a step: the bulk load still
  // follows only after "finger" has finished.
  screens[0]?.finish();
  await finishScreen();
  await expect.poll(() => getShown()).toEqual(['caller id', 'finger', 'bulk load']);
  await finishScreen();
  await expect.poll(() => third).toHaveBeenCalledOnce();
  // Each resume replaces the callback, so the latest one alone is called at the end.
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([0, 0]);
});

test('continues at once when the assistant is disabled', () => {
  app.config.setupBuddyEnabled = false;
  const assistant = new SetupAssistant();
  const done = vi.fn();
  assistant.show(done);
  // Nothing is awaited before this check, so `show` has to call back before it returns.
  expect([done.mock.calls.length, assistant.isActive()]).toEqual([1, false]);
});
