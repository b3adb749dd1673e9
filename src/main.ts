/*
 * Fills the shared `app` object through `app.augment` and, once the device is ready, hands control
 * to `app.tarvo.deviceReady`. Constructors may run in a loose order, but the statements between
 * them use `app` at once: the registrations need their registries, and the logger needs the
 * config. `hasNativeBridge()` separates the phone from the browser. Some services exist only with
 * the bridge, while others have one implementation for each side under the same name.
 */
import { PushNotifications } from './app/push/push-notifications';
import { Analytics } from './app/reporting/analytics';
import { CrashReports } from './app/reporting/crash-reports';
import './styles';
import { adaptToBrowser } from './app/config/browser-config';
import { createConfig } from './app/config/config';
import { readPageSettings } from './app/config/page-settings';
import { routeRequestsThroughProxy } from './app/device/local-proxy';
import { MapsApps } from './app/device/maps-apps';
import { DeviceOrientationManager, Orientation } from './app/device/orientation-manager';
import { SyncAlertManager } from './app/errors/sync-alert-manager';
import { SyncableViewsManager } from './app/errors/syncable-views-manager';
import { TarvoErrorService } from './app/errors/tarvo-error-service';
import { korvelLogicPlugin } from './app/field-rules/korvel-logic-plugin';
import { frameworkLogger } from './app/logger';
import { NavigationHistory } from './app/navigation/navigation-history';
import { NavigationManager } from './app/navigation/navigation-manager';
import { Router } from './app/navigation/router';
import { Routing } from './app/navigation/routing';
import { StepRegistry } from './app/navigation/step-registry';
import { ActiveComponents } from './app/screens/active-components';
import { TarvoController } from './app/screens/controller';
import { Interruptions } from './app/screens/interruptions';
import { listenToHub } from './app/start-up/hub-handlers';
import { migrations } from './app/start-up/migrations';
import { MigrationManager } from './app/start-up/migrations/migration-manager';
import { publishGlobals } from './app/start-up/native-globals';
import { SetupAssistant } from './app/start-up/setup-assistant';
import { createTarvo } from './app/start-up/tarvo';
import { LocalStorageKeyValueStore } from './app/stores/local-storage-key-value-store';
import { SettingsStore } from './app/stores/settings-store';
import { SqlKeyValueStore } from './app/stores/sql-key-value-store';
import { SupportedFeaturesDetector } from './app/supported-features';
import { TarvoLogger } from './app/tarvo-logger';
import { versionInfo } from './app/version-info';
import { areas } from './areas';
import { CallerId } from './caller-id/caller-id';
import { CallerIdSetup } from './caller-id/caller-id-setup';
import { registerViews } from './component-registrations';
import { registerFields } from './fields/field-registrations';
import { Acl } from './framework/access/acl';
import { hacks } from './framework/access/hacks';
import { User } from './framework/access/user';
import { app } from './framework/app';
import { Cache } from './framework/cache/cache';
import { CookieStore } from './framework/cache/cookie-store';
import { AlertManager } from './framework/components/alert-manager';
import { registerHelpers } from './framework/components/helpers';
import { LiveRelativeDates } from './framework/components/live-relative-dates';
import { TemplateRegistry } from './framework/components/template-registry';
import { ViewManager } from './framework/components/view-manager';
import { EventHub } from './framework/event-hub';
import { CurrencyHelper } from './framework/format/currency';
import { createDateHelper } from './framework/format/date-helper';
import { MathHelper } from './framework/format/math';
import { Language } from './framework/language/language';
import { MetadataManager } from './framework/metadata/metadata-manager';
import { Bean } from './framework/records/bean';
import { BeanCollection } from './framework/records/bean-collection';
import { ConnectorsManager } from './framework/records/connectors';
import { Context, contextFactory } from './framework/records/context';
import { ContextMetaManager } from './framework/records/context-meta';
import { DataManager } from './framework/records/data-manager';
import { EnumOptionsManager } from './framework/records/enum-options';
import { MixedBeanCollection } from './framework/records/mixed-bean-collection';
import { PluginManager } from './framework/records/plugin-manager';
import { relationshipUtils } from './framework/records/relations/relationships';
import { subpanelUtils } from './framework/records/relations/subpanels';
import { TarvoBean } from './framework/records/tarvo-bean';
import { validation } from './framework/records/validation';
import { utils } from './framework/utils/for-extensions';
import { detectPlatform } from './framework/utils/platform';
import { LocalSecurityManager } from './login/biometric/local-security-manager';
import { CookieConsent } from './login/cookie-consent';
import { LoginManager } from './login/login-manager';
import { MdmManager } from './login/mdm-manager';
import { NpsManager } from './login/rating/nps-manager';
import * as userCache from './login/user-cache';
import { OfflineMode } from './offline/offline-mode';
import { OfflineProvider } from './offline/offline-provider';
import { forwardConsole } from './plugins/console-forwarding';
import { deviceReady } from './plugins/device-ready';
import { Keychain } from './plugins/keychain';
import { LocalFileStore } from './plugins/local-file-store';
import { hasNativeBridge } from './plugins/native-bridge';
import { NativeDeviceServices } from './plugins/native-device-services';
import { Network } from './plugins/network';
import { Telephony } from './plugins/telephony';
import { WebDeviceServices } from './plugins/web-device-services';
import { startFailure } from './strings/start-failure';
import { accessibility } from './ui/accessibility';
import { AreaLoader } from './ui/areas/area-loader';
import { ComponentRegistry } from './ui/component-registry';
import { ContainerView } from './ui/container/container-view';
import { CustomizationApi } from './ui/customization-api';
import { TarvoLayout } from './ui/layout/tarvo-layout';
import { mainMenuItemsStore } from './ui/main-menu/main-menu-items-store';
import { Dialogs } from './ui/overlays/dialogs';
import { nativeDialogs } from './ui/overlays/native-dialogs';
import { OverlayManager } from './ui/overlays/overlay-manager';
import { webDialogs } from './ui/overlays/web-dialogs';
import { recordActionManager } from './ui/record-actions/record-action-manager';
import { StaticView } from './ui/static-view';
import { TarvoView } from './ui/tarvo-view';
import { registerTemplateHelpers } from './ui/template-helpers';
import { registerTemplates } from './ui/template-inventory';
import { installTouchBehaviours } from './ui/touch/install-touch-behaviours';
import { Tutorial } from './ui/tutorial/tutorial';
import { builtInActions } from './views/actions/built-in-actions';
import { emailParticipants } from './views/actions/email-participants';
import { multiSelectActions } from './views/actions/multi-select-actions';
import { configurableListFields } from './views/list/configurable-list-fields';
import { listItemDataProviderRegistry } from './views/list/item-data/list-item-data-provider';

