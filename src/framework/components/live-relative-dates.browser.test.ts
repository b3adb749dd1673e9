/*
 * Checks the tracker on a detached element under a fake clock that starts two minutes after the
 * element's date. Time passes only when a test advances it, so the expected texts are exact.
 */
import $ from 'jquery';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import { createDateHelper } from '../format/date-helper';
import { LiveRelativeDates } from './live-relative-dates';

let dates: LiveRelativeDates;
let element: HTMLElement;

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-01T12:00:00Z') });
  Object.assign(app, { date: createDateHelper() });
  dates = new LiveRelativeDates();
  element = document.createElement('time');
  element.setAttribute('datetime', '2026-03-01T11:58:00Z');
});

afterEach(() => {
  vi.useRealTimers();
});

test('updates the text while the element is tracked, and then stops its timer', () => {
  dates.add([element]);
  expect(element.textContent).toBe('2 minutes ago');
  vi.advanceTimersByTime(60_000);
  expect(element.textContent).toBe('3 minutes ago');
  dates.destroy([element]);
  // `destroy` leaves the pending timeout in place. It fires once more here, finds no elements and
  // sets no successor, hence the count of zero.
  vi.advanceTimersByTime(60_000);
  expect(element.textContent).toBe('3 minutes ago');
  expect(vi.getTimerCount()).toBe(0);
  dates.add([element]);
  expect(element.textContent).toBe('4 minutes ago');
});

test('a handler can keep the old text, and the date can be in another data entry', () => {
  element.dataset.changed = '2026-03-01T10:00:00Z';
  // The first text, at 12:00, passes. At 13:00 the handler rejects "3 hours ago".
  $(element).on('change.liveRelativeDate', (event, _old, text) => {
    if (text === '3 hours ago') event.preventDefault();
  });
  dates.add([element], { date: 'changed' });
  vi.advanceTimersByTime(60 * 60_000);
  expect(element.textContent).toBe('2 hours ago');
});
