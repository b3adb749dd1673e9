/*
 * Checks how the user's order of the menu entries is merged with what the server and extensions
 * offer now. Calling startApp a second time acts as a restart: the services are new, and only the
 * cached strings carry over. A test typically starts the app, saves an order with arrange, starts
 * again with other modules or entries, and compares the resulting list.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { SettingsStore } from '../../app/stores/settings-store';
import { app } from '../../framework/app';
import { CustomizationApi } from '../customization-api';
import { mainMenuItemsStore } from './main-menu-items-store';

/** The stored values that survive a restart. */
const cached = new Map<string, string>();

function startApp(modules: string): void {
  const names = modules.split(' ');
  Object.assign(app, {
    cache: {
      // Values go through JSON as in real storage, so functions are lost: a saved handler can't
      // come back from here. A missing key gives undefined.
      get: (key: string) => JSON.parse(cached.get(key) ?? 'null') ?? undefined,
      set: (key: string, value: unknown) => cached.set(key, JSON.stringify(value)),
    },
    customizationApi: new CustomizationApi(),
    lang: { getModuleName: (module: string) => `All ${module}` },
    metadata: { getModuleNames: () => names },
    settingsStore: new SettingsStore(),
  });
}

const getRoutes = () =>
  mainMenuItemsStore
    .getMenuItems()
    .map(({ route }) => route)
    .join(' ');

/** Saves the current entries in another order. */
function arrange(routes: string): void {
  const items = mainMenuItemsStore.getMenuItems();
  // Modules are found by route, and extension entries without a route of their own by label. A
  // name that matches nothing is skipped, and entries that aren't named are not saved.
  const find = (route: string) => items.filter((item) => item.route === route || item.label === route);
  mainMenuItemsStore.saveItems(routes.split(' ').flatMap(find));
}

beforeEach(() => cached.clear());

// New modules go to the front in the server's order. With C A B saved and A X B C Y from the
// server, X and Y are new, and C A B follows. Without a saved order, onSyncComplete stores
// nothing, so the server's order stays in force.
test.each<[which: string, order: string | null, afterSync: string, expected: string]>([
  ['the server has changed its order, and the user has not set one', null, 'C B A', 'C B A'],
  ['nothing has changed', 'C A B', 'A B C', 'C A B'],
  ['there are new modules', 'C A B', 'A X B C Y', 'X Y C A B'],
  ['a module was removed', 'C A B', 'A C X', 'X C A'],
  ['all modules were replaced', 'C A B', 'X', 'X'],
])('the order of the modules after a sync when %s', (_which, order, modules, expected) => {
  startApp('A B C');
  if (order) arrange(order);
  startApp(modules);
  mainMenuItemsStore.onSyncComplete();
  expect(getRoutes()).toBe(expected);
});

test('sorts entries of extensions by rank, and finds them again by their label', () => {
  const first = vi.fn();
  const second = vi.fn();
  startApp('A B');
  app.customizationApi.registerMainMenuItem({ label: 'Scan', rank: 5, handler: first });
  // Modules have rank 10, so Scan with 5 precedes them, while this entry without a rank comes
  // last.
  app.customizationApi.registerMainMenuItem({ label: 'Gone', handler: first });
  expect(mainMenuItemsStore.getMenuItems().map(({ label }) => label)).toEqual([
    'Scan',
    'All A',
    'All B',
    'Gone',
  ]);
  arrange('B Scan Gone A');

  // Extensions have to register again after a restart. Gone doesn't, so its saved entry is
  // dropped.
  startApp('A B');
  app.customizationApi.registerMainMenuItem({ label: 'Scan', rank: 5, handler: second });
  const items = mainMenuItemsStore.getMenuItems();
  expect(items.map(({ label }) => label)).toEqual(['All B', 'Scan', 'All A']);
  expect(items[1]?.handler).toBe(second);
  // For extensions: what is stored, without the removed entry.
  const stored = mainMenuItemsStore.getStoredMenuItems();
  expect(stored?.map(({ label, handler }) => handler ?? label)).toEqual(['All B', second, 'All A']);
});

test('hides entries of extensions that are not visible now, also if the user has moved them', () => {
  let isVisible = true;
  startApp('A B');
  app.customizationApi.registerMainMenuItem({ label: 'Visits', route: 'V', isVisible: () => isVisible });
  arrange('V B A');
  expect(getRoutes()).toBe('V B A');
  // Nothing is saved after this, so the stored order still contains V; it's left out only when the
  // list is read.
  isVisible = false;
  expect(getRoutes()).toBe('B A');
});
