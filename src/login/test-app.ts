/*
 * Puts a small login environment on the shared `app` object, so that tests can sign in, restart
 * and look at what was stored. `setUpLogin` plays a new device: it empties the stores, assigns
 * real and fake services, then calls `startAgain`. Calling `startAgain` alone plays a restart:
 * config, REST client and both login managers are new, while `secrets`, `tokens`, the cache and
 * the user stay. `setUpLogin` therefore has to run first.
 */
import { vi } from 'vitest';
import { type ConfigChanges, createConfig } from '../app/config/config';
import { Interruptions } from '../app/screens/interruptions';
import { SetupAssistant } from '../app/start-up/setup-assistant';
import { SettingsStore } from '../app/stores/settings-store';
import { createBucket } from '../app/stores/test-bucket';
import { User } from '../framework/access/user';
import { RestClient } from '../framework/api/rest-client';
import { FakeNetwork } from '../framework/api/test-network';
import { createMemoryStore } from '../framework/api/tokens';
import { app } from '../framework/app';
import { Cache } from '../framework/cache/cache';
import { EventHub } from '../framework/event-hub';
import { LocalSecurityManager } from './biometric/local-security-manager';
import { LoginManager } from './login-manager';

/** Contents of the phone's keychain. */
export const secrets = new Map<string, unknown>();
/**
 * Handed to each new REST client, so tokens outlive `startAgain` but not `setUpLogin`.
 */
let tokens = createMemoryStore();

const keychain = {
  oauth: {},
  // `Map.set` returns the map; `void` drops it, so callers get undefined.
  setWithNoCache: (key: string, value: string) => void secrets.set(key, value),
  cut: (key: string) => void secrets.delete(key),
  fetchWithNoCache: async (key: string) => secrets.get(key),
};

/** Starts the login services on a new device. Returns the network through which the test answers requests. */
export function setUpLogin(config: ConfigChanges = {}): FakeNetwork {
  const network = new FakeNetwork();
  // Emptied, not replaced, because tests import this very map and `keychain` writes to it.
  secrets.clear();
  tokens = createMemoryStore();
  Object.assign(app, {
    isNative: true,
    isSynced: false,
    cache: new Cache(createBucket()),
    clientInfo: {
      app: { productVersion: '61.0', productBuild: '736' },
      device: { platform: 'ios', faceIdSupported: true },
    },
    events: new EventHub(),
    keychain,
    platform: { ios: false },
    settingsStore: new SettingsStore(),
    user: new User(),
    ...createSurroundings(),
  });
  // Comes after the assignment, so the login managers are created and initialised with the stores
  // already in `app`.
  startAgain(config, network);
  return network;
}

/** Restarts the app with its stored data. */
export function startAgain(config: ConfigChanges = {}, network = new FakeNetwork()): void {
  // The function returns nothing, so a test that has to answer requests after the restart passes
  // its own network.
  app.config = createConfig(config);
  app.api = new RestClient({ http: network.http, keyValueStore: tokens });
  app.localSecurityManager = new LocalSecurityManager();
  app.loginManager = new LoginManager();
  app.loginManager.init();
}

/**
 * Every name other than "externalLogin" leads to the password confirmation.
 */
const loadArea = async (name: string) =>
  name === 'externalLogin' ? import('./external') : import('../views/biometry-setup/confirm-password');

/**
 * Builds new mocks on each call, so their call counts start at zero. A bare `vi.fn()` returns
 * undefined: an action sheet then looks dismissed, and `SwitchQuestion` answers undefined until a
 * test sets a result.
 */
function createSurroundings() {
  return {
    pushNotifications: { readTokenFromCache: () => undefined, uninitialize: async () => {} },
    activeComponents: { closeAll: vi.fn() },
    areas: { load: loadArea, loadForUser: loadArea },
    alert: { show: vi.fn(), dismiss: vi.fn(), dismissAll: vi.fn(), getAll: () => new Map() },
    connectorsManager: { cleanCache: vi.fn() },
    controller: { navigate: vi.fn(), layoutManager: { getRootLayout: () => null } },
    deviceServices: { removeCachedDoc: vi.fn() },
    dialogs: { showActionSheet: vi.fn(), showConfirm: vi.fn(), showPrompt: vi.fn(), showAlert: vi.fn() },
    enumOptionsManager: { clearCache: vi.fn() },
    error: { handleHttpError: vi.fn() },
    interruptions: new Interruptions(),
    lang: { get: (key: string) => key, getLanguage: () => 'en_us' },
    localFileStore: { clearViewerCache: vi.fn() },
    metadata: { getHash: () => undefined, getServerInfo: () => ({ version: '13.0.1' }) },
    navigation: { history: { forgetAddress: vi.fn() } },
    overlayManager: { show: vi.fn(), hide: vi.fn(), hideAll: vi.fn() },
    router: { login: vi.fn() },
    setupBuddyManager: new SetupAssistant(),
    supportedFeatures: { localSecurityServerSupport: true },
    supportedFeaturesDetector: { updateByUser: vi.fn() },
    tarvo: {
      ...app.tarvo,
      dashboards: { cleanDashboardsCache: vi.fn() },
      stores: {},
    },
  };
}

/** Signs in with the settings of the login screens. */
export function signIn(loginName: string, loginUrl = 'crm.example'): void {
  // The settings go first, as the success handler takes no arguments. Calling it directly makes a
  // password unnecessary.
  app.loginManager.setTempSetting({ loginName, loginUrl, isIdm: false });
  app.loginManager.handleLoginSuccess();
}
