/*
 * Runs the orientation manager in a real browser page, where viewport sizes stand for devices and
 * turns. The tests read the manager's state and the classes on the root and the body, and count
 * the change events. Fake timers let them skip the delay after a turn.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { createConfig } from '../config/config';
import { DeviceOrientationManager } from './orientation-manager';

const { documentElement: root, body } = document;
const onChange = vi.fn();

/** Starts the app on a device with this screen size. */
async function startApp(size: [width: number, height: number], deviceMode = {}) {
  // The configuration and the viewport must be set before `init`, which reads both to choose the
  // layout.
  app.config = createConfig({ deviceMode });
  await page.viewport(...size);
  const manager = new DeviceOrientationManager();
  manager.init();
  return manager;
}

beforeEach(() => {
  vi.useFakeTimers();
  Object.assign(app, { platform: { ios: false, android: true, desktop: false } });
  // Outside iOS, orientation compares the body's width and height. A body as low as its content
  // would count as landscape.
  body.style.height = '100vh';
  app.on('app:orientation:changed', onChange);
});

afterEach(() => {
  vi.useRealTimers();
  app.off('app:orientation:changed', onChange);
  onChange.mockClear();
});

const PHONE: [number, number] = [390, 844];
const LYING_PHONE: [number, number] = [844, 390];
const LYING_TABLET: [number, number] = [1024, 768];

// The mode's flags fix the orientation of tablets only, so a lying phone with `portrait` stays in
// landscape. If both are set, portrait wins. The width is that of the upright device: 844 by 390
// gives 390.
test.each([
  { size: PHONE, mode: {}, look: 'mobile', orientation: 'portrait', width: 390 },
  { size: LYING_PHONE, mode: {}, look: 'mobile', orientation: 'landscape', width: 390 },
  { size: LYING_PHONE, mode: { portrait: true }, look: 'mobile', orientation: 'landscape', width: 390 },
  { size: LYING_TABLET, mode: {}, look: 'tablet', orientation: 'landscape', width: 768 },
  {
    size: LYING_TABLET,
    mode: { portrait: true, landscape: true },
    look: 'tablet',
    orientation: 'portrait',
    width: 768,
  },
])('a $look of $size with the mode $mode is in $orientation', async (row) => {
  const screen = await startApp(row.size, row.mode);
  expect([screen.orientation, screen.width]).toEqual([row.orientation, row.width]);
  expect(root.classList.contains(row.orientation)).toBe(true);
  expect(root.classList.contains(row.orientation === 'portrait' ? 'landscape' : 'portrait')).toBe(false);
  expect([body.classList.contains('mobile'), body.classList.contains('tablet')]).toEqual([
    row.look === 'mobile',
    row.look === 'tablet',
  ]);
});

test('notifies screens of every turn, but on resume only if the orientation changed', async () => {
  const manager = await startApp(PHONE);
  // The size is unchanged, yet a turn is announced once its 1000 ms have passed.
  manager.onOrientationChange();
  expect(body.classList.contains('rotate')).toBe(true);
  vi.advanceTimersByTime(1000);
  expect(body.classList.contains('rotate')).toBe(false);
  expect(onChange).toHaveBeenCalledTimes(1);

  manager.onAppResume();
  vi.advanceTimersByTime(1000);
  expect(onChange).toHaveBeenCalledTimes(1);

  // Now the body is 844 wide and 390 high, so the resume finds landscape instead of portrait and
  // announces it.
  await page.viewport(...LYING_PHONE);
  manager.onAppResume();
  vi.advanceTimersByTime(1000);
  expect(onChange).toHaveBeenCalledTimes(2);
  expect(root.classList.contains('landscape')).toBe(true);
});