/*
 * Creates every service of the app in start order, then starts the app. Services only access each other through `app`
 * when they are called, so creating one never requires another.
 */

// Settings, events and the log, which everything else needs
app.augment('config', createConfig(readPageSettings()));
// Has to precede the next statement, which reads `app.platform.android`.
app.augment('platform', detectPlatform(hasNativeBridge()));
// A browser gets its config adapted here, before the logger and the later services read it. With a
// native bridge, only Android forwards the console; other phones take neither branch.
if (!hasNativeBridge()) adaptToBrowser(app.config);
else if (app.platform.android) forwardConsole();
app.augment('events', new EventHub());
// Created this early, but completed later: the base classes for views are attached to it in the
// section on components.
app.augment('view', new ViewManager());
// Reads the config at this moment, so the settings for the log must be final by now.
TarvoLogger.start(app.config.logger);
app.augment('logger', frameworkLogger);
app.augment('enhancedErrorReporter', new CrashReports(), true);

// Values that survive a restart
app.augment('Cache', Cache);
// `app.Cache` is the class and `app.cache` the instance; the names differ only in case. This
// instance uses the default storage, whereas the login tests pass in a bucket of their own.
app.augment('cache', new Cache());
app.augment('cookie', new CookieStore());
app.augment('settingsStore', new SettingsStore());
// Added without asking for the native bridge, as is the next store, so both names exist in a
// browser too.
app.augment('sqlKeyValueStore', new SqlKeyValueStore());
app.augment('localStorageKeyValueStore', new LocalStorageKeyValueStore());

