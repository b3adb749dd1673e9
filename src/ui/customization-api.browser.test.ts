/*
 * Exercises the customization API against the shared app object, which is set up before each test.
 * Registrations go in through the API and are read back from the registries, the menu list or a
 * stubbed step registry, so the tests cover where an addition ends up as well as that it is
 * accepted.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { DashboardsManager } from '../app/dashboards/dashboards-manager';
import { app } from '../framework/app';
import { Field } from '../framework/components/field';
import { TarvoView } from './tarvo-view';
import { setUpApp } from './test-app';

beforeEach(() => setUpApp());

test('registers a dashlet, a field and a view where the app looks them up', () => {
  class Weather extends TarvoView {
    static isDashlet = true;
  }
  class Stars extends Field {}
  class Notes extends TarvoView {}
  Object.assign(app.tarvo, { dashboards: new DashboardsManager() });
  // Without a module, register() calls only registerDashlet(), so the view lookup below depends on
  // that call too.
  app.customizationApi.register(Weather, { metadataType: 'weather' });
  app.customizationApi.register(Stars, { metadataType: 'stars' });
  app.customizationApi.register(Notes, { baseType: 'list', module: 'Notes' });
  expect(app.tarvo.dashboards.getDashletTypeRegistry().get('weather')).toBe(Weather);
  expect(app.componentRegistry.findViewClass('weather')).toBe(Weather);
  expect(app.componentRegistry.getFieldClass({ baseType: 'stars' })).toBe(Stars);
  expect(app.customizationApi.getCustomFields()).toEqual(['stars']);
  expect(app.componentRegistry.getViewClass({ baseType: 'list', module: 'Notes' })).toBe(Notes);
});

test('gives a menu item without a route one of its own, and checks its visibility each time', () => {
  let isVisible = false;
  app.customizationApi.registerMainMenuItem({ label: 'Map', route: 'Maps', isVisible: true });
  // With no route, the item gets a generated UUID, whose 36 characters the pattern below matches.
  app.customizationApi.registerMainMenuItem({ label: 'Call', handler: vi.fn(), isVisible: () => isVisible });
  const getItems = () => app.customizationApi.getCustomMainMenuItems();
  // The array match also checks the length, so the hidden item must be absent.
  expect(getItems()).toMatchObject([{ label: 'Map' }]);
  isVisible = true;
  expect(getItems()[1]).toMatchObject({
    label: 'Call',
    hasHandler: true,
    route: expect.stringMatching(/.{36}/),
  });
});

test('adds routes once the navigation is ready', () => {
  const addRoutes = vi.fn();
  // The API reads this object on each call, so changing started later switches it from waiting to
  // adding at once.
  const manager = { started: false };
  Object.assign(app, { stepRegistry: { addRoutes }, navigation: { manager } });
  const [early, late] = [
    { name: 'early', steps: 'Early' },
    { name: 'late', steps: 'Late' },
  ];
  app.customizationApi.registerRoutes(early);
  expect(addRoutes).not.toHaveBeenCalled();
  // Runs the callback that registerRoutes() left waiting for this event.
  app.events.trigger('app:init', app);
  manager.started = true;
  app.customizationApi.registerRoutes(late, { isInternal: true });
  expect(addRoutes.mock.calls).toEqual([
    [early, undefined],
    [late, { isInternal: true }],
  ]);
});

test('accepts only one function that changes the configuration', () => {
  // Even a function that does nothing occupies the single slot, so the second call throws.
  app.customizationApi.setConfigOverrideFn(() => {});
  expect(() => app.customizationApi.setConfigOverrideFn(() => {})).toThrow(
    'overrideConfig function is already set.',
  );
});
