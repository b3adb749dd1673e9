/*
 * Puts an app into the test's document and shows a screen with a single button, from which a test
 * can open a picker. The list setup runs first. Page elements, services, settings, template and
 * components follow, and the controller loads the screen last. The services live in the shared
 * `app` object, so another call replaces them together with the page.
 */
import { NavigationHistory } from '../../app/navigation/navigation-history';
import { ActiveComponents } from '../../app/screens/active-components';
import { TarvoController } from '../../app/screens/controller';
import { Interruptions } from '../../app/screens/interruptions';
import { app } from '../../framework/app';
import { compile } from '../../framework/components/test-app';
import { HeaderView } from '../../ui/header/header-view';
import { TarvoLayout } from '../../ui/layout/tarvo-layout';
import { OverlayManager } from '../../ui/overlays/overlay-manager';
import { StaticView } from '../../ui/static-view';
import { setUpLists } from '../list/test-list';
import { SelectionListView } from './selection-list-view';

/** The screen that opens the picker. */
class FormScreen extends StaticView {
  override template = 'form';
}

/** Opens a form on the page of an app with pickers. */
export function setUpPickers(): void {
  setUpLists();
  document.body.innerHTML = `
    <div id="tarvo">
      <main id="content" style="height: 600px; position: relative"><div class="background hide"></div></main>
      <section id="content-child"></section>
    </div>`;
  // This replaces whole properties, so `alert` and `api` are spread to keep their other members.
  // `getAll` returns an empty map, as if no alert were open.
  Object.assign(app, {
    activeComponents: new ActiveComponents(),
    alert: { ...app.alert, dismissAlerts() {}, getAll: () => new Map() },
    api: { ...app.api, isAuthenticated: () => true },
    controller: new TarvoController(),
    interruptions: new Interruptions(),
    isTablet: false,
    navigation: { history: new NavigationHistory(), manager: {} },
    overlayManager: new OverlayManager(),
  });
  // From here on, values are merged into existing objects, so other settings stay as they were.
  Object.assign(app.config.modules, { readonlyModules: [] });
  Object.assign(app.config.ui, { searchDelay: 20, maxAlertsPerLayout: 2 });
  Object.assign(app.lang, { getModuleName: (module: string) => module });
  // `FormScreen` refers to this template by name, so it is added before the screen is loaded.
  app.template.add('form', compile('<button>Choose</button>'));
  app.view.TarvoLayout = TarvoLayout;
  const views = {
    header: HeaderView,
    'selection-list': SelectionListView,
  };
  for (const [baseType, cmp] of Object.entries(views))
    app.componentRegistry.registerComponent({ baseType, cmp });
  app.controller.init();
  app.controller.loadScreen({ view: FormScreen, headerConfig: { enabled: false } });
}
