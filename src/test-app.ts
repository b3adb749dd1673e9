import { vi } from 'vitest';
import { MetadataSource } from '../server/metadata/metadata-source';
import { type ConfigChanges, createConfig } from './app/config/config';
import { TarvoErrorService } from './app/errors/tarvo-error-service';
import { frameworkLogger } from './app/logger';
import { NavigationHistory } from './app/navigation/navigation-history';
import { NavigationManager } from './app/navigation/navigation-manager';
import { Interruptions } from './app/screens/interruptions';
import { SettingsStore } from './app/stores/settings-store';
import { createBucket } from './app/stores/test-bucket';
import { SupportedFeaturesDetector } from './app/supported-features';
import { Acl } from './framework/access/acl';
import { User, type UserAttributes } from './framework/access/user';
import { RestClient } from './framework/api/rest-client';
import { FakeNetwork } from './framework/api/test-network';
import { createMemoryStore, TOKEN_KEYS } from './framework/api/tokens';
import { app } from './framework/app';
import { Cache } from './framework/cache/cache';
import type { AlertManager } from './framework/components/alert-manager';
import { EventHub } from './framework/event-hub';
import { CurrencyHelper } from './framework/format/currency';
import { createDateHelper } from './framework/format/date-helper';
import { MathHelper } from './framework/format/math';
import { Language } from './framework/language/language';
import { MetadataManager } from './framework/metadata/metadata-manager';
import newMetadata from './framework/metadata/reduction';
import { ContextMetaManager } from './framework/records/context-meta';
import { DataManager } from './framework/records/data-manager';
import { EnumOptionsManager } from './framework/records/enum-options';
import { PluginManager } from './framework/records/plugin-manager';
import { relationshipUtils } from './framework/records/relations/relationships';
import { subpanelUtils } from './framework/records/relations/subpanels';
import { validation } from './framework/records/validation';
import { utils } from './framework/utils/for-extensions';
import { detectPlatform } from './framework/utils/platform';
import { LocalSecurityManager } from './login/biometric/local-security-manager';
import { LoginManager } from './login/login-manager';
import { ComponentRegistry } from './ui/component-registry';
import { CustomizationApi } from './ui/customization-api';

export interface TestOptions {
  /** Settings that differ from the built-in ones. */
  config?: ConfigChanges;
  /** The server's data about the user, such as `{ acl: { Accounts: { edit: 'no' } } }`. */
  user?: UserAttributes;
}

/** Makes tests behave the same in Node.js and in a browser. */
const PHONE = { userAgent: 'Mozilla/5.0 (Linux; Android 14) Mobile', maxTouchPoints: 5 };

const server = new MetadataSource({ serverVersion: '13.1.0', edition: 'GOLB' });

/**
 * Sets up `app` with the real services, the sample server's metadata and a signed-in user. The test answers the
 * requests:
 *
 *     const network = startApp({ user: { acl: { Accounts: { fields: { phone_office: { read: 'no' } } } } } });
 *     const account = app.data.createBean('Accounts', { id: 'a1' });
 *     account.fetch();
 *     await network.last('Accounts/a1').answer({ id: 'a1', name: 'Harbour Bakery' });
 */
export function startApp(options?: TestOptions): FakeNetwork {
  const network = startServices(options);
  loadMetadata();
  return network;
}

/** The same without any metadata. */
export function startServices({ config, user }: TestOptions = {}): FakeNetwork {
  const network = new FakeNetwork();
  app.augment('config', createConfig(config));
  app.augment('platform', detectPlatform(true, PHONE));
  app.augment('events', new EventHub());
  app.augment('logger', frameworkLogger);
  app.augment('cache', new Cache(createBucket()));
  app.augment('settingsStore', new SettingsStore());
  Object.assign(app, { baseMetadata: {}, _app_strings: [], _app_list_strings: [], _mod_strings: [] });
  app.augment('supportedFeaturesDetector', new SupportedFeaturesDetector());
  app.augment('metadata', new MetadataManager());
  newMetadata.start();
  app.augment('lang', new Language());
  app.augment('user', new User());
  app.augment('acl', new Acl());
  app.augment('loginManager', new LoginManager());
  app.augment('localSecurityManager', new LocalSecurityManager());
  app.augment('utils', utils);
  app.augment('date', createDateHelper());
  app.augment('currency', new CurrencyHelper());
  app.augment('math', new MathHelper());
  app.augment('plugins', new PluginManager());
  app.augment('validation', validation);
  app.augment('data', new DataManager());
  app.augment('subpanelUtils', subpanelUtils);
  app.augment('relationshipUtils', relationshipUtils);
  app.augment('contextMetaManager', new ContextMetaManager());
  app.augment('enumOptionsManager', new EnumOptionsManager());
  app.augment('componentRegistry', new ComponentRegistry());
  app.augment('customizationApi', new CustomizationApi());
  app.augment('error', new TarvoErrorService());
  app.augment('interruptions', new Interruptions());
  app.augment('navigation', { manager: new NavigationManager(), history: new NavigationHistory() });
  app.augment('api', createClient(network));
  Object.assign(app, { alert: createAlerts(), clientInfo: { app: {}, device: {} } });
  for (const service of [app.cache, app.user, app.data]) service.init();
  app.user.set({ preferences: { language: 'en_us' }, ...user });
  return network;
}

/**
 * Loads the sample server's metadata. Call it again after registering more field types. The labels have a hash of their own,
 * which must not replace that of the metadata.
 */
export function loadMetadata(language = 'en_us'): void {
  app.metadata.set(structuredClone({ ...server.labels(language), ...server.select([]) }));
  app.data.declareModels();
  app.contextMetaManager.initializeContextMeta();
}

function createClient({ http }: FakeNetwork): RestClient {
  const keyValueStore = createMemoryStore();
  keyValueStore.set(TOKEN_KEYS.access, 'token');
  return new RestClient({
    serverUrl: '/rest/v11_20',
    http,
    keyValueStore,
    defaultErrorHandler: (error) => app.error.handleHttpError(error),
  });
}

/** Real alerts need a page. These only record what the app would show. */
function createAlerts(): Pick<AlertManager, 'show' | 'get' | 'dismiss' | 'dismissAll'> {
  return { show: vi.fn(() => null), get: () => undefined, dismiss: vi.fn(), dismissAll: vi.fn() };
}
