/*
 * Extends the setup of the components and fills the global `app` with real registries, template
 * helpers and the base view, but with stubs for actions, navigation and device services. Because
 * `app` is shared, a further call replaces the values assigned here.
 */
import { vi } from 'vitest';
import { app } from '../framework/app';
import { setUpApp as setUpComponents } from '../framework/components/test-app';
import { AreaLoader } from './areas/area-loader';
import { ComponentRegistry } from './component-registry';
import { CustomizationApi } from './customization-api';
import { TarvoView } from './tarvo-view';
import { registerTemplateHelpers } from './template-helpers';

/** Sets up the app's user interface, with templates by name and small stubs for everything around it. */
export function setUpApp(templates: Record<string, string> = {}): void {
  setUpComponents(templates);
  registerTemplateHelpers();
  app.componentRegistry = new ComponentRegistry();
  // Object.assign accepts these partial stubs, while direct assignments would have to match the
  // declared types.
  Object.assign(app, {
    areas: new AreaLoader({}),
    builtInActions: {
      buildRecordActions: () => [],
      buildRightMenuActions: () => [],
      buildEditMenuActions: () => [],
    },
    controller: { navigate: vi.fn() },
    customizationApi: new CustomizationApi(),
    tutorial: { show: vi.fn() },
    deviceServices: { openUrl: vi.fn(), vibrate: vi.fn() },
    tarvo: { utils: { fileUtils: { getMultiAttachFieldsByModule: () => undefined } } },
  });
  // Needs `app.metadata` to exist already, as only single methods are replaced.
  app.metadata.getDropdownViews = () => null;
  app.metadata.getConfig = () => ({});
  app.view.TarvoView = TarvoView;
}
