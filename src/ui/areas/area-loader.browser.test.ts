import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { TarvoView } from '../tarvo-view';
import { setUpApp } from '../test-app';
import type { Area } from './area';
import { AreaLoader } from './area-loader';
import { coverWhile } from './load-patiently';

class Maps extends TarvoView {}
class QuoteList extends TarvoView {}
class OwnMaps extends TarvoView {}

const map = { baseType: 'maps-filtered-list' } as const;
const quotes = { baseType: 'list', module: 'Quotes' } as const;
const area: Area = {
  views: [
    { ...map, cmp: Maps },
    { ...quotes, cmp: QuoteList },
  ],
  templates: { './pin.hbs': () => 'pin' },
};
const load = vi.fn<() => Promise<{ default: Area }>>();
let shown: object;

beforeEach(() => {
  setUpApp();
  load.mockReset().mockResolvedValue({ default: area });
  shown = {};
  const watchShown = (before = shown) => {
    return () => shown === before;
  };
  Object.assign(app, {
    controller: { layoutManager: { watchShown } },
    dialogs: { showConfirm: vi.fn(async () => true), showAlert: vi.fn(async () => {}) },
    overlayManager: { show: vi.fn(), hide: vi.fn() },
  });
  app.areas = new AreaLoader({ test: { views: [map.baseType, quotes], load } });
});

test('knows the views of an area from the start, and gives them once it is loaded', async () => {
  const { areas, componentRegistry } = app;
  expect(componentRegistry.hasView(map)).toBe(true);
  expect(componentRegistry.hasOwnView(quotes)).toBe(true);
  expect(() => componentRegistry.getViewClass(quotes)).toThrow('"list of Quotes" comes with the area "test"');
  await expect(areas.loadViewForUser(map)).resolves.toBe(Maps);
  expect(componentRegistry.getViewClass(quotes)).toBe(QuoteList);
  expect(app.template.render('pin', {})).toBe('pin');
  await areas.loadViewForUser(quotes);
  expect(load).toHaveBeenCalledOnce();
});

test.each([
  [{ baseType: 'list', module: 'Accounts' }, true],
  [{ baseType: 'list', module: 'Quotes' }, false],
  // The module can have its own list and header.
  [{ baseType: 'selection-list', module: 'Quotes' }, false],
  [{ baseType: 'maps-filtered-list', module: 'Accounts' }, false],
])('%o can be shown immediately: %s', (place, isReady) => {
  expect(app.areas.hasLoaded([place])).toBe(isReady);
});

test('keeps the class and template of an extension when the area loads', async () => {
  app.customizationApi.register(OwnMaps, map);
  app.template.add('pin', () => 'own pin');
  await app.areas.loadViews([quotes]);
  expect(app.componentRegistry.getViewClass(map)).toBe(OwnMaps);
  expect(app.template.render('pin', {})).toBe('own pin');
});

test.each([
  ['tries again when the user wants it', true, Maps],
  ['gives up with the user', false, undefined],
])('without a connection, %s', async (_outcome, isToBeRepeated, expected) => {
  vi.spyOn(window, 'fetch').mockRejectedValueOnce(new TypeError('offline'));
  vi.mocked(app.dialogs.showConfirm).mockResolvedValue(isToBeRepeated);
  await expect(app.areas.loadViewForUser(map)).resolves.toBe(expected);
  expect(app.dialogs.showConfirm).toHaveBeenCalledWith('LBL_PART_NEEDS_CONNECTION', expect.anything());
});

test('asks for a new page when the file is gone, and does not offer to try again', async () => {
  load.mockRejectedValueOnce(new TypeError('404'));
  await expect(app.areas.loadViewForUser(map)).resolves.toBeUndefined();
  expect(app.dialogs.showAlert).toHaveBeenCalledWith('LBL_PART_NEEDS_NEW_PAGE', expect.anything());
  expect(app.dialogs.showConfirm).not.toHaveBeenCalled();
});

test.each([['works'], ['fails']])(
  'returns nothing and says nothing when the load %s after the user has left the screen',
  async (outcome) => {
    if (outcome === 'fails') load.mockRejectedValueOnce(new Error('offline'));
    const loading = app.areas.loadViewForUser(map);
    shown = {};
    await expect(loading).resolves.toBeUndefined();
    for (const show of Object.values(app.dialogs)) expect(show).not.toHaveBeenCalled();
  },
);

test('still covers the app when only one of two screens has loaded', async () => {
  const covers = new Set<string>();
  app.overlayManager.show = (key) => void covers.add(key);
  app.overlayManager.hide = (key) => void covers.delete(key);
  coverWhile(new Promise(() => {}));
  await coverWhile(Promise.resolve());
  expect(covers.size).toBe(1);
});
