import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { EventHub } from '../../framework/event-hub';
import { SetupAssistant } from './setup-assistant';

/** The screens on show, the latest last, each with what its last button does. */
let screens: { name: string; finish: () => void }[];
let isExtensionEnabled: boolean;
let holdsPassword: boolean;
let isLoaded: boolean;

const show = (name: string) => (finish: () => void) => screens.push({ name, finish });
const getShown = () => screens.map(({ name }) => name);

/** Closes the screen on show and lets the assistant go on. */
async function finishScreen(): Promise<void> {
  screens.at(-1)?.finish();
  await Promise.resolve();
}

beforeEach(() => {
  screens = [];
  isExtensionEnabled = false;
  holdsPassword = true;
  isLoaded = false;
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

test('a new user sees each step once for a sign-in', async () => {
  const assistant = new SetupAssistant();
  const done = vi.fn();
  assistant.show(done);
  for (const name of ['caller id', 'finger', 'bulk load']) {
    await expect.poll(() => getShown().at(-1)).toBe(name);
    expect([assistant.isActive(), done.mock.calls.length]).toEqual([true, 0]);
    if (name === 'bulk load') isLoaded = true;
    await finishScreen();
  }
  await expect.poll(() => done).toHaveBeenCalledOnce();
  expect(assistant.isActive()).toBe(false);
  expect(app.loginManager.getSetting('setupBuddy')).toEqual({
    viewed: { callerId: true, localSecurity: true },
  });
  expect(assistant.isSetupBuddyItemCompleted('bulkLoad')).toBe(true);

  assistant.show(done);
  await expect.poll(() => done).toHaveBeenCalledTimes(2);
  expect(screens).toHaveLength(3);
});

test('a step that is not possible now is offered at another time, one that is not needed never again', async () => {
  const assistant = new SetupAssistant();
  const done = vi.fn();
  isExtensionEnabled = true;
  holdsPassword = false;
  isLoaded = true;
  assistant.show(done);
  await expect.poll(() => done).toHaveBeenCalled();
  expect(screens).toEqual([]);
  expect(app.loginManager.getSetting('setupBuddy')).toEqual({ viewed: { callerId: true } });
});

test('a user who follows a link away from a step can go on there, and is offered the step again', async () => {
  const assistant = new SetupAssistant();
  const done = vi.fn();
  assistant.show(done);
  await expect.poll(getShown).toEqual(['caller id']);
  app.events.trigger('app:view:change', { isDynamic: true });
  await Promise.resolve();
  expect(assistant.isActive()).toBe(true);
  app.events.trigger('app:view:change', { module: 'Contacts' });
  await expect.poll(() => done).toHaveBeenCalledOnce();
  expect([assistant.isActive(), assistant.isSetupBuddyItemCompleted('callerId')]).toEqual([false, false]);
  expect(getShown()).toEqual(['caller id']);
});

test('who comes back to the app stays at the step, unless it was done elsewhere', async () => {
  const assistant = new SetupAssistant();
  const [first, second, third] = [vi.fn(), vi.fn(), vi.fn()];
  assistant.show(first);
  await expect.poll(getShown).toEqual(['caller id']);
  await assistant.resume(second);
  expect(getShown()).toEqual(['caller id']);

  isExtensionEnabled = true;
  await assistant.resume(third);
  await expect.poll(() => getShown()).toEqual(['caller id', 'finger']);
  screens[0]?.finish();
  await finishScreen();
  await expect.poll(() => getShown()).toEqual(['caller id', 'finger', 'bulk load']);
  await finishScreen();
  await expect.poll(() => third).toHaveBeenCalledOnce();
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([0, 0]);
});

test('without the assistant the app goes on at once', () => {
  app.config.setupBuddyEnabled = false;
  const assistant = new SetupAssistant();
  const done = vi.fn();
  assistant.show(done);
  expect([done.mock.calls.length, assistant.isActive()]).toEqual([1, false]);
});
