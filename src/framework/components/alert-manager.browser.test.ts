/*
 * Drives the alert manager on a page with an `#alerts` container and reads the outcome from the
 * DOM, where the newest alert comes first. Timers are fake, so an alert closes by itself only when
 * a test advances the clock. The address and the offline flag outlive a test and are reset after
 * each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import { AlertManager, type AlertOptions } from './alert-manager';
import { setUpApp } from './test-app';

let alerts: AlertManager;

beforeEach(() => {
  vi.useFakeTimers();
  setUpApp();
  app.config.ui.alertAutoCloseDelay = 3000;
  document.body.innerHTML = '<div id="alerts"></div>';
  // A new manager has no alerts and no shown uids. Its container must be on the page before `init`
  // looks for it.
  alerts = new AlertManager();
  alerts.init();
});

afterEach(() => {
  vi.useRealTimers();
  location.hash = '';
  app.offlineEnabled = undefined;
});

function getTexts(): string[] {
  return [...document.querySelectorAll('#alerts .alert')].map((alert) => alert.textContent);
}

test('shows messages as text, newest first, and only the latest messages of a key', () => {
  alerts.show('sync', { title: 'Sync', messages: ['Failed: <b>', 'Try again'], level: 'error' });
  alerts.show('hint', { messages: 'Hint' });
  // Equal messages keep the existing alert, so it stays below the hint and keeps the title that
  // this call leaves out.
  alerts.show('sync', { messages: ['Failed: <b>', 'Try again'] });
  expect(getTexts()).toEqual(['Hint', 'SyncFailed: <b>Try again']);
  alerts.show('sync', { messages: 'Other' });
  expect(getTexts()).toEqual(['Other', 'Hint']);
  // Here the messages are equal too, but `forceUpdate` dismisses the alert and creates a new one,
  // which goes to the top.
  alerts.show('hint', { messages: 'Hint', forceUpdate: true });
  expect(getTexts()).toEqual(['Hint', 'Other']);
});

test('hides all other alerts while a confirmation is open', () => {
  alerts.show('hint', { messages: 'Hint' });
  alerts.show('update', { messages: 'Update', preventDismissAll: true });
  alerts.show('leave', { messages: 'Leave?', level: 'confirmation' });
  // The messages differ, yet the old alert stays: replacing it would call `dismiss`, which ends
  // the blocking.
  expect(alerts.show('update', { messages: 'Updated' })).toBeNull();
  expect(alerts.show('hint', { messages: 'Hint' })).toBeNull();
  expect(getTexts()).toEqual(['Leave?', 'Update']);
  // `dismiss` ends the blocking for whatever key it gets, so the hint appears while the
  // confirmation is still there.
  alerts.dismiss('unknown');
  alerts.show('hint', { messages: 'Hint' });
  expect(getTexts()).toEqual(['Hint', 'Leave?', 'Update']);
});

test('closes by itself, and later if it is shown again before that', () => {
  const onAutoClose = vi.fn();
  alerts.show('saved', { messages: 'Saved', autoClose: true, onAutoClose });
  vi.advanceTimersByTime(2000);
  // Restarts the timer: the alert now closes at 2000 + 3000 = 5000 ms instead of 3000, so it is
  // still there at 4000.
  alerts.show('saved', { autoClose: true, onAutoClose });
  vi.advanceTimersByTime(2000);
  expect(getTexts()).toEqual(['Saved']);
  vi.advanceTimersByTime(1000);
  expect(getTexts()).toEqual([]);
  expect(onAutoClose.mock.calls).toEqual([['saved']]);
});

test('dismissing all alerts keeps those of other levels and those that prevent it', () => {
  alerts.show('error', { messages: 'Error', level: 'error' });
  alerts.show('load', { messages: 'Loading', level: 'load' });
  alerts.show('update', { messages: 'Update', preventDismissAll: true });
  alerts.dismissAlerts();
  expect(getTexts()).toEqual(['Update', 'Loading']);
  alerts.dismissAll();
  expect(getTexts()).toEqual(['Update']);
});

// Columns: offline mode, options of the second alert, whether it appears. Uids only count offline,
// so 'lost' is repeated in row three but blocked in row four. The last two rows get past that
// block.
test.each<[boolean, AlertOptions, boolean]>([
  [false, { pageHash: 'Accounts/a1' }, true],
  [false, { pageHash: 'Accounts/a2' }, false],
  [false, { uid: 'lost' }, true],
  [true, { uid: 'lost' }, false],
  [true, { uid: 'lost', forceAlert: true }, true],
  [true, { uid: 'lost', requestOptions: { params: { skipOfflineRead: true } } }, true],
])('offline mode %s: an alert with %j is shown again: %s', (isOffline, options, isShown) => {
  location.hash = '#Accounts/a1';
  app.offlineEnabled = isOffline;
  alerts.show('first', { uid: 'lost' });
  expect(Boolean(alerts.show('second', options))).toBe(isShown);
  alerts.showAgain('lost');
  expect(alerts.show('third', { uid: 'lost' })).not.toBeNull();
});

test.each([
  ['.messages', '.messages'],
  ['.missing', '#alerts'],
])('with the setting "%s", alerts appear in %s', (alertsEl, place) => {
  document.body.insertAdjacentHTML('beforeend', '<div class="messages"></div>');
  app.config.alertsEl = alertsEl;
  // The container is looked up in `init` only, so the changed setting needs a second call.
  alerts.init();
  alerts.show('hint', { messages: 'Hint' });
  expect(document.querySelector(place)?.textContent).toBe('Hint');
});