// The device
routeRequestsThroughProxy();
app.augment('network', new Network());
// Both classes go under one name, so callers can use `app.deviceServices` without asking where the
// app runs.
app.augment('deviceServices', hasNativeBridge() ? new NativeDeviceServices() : new WebDeviceServices());
app.augment('telephony', new Telephony());
app.augment('pushNotifications', new PushNotifications());
app.augment('mapsApps', new MapsApps());
// In a browser this line adds nothing. Code that runs there as well has to check for
// `app.keychain` before using it.
if (hasNativeBridge()) app.augment('keychain', new Keychain());
app.augment('localFileStore', new LocalFileStore());
app.augment('Orientation', Orientation);
app.augment('deviceOrientationManager', new DeviceOrientationManager());

// Offline records
const offline = new OfflineMode({ hasDatabase: hasNativeBridge() });
// Kept in a constant as well, because the provider below takes the same instance as an argument.
// In a browser `app.offline` exists too, but is told that there is no database.
app.augment('offline', offline);
// These three names are missing in a browser. The condition matches `hasDatabase` above, so a
// provider is only created for an offline mode that has a database.
if (hasNativeBridge()) {
  app.augment('offlineProvider', new OfflineProvider(offline));
  app.augment('callerId', new CallerId());
  app.augment('callerIdSetup', new CallerIdSetup());
}

// Metadata and labels
app.augment('baseMetadata', { app_strings: { ...startFailure } });
// The three lists of labels start empty. Until something fills them, the only texts set up here
// are the ones copied from `startFailure` into the base metadata.
app.augment('_app_strings', []);
app.augment('_app_list_strings', []);
app.augment('_mod_strings', []);
app.augment('supportedFeaturesDetector', new SupportedFeaturesDetector());
// The hash it returns is stored by `saveUser` beside the user. `restoreUser` compares the two at
// the next start and marks the user as incomplete if they differ.
app.augment('metadata', new MetadataManager());
app.augment('lang', new Language());

// The user
app.augment('user', new User());
// The module itself serves as the service, so there is nothing to construct; its functions keep
// their data in `app.cache` and `app.user`. The type in `Services` lists only `saveUser` and
// `restoreUser`, so other exports must be declared there before typed code can call them through
// `app`.
app.augment('userCache', userCache);
app.augment('acl', new Acl());
app.augment('hacks', hacks);
// Construction and `init` are separate steps, and this line does only the first.
app.augment('loginManager', new LoginManager());
app.augment('localSecurityManager', new LocalSecurityManager());
app.augment('analyticsPendo', new Analytics());
app.augment('mdmManager', new MdmManager());
app.augment('cookieConsent', new CookieConsent());
app.augment('npsManager', new NpsManager());

// Dates and numbers
app.augment('utils', utils);
app.augment('date', createDateHelper());
app.augment('currency', new CurrencyHelper());
app.augment('math', new MathHelper());

// Records, and their classes for extensions
app.augment('Bean', Bean);
app.augment('TarvoBean', TarvoBean);
app.augment('BeanCollection', BeanCollection);
app.augment('MixedBeanCollection', MixedBeanCollection);
app.augment('Context', Context);
// Another pair that differs only in case: `app.Context` is the class, `app.context` the factory
// from the same module.
app.augment('context', contextFactory);
app.augment('plugins', new PluginManager());
// Calls a method of the service added just above. If the two lines changed places, `app.plugins`
// would still be undefined and the start would stop with an error.
app.plugins.register('KorvelLogic', 'view', korvelLogicPlugin);
app.augment('validation', validation);
app.augment('data', new DataManager());
app.augment('subpanelUtils', subpanelUtils);
app.augment('relationshipUtils', relationshipUtils);
app.augment('contextMetaManager', new ContextMetaManager());
app.augment('enumOptionsManager', new EnumOptionsManager());
app.augment('connectorsManager', new ConnectorsManager());

