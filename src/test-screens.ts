import './styles';
import { SyncAlertManager } from './app/errors/sync-alert-manager';
import { SyncableViewsManager } from './app/errors/syncable-views-manager';
import { korvelLogicPlugin } from './app/field-rules/korvel-logic-plugin';
import { Router } from './app/navigation/router';
import { Routing } from './app/navigation/routing';
import { StepRegistry } from './app/navigation/step-registry';
import { PushNotifications } from './app/push/push-notifications';
import { ActiveComponents } from './app/screens/active-components';
import { TarvoController } from './app/screens/controller';
import { createTarvo } from './app/start-up/tarvo';
import { createBucket } from './app/stores/test-bucket';
import { areas } from './areas';
import { registerViews } from './component-registrations';
import { registerFields } from './fields/field-registrations';
import type { FakeNetwork } from './framework/api/test-network';
import { app } from './framework/app';
import { AlertManager } from './framework/components/alert-manager';
import { registerHelpers } from './framework/components/helpers';
import { LiveRelativeDates } from './framework/components/live-relative-dates';
import { TemplateRegistry } from './framework/components/template-registry';
import { ViewManager } from './framework/components/view-manager';
import { ConnectorsManager } from './framework/records/connectors';
import { Network } from './plugins/network';
import { WebDeviceServices } from './plugins/web-device-services';
import { loadMetadata, startServices, type TestOptions } from './test-app';
import { AreaLoader } from './ui/areas/area-loader';
import { TarvoLayout } from './ui/layout/tarvo-layout';
import { mainMenuItemsStore } from './ui/main-menu/main-menu-items-store';
import { Dialogs } from './ui/overlays/dialogs';
import { OverlayManager } from './ui/overlays/overlay-manager';
import { webDialogs } from './ui/overlays/web-dialogs';
import { TarvoView } from './ui/tarvo-view';
import { registerTemplateHelpers } from './ui/template-helpers';
import { registerTemplates } from './ui/template-inventory';
import { Tutorial } from './ui/tutorial/tutorial';
import { builtInActions } from './views/actions/built-in-actions';
import { emailParticipants } from './views/actions/email-participants';
import * as forms from './views/forms';
import { configurableListFields } from './views/list/configurable-list-fields';
import { listItemDataProviderRegistry } from './views/list/item-data/list-item-data-provider';

const PAGE = `
  <div id="tarvo">
    <nav id="menu-left" class="hide"></nav>
    <main id="wrapper">
      <div id="content"><div class="background hide"></div></div>
      <div id="content-child"><div class="background hide"></div></div>
      <div id="content-overlay"></div>
    </main>
    <div id="right-menu"></div>
    <div id="alerts" class="alerts"></div>
    <div id="actionsheet-overlay" class="actionsheet-overlay hide"></div>
  </div>`;

/**
 * Like `startApp`, but with the screens of a phone, for tests in a browser:
 *
 *     const network = startScreens();
 *     app.controller.navigate('Accounts/a1');
 *     await network.answer('Accounts/a1', { id: 'a1', name: 'Harbour Bakery' });
 */
export function startScreens(options?: TestOptions): FakeNetwork {
  document.body.innerHTML = PAGE;
  const network = startServices(options);
  app.isNative = false;
  app.isSynced = true;
  app.augment('network', new Network(), true);
  app.augment('deviceServices', new WebDeviceServices());
  app.augment('pushNotifications', new PushNotifications());
  app.augment('connectorsManager', new ConnectorsManager());
  app.augment('view', new ViewManager());
  app.augment('template', new TemplateRegistry());
  app.augment('areas', new AreaLoader(areas));
  app.augment('tutorial', new Tutorial());
  app.augment('liveRelativeDates', new LiveRelativeDates());
  app.view.TarvoView = TarvoView;
  app.view.TarvoLayout = TarvoLayout;
  registerHelpers();
  registerTemplateHelpers();
  registerTemplates(app.template);
  registerFields();
  loadMetadata();
  registerViews(app.componentRegistry);
  // So that tests open forms at once, as users do when the app has been idle.
  app.areas.add('forms', forms);
  app.plugins.register('KorvelLogic', 'view', korvelLogicPlugin);
  app.augment('builtInActions', builtInActions);
  app.augment('emailParticipants', emailParticipants);
  app.augment('activeComponents', new ActiveComponents());
  app.augment('overlayManager', new OverlayManager());
  app.augment('dialogs', new Dialogs(webDialogs));
  app.augment('alert', new AlertManager(), true);
  app.augment('syncAlertManager', new SyncAlertManager());
  app.augment('syncableViewsManager', new SyncableViewsManager());
  app.augment('mainMenuItemsStore', mainMenuItemsStore);
  app.augment('listLayouts', configurableListFields);
  app.augment('listItemDataProviders', listItemDataProviderRegistry);
  app.augment('stepRegistry', new StepRegistry());
  app.augment('router', new Router());
  app.augment('routing', new Routing());
  app.augment('controller', new TarvoController());
  app.augment('tarvo', createTarvo());
  app.tarvo.stores.filters = createBucket();
  app.navigation.manager.init();
  app.controller.init();
  app.listLayouts.onSyncComplete();
  return network;
}
