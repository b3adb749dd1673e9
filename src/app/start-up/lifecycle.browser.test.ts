/*
 * Sends device events to the document and moves a fake clock to check how open screens react to a
 * pause, a new day, the Back button and a shared file. The device listeners are added once and
 * stay on the document, while the services they use are replaced before each test. Screens are
 * plain objects that count their loads, and their base type tells a list from a form.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { createConfig } from '../config/config';
import { LayoutManager } from '../screens/layout-manager';
import { openPendingFile } from './imported-files';
import { listenToDevice, watchDay } from './lifecycle';

/** Creates a screen that counts how often it loads its data. */
function createLayout(baseType: string) {
  return {
    context: { resetLoadFlag() {} },
    loadData: vi.fn(),
    // No new day by default, so that only the time in the background can cause a load.
    updateDates: () => false,
    onAppPause() {},
    onAppResume: vi.fn(),
    getDefinition: () => ({ baseType }),
    _components: [],
  };
}

/**
 * Puts the details on the event object itself, so a handler receives them mixed with the event's
 * own members.
 */
const tell = (name: string, details = {}) => document.dispatchEvent(Object.assign(new Event(name), details));

beforeAll(listenToDevice);

beforeEach(() => {
  // The fake clock also covers Date, so advancing it lengthens the pause without real waiting.
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockImplementation(() => {});
  Object.assign(app, {
    activeComponents: { closeAll() {} },
    acl: { hasAccess: () => true },
    alert: { dismissAlerts() {} },
    api: { isAuthenticated: () => true },
    config: createConfig(),
    controller: {
      handleBackButton: vi.fn(),
      layoutManager: new LayoutManager(),
      openFromOutside: vi.fn(),
    },
    isSynced: true,
    mapsApps: { updateAvailableMapsApps: async () => {} },
    metadata: { getModule: () => ({}) },
    overlayManager: { isActiveGlobal: () => false },
    router: { buildRoute: (...segments: string[]) => segments.join('/') },
    setupBuddyManager: { isActive: () => false },
    tarvo: { timePaused: 0 },
  });
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// The limit lies between the two rows: 29 seconds keep the list as it is, 31 load it once.
test.each([
  { seconds: 29, loads: 0 },
  { seconds: 31, loads: 1 },
])('reloads a list $loads times after $seconds seconds in the background, but never a form', async (row) => {
  const [list, form] = [createLayout('list'), createLayout('edit')];
  app.controller.layoutManager.getLayouts = vi.fn().mockReturnValue([list, form]);
  tell('pause');
  vi.advanceTimersByTime(row.seconds * 1000);
  tell('resume');
  // Loads are counted only after the form has heard of the return. Right after the event, a zero
  // could just mean that the handler wasn't done.
  await expect.poll(() => form.onAppResume).toHaveBeenCalledOnce();
  expect([list.loadData.mock.calls.length, form.loadData.mock.calls.length]).toEqual([row.loads, 0]);
});

test('an app that stays open reloads a list once on the next day, but never a form', () => {
  const [list, form] = [createLayout('list'), createLayout('edit')];
  // The day changes once, at the first check. Later checks within the three minutes answer false
  // and must not load the list again.
  for (const layout of [list, form])
    layout.updateDates = vi.fn().mockReturnValueOnce(true).mockReturnValue(false);
  app.controller.layoutManager.getLayouts = vi.fn().mockReturnValue([list, form]);
  watchDay();
  vi.advanceTimersByTime(180_000);
  expect([list.loadData.mock.calls.length, form.loadData.mock.calls.length]).toEqual([1, 0]);
});

test("closes the keyboard on the device's Back button, which does nothing while the whole app is covered", () => {
  const input = document.body.appendChild(document.createElement('input'));
  input.focus();
  tell('backbutton');
  // The body is the active element when nothing has the focus.
  expect(document.activeElement).toBe(document.body);
  input.focus();
  app.overlayManager.isActiveGlobal = () => true;
  tell('backbutton');
  expect(document.activeElement).toBe(input);
  // Two presses give one call: the first closes the keyboard and is still passed on, the second is
  // dropped.
  expect(app.controller.handleBackButton).toHaveBeenCalledOnce();
  input.remove();
});

test('keeps a file from another app until the user can work with it', () => {
  const file = { fileUrl: 'file:///offer.pdf', filename: 'offer.pdf' };
  app.isSynced = false;
  tell('onFileImportEvent', file);
  expect(app.controller.openFromOutside).not.toHaveBeenCalled();
  app.isSynced = true;
  // Takes the file that was kept when the event came. The data must equal the file alone, without
  // the other members of the event.
  openPendingFile();
  expect(app.controller.openFromOutside).toHaveBeenCalledWith(
    expect.objectContaining({ url: 'Notes/create', data: file }),
  );
});
