/*
 * Triggers events on a real hub and checks what the app's own listeners do with the services. The
 * listeners are registered once, while the services are replaced before each test. That works
 * because the handlers look up their services on the app object when an event comes, so each test
 * counts calls from zero.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import type { Emitter } from '../../framework/emitter';
import { EventHub } from '../../framework/event-hub';
import type { NativeMessage } from '../../plugins/native-calls';
import { Interruptions } from '../screens/interruptions';
import { listenToHub } from './hub-handlers';

// Registering again for each test would make every handler run more than once per event.
beforeAll(() => {
  app.events = new EventHub();
  listenToHub();
});

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  Object.assign(app, {
    alert: { show: vi.fn() },
    api: { isAuthenticated: () => false },
    controller: { openFromOutside: vi.fn() },
    dialogs: { showAlert: vi.fn(), showConfirm: vi.fn() },
    interruptions: new Interruptions(),
    lang: { get: (key: string) => key },
    offlineCleanUp: { cleanUp: vi.fn() },
  });
});

// The suffixed listener is added first but heard last, since the hub reaches it through its "all"
// listener. Removing it leaves the plain one, hence the single "all" for "en".
test('calls a listener for "event.suffix" after the others, and removes it separately', () => {
  const heard: unknown[] = [];
  const hub: Emitter = app.events;
  hub.on('app:locale:changed.menu', (...args: unknown[]) => heard.push('menu', ...args));
  hub.on('app:locale:changed', () => heard.push('all'));
  hub.trigger('app:locale:changed', 'de');
  hub.off('app:locale:changed.menu');
  hub.trigger('app:locale:changed', 'en');
  expect(heard).toEqual(['all', 'menu', 'de', 'all']);
});

// An empty path is falsy and opens nothing, and a target without a branch of its own is ignored.
test.each<[NativeMessage, string[]]>([
  [{ target: 'redirect', path: 'Accounts' }, ['Accounts']],
  [{ target: 'redirect', path: '' }, []],
  [{ target: 'darkModeState', value: 2 }, []],
])("handles the phone's message %o with %j", (message, addresses) => {
  app.trigger('nativeMessage', message);
  expect(vi.mocked(app.controller.openFromOutside).mock.calls.flat()).toEqual(addresses);
});

test('ignores changed dashboards while no user is signed in', async () => {
  app.events.trigger('app:dashboards:changed');
  // The handler awaits untilFree before it checks the session. Without this pause, the expectation
  // would hold merely because the handler hadn't got that far.
  await new Promise((resolve) => setTimeout(resolve));
  expect(app.dialogs.showConfirm).not.toHaveBeenCalled();
});

// Lack of space leads to a clean-up while offline mode is on, but to an alert while it is off. All
// three counts are compared, so a row also proves that the other reactions stay out.
test.each([
  ['offline_disabled', true, { alerts: 0, dialogs: 0, cleanUps: 0 }],
  ['out_of_space', true, { alerts: 0, dialogs: 0, cleanUps: 1 }],
  ['out_of_space', false, { alerts: 1, dialogs: 0, cleanUps: 0 }],
  ['storage_unavailable', true, { alerts: 0, dialogs: 1, cleanUps: 0 }],
  ['synchronization_error', true, { alerts: 1, dialogs: 0, cleanUps: 0 }],
])('handles the offline failure "%s" (while offline mode is on: %s) with %o', (code, isOn, expected) => {
  Object.assign(app, { offline: { status: isOn ? {} : null } });
  app.events.trigger('offline:failure', { code, localizedMessage: () => 'Why' });
  expect({
    alerts: vi.mocked(app.alert.show).mock.calls.length,
    dialogs: vi.mocked(app.dialogs.showAlert).mock.calls.length,
    cleanUps: vi.mocked(app.offlineCleanUp?.cleanUp)?.mock.calls.length,
  }).toEqual(expected);
});