// Components and templates
app.augment('template', new TemplateRegistry());
app.augment('componentRegistry', new ComponentRegistry());
app.augment('customizationApi', new CustomizationApi());
app.augment('liveRelativeDates', new LiveRelativeDates());
app.augment('accessibility', accessibility);
app.augment('tutorial', new Tutorial());
// These four are plain assignments on the existing view manager instead of services of their own,
// so extensions find the classes under `app.view`. They fail if `view` hasn't been added yet.
app.view.TarvoView = TarvoView;
app.view.TarvoLayout = TarvoLayout;
app.view.StaticView = StaticView;
app.view.ContainerView = ContainerView;
registerHelpers();
registerTemplateHelpers();
// The registry is passed as an argument and therefore read right now, so it must have been created
// above. The set-up for screen tests makes the same call, followed by the fields.
registerTemplates(app.template);
registerFields();
// Needs `app.componentRegistry` from the start of this section for the same reason.
registerViews(app.componentRegistry);
// The loader receives the complete list of areas up front. Screens then ask it by name, as the
// login screen does with "about" before it opens that page.
app.augment('areas', new AreaLoader(areas));

// Actions on records
app.augment('builtInActions', builtInActions);
app.augment('emailParticipants', emailParticipants);
app.augment('multiSelectActions', multiSelectActions);
app.augment('recordActionManager', recordActionManager);

// Overlays, alerts and menus
app.augment('interruptions', new Interruptions());
app.augment('activeComponents', new ActiveComponents());
app.augment('overlayManager', new OverlayManager());
// The choice between native and web dialogs is made once, here. Callers such as `SwitchQuestion`
// use the same methods either way and needn't know which one is behind them.
app.augment('dialogs', new Dialogs(hasNativeBridge() ? nativeDialogs : webDialogs));
app.augment('alert', new AlertManager());
app.augment('error', new TarvoErrorService());
app.augment('syncAlertManager', new SyncAlertManager());
app.augment('syncableViewsManager', new SyncableViewsManager());

// Menus and lists that the user can arrange
app.augment('mainMenuItemsStore', mainMenuItemsStore);
app.augment('listLayouts', configurableListFields);
app.augment('listItemDataProviders', listItemDataProviderRegistry);

// Navigation
app.augment('stepRegistry', new StepRegistry());
// One name holds two objects, so callers write `app.navigation.manager` or
// `app.navigation.history`. The login tests replace the whole entry and offer only a history.
app.augment('navigation', { manager: new NavigationManager(), history: new NavigationHistory() });
app.augment('router', new Router());
app.augment('routing', new Routing());
app.augment('controller', new TarvoController());

// Start-up, and tasks after an update or a sign-in
app.augment('migrationManager', new MigrationManager(migrations));
app.augment('setupBuddyManager', new SetupAssistant());
app.augment('versionInfo', versionInfo);
// Must be in place before the last statement, which reads `deviceReady` from it. `saveUser` also
// reaches the stores of the dashlets through it.
app.augment('tarvo', createTarvo());
// This call and the next two come after the last `augment`, so whatever they look up in `app` is
// there. A new service belongs above them.
listenToHub();
publishGlobals();
installTouchBehaviours();

// Two functions share this name: the imported one returns a promise for the device, the one in
// `app.tarvo` continues the start. The latter is read now and passed without its object, so
// replacing it later has no effect here, and it can't rely on `this`. Even if the promise is
// already resolved, the callback runs only after this module's remaining synchronous code.
deviceReady().then(app.tarvo.deviceReady);
