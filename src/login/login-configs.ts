import {
  compact,
  isNil,
  isString,
  isUndefined,
  keyBy,
  mapValues,
  maxBy,
  omit,
  omitBy,
  orderBy,
  pick,
  pickBy,
} from 'lodash-es';
import { readSetting, removeSettings, writeSettings } from '../app/stores/general-settings';
import { Stores } from '../app/stores/settings-store';
import type { IdentityService } from '../framework/api/session-client';
import { app } from '../framework/app';
import { isWebAddress } from '../framework/utils/urls';
import {
  completeConfig,
  DEFAULT_ID,
  isHttps,
  isSameSignIn,
  isSameUser,
  type LoginConfig,
  type SignIn,
} from './login-config';
import { getStoredUser } from './user-cache';

type ConfigMap = Record<string, Partial<LoginConfig>>;

/**
 * Sign-in details from a link or the company's profile. Missing ones come from the app's defaults, or from the current
 * sign-in if no server is given.
 */
export type SignInOffer = Partial<Omit<SignIn, 'siteUrl' | 'isIdm'>>;

const keys = {
  configs: 'loginManager:loginConfigs',
  currentId: 'loginManager:currentConfigId',
  temp: 'loginManager:tempConfig',
  offered: 'loginManager:offeredConfig',
  identityService: 'loginManager:idmConfig',
} as const;

declare module '../app/stores/settings-store' {
  interface GeneralSettings {
    [keys.configs]?: ConfigMap;
    [keys.currentId]?: string;
    [keys.temp]?: Partial<LoginConfig>;
    [keys.offered]?: SignIn;
    [keys.identityService]?: IdentityService;
  }
}

/** Settings that the login screens can change. All others come from the default configuration. */
const SIGN_IN = ['loginName', 'loginUrl', 'isIdm', 'isSSO', 'useHttps', 'siteUrl'] as const;

/** Settings stored by old versions, which only supported one server. */
const OLD_SETTINGS = [
  'loginName',
  'loginUrl',
  'siteUrl',
  'useHttps',
  'fontSize',
  'externalLogin',
  'setupBuddyDone',
];

/**
 * Stores the login configurations by id: a default one, and one for each combination of server, sign-in method and
 * user. One of them is active. The login screens edit a temporary one, which becomes active with the next sign-in.
 */
export class LoginConfigs {
  #configs: ConfigMap = {};
  #currentId = DEFAULT_ID;
  /** The server address that came with the app. `app.config.siteUrl` later changes to the server in use. */
  #ownSiteUrl = '';

  /** Reads the stored configurations. Creates the default one at the first start. */
  read(): void {
    this.#ownSiteUrl = app.config.siteUrl;
    this.#configs = readSetting(keys.configs) ?? {};
    const currentId = readSetting(keys.currentId);
    if (currentId) this.#currentId = currentId;
    else this.#start();
    // The app may have been closed after a sign-in at another server, before it had stored that server.
    app.api.keepTokensOf(this.current.siteUrl, getStoredUser().id);
    // A signed-in user stays on their current server until they sign out.
    if (!app.api.isAuthenticated()) this.#leaveFormerServer();
  }

  /**
   * If an update of the app has brought another server, deletes what is stored for the old one. Keeps servers that users
   * entered.
   */
  #leaveFormerServer(): void {
    const former = this.#configs[DEFAULT_ID]?.siteUrl;
    if (former === this.#ownSiteUrl) return;
    const isEntered = ({ loginUrl, siteUrl }: Partial<LoginConfig>) =>
      Boolean(loginUrl) && siteUrl !== former;
    const isStaying = isEntered(this.getTemp());
    this.#configs = pickBy(omit(this.#configs, DEFAULT_ID), isEntered);
    if (isStaying) {
      const defaultId = this.#add(this.#getBuiltIn());
      if (!this.#configs[this.#currentId]) this.#activate(defaultId);
      return;
    }
    app.localSecurityManager.resetCredentials();
    removeSettings(...Object.values(omit(keys, 'configs')));
    this.#start();
  }

  #start(): void {
    if (!app.cache.has('app:build')) forgetSecrets();
    this.#activate(this.#add(this.#getBuiltIn()));
    const old = app.settingsStore.getCachedItem(Stores.SETTINGS);
    const { externalLoginOnly, externalLoginVisible, useHttps } = app.config.loginSettings;
    const siteUrl = toText(old.siteUrl) ?? this.#ownSiteUrl;
    this.setTemp({
      loginName: toText(old.loginName),
      loginUrl: toText(old.loginUrl),
      siteUrl: this.#ownSiteUrl,
      isSSO: externalLoginOnly || (externalLoginVisible && Boolean(old.externalLogin)),
      useHttps: isWebAddress(siteUrl) ? isHttps(siteUrl) : useHttps,
      fontSize: toText(old.fontSize),
    });
    removeSettings(...OLD_SETTINGS);
  }

  /** The active configuration. */
  get current(): Partial<LoginConfig> {
    return this.#configs[this.#currentId] ?? {};
  }

  /** Whether the app came with a server, or somebody has signed in at one. */
  get hasServer(): boolean {
    return Boolean(this.current.siteUrl || this.current.loginUrl);
  }

  change(values: Partial<LoginConfig>): void {
    this.#store({ ...this.#configs, [this.#currentId]: { ...this.current, ...values } });
  }

  remove(name: keyof LoginConfig): void {
    this.#store({ ...this.#configs, [this.#currentId]: omit(this.current, name) });
  }

  /** Adds a configuration. If the same user already has one, keeps its other settings. */
  #add(config: LoginConfig): string {
    const { id } = config;
    const known = this.#configs[id];
    const isKnown = known && (id === DEFAULT_ID || isSameUser(known, config));
    const configs = { ...this.#configs, [id]: isKnown ? { ...known, ...config } : config };
    const { [DEFAULT_ID]: defaults, ...others } = configs;
    // Always keep the new one: if the phone's clock was set back, it seems to be the oldest.
    const latest = orderBy(
      Object.values(others),
      [(each) => each.id === id, ({ loginTS = 0 }) => loginTS],
      ['desc', 'desc'],
    );
    const kept = latest.slice(0, app.config.loginSettings.loginSettingsLimit);
    this.#store(keyBy(compact([defaults, ...kept]), 'id'));
    return id;
  }

  /**
   * Applies the built-in values of a new app version, and resets the setup assistant. The address of the server stays:
   * it tells which server a signed-in user has to leave later.
   */
  renewDefault(): void {
    const { siteUrl = this.#ownSiteUrl } = this.#configs[DEFAULT_ID] ?? {};
    this.#add({ ...this.#getBuiltIn(), siteUrl });
    this.#store(mapValues(this.#configs, ({ setupBuddy, ...config }) => config));
  }

  getTemp(): LoginConfig {
    return this.#complete(pick(readSetting(keys.temp) ?? this.current, SIGN_IN));
  }

  /** Changes the temporary configuration. Empty values count as not set. */
  setTemp(changes: Partial<LoginConfig>): Partial<LoginConfig> {
    const config = this.#complete({ ...this.getTemp(), ...changes });
    const temp = omitBy(config, (value) => isNil(value) || value === '');
    writeSettings({ [keys.temp]: temp });
    return temp;
  }

  resetTemp(): void {
    removeSettings(keys.temp);
  }

  /** Returns a function that restores the temporary configuration to its current state. */
  rememberTemp(): () => void {
    const temp = readSetting(keys.temp);
    return () => (temp ? writeSettings({ [keys.temp]: temp }) : this.resetTemp());
  }

  /** Activates the temporary configuration. Returns false if it doesn't exist. */
  commitTemp(): boolean {
    const temp = readSetting(keys.temp);
    if (!temp) return false;
    this.resetTemp();
    const config = this.#complete({ ...temp, loginTS: Date.now() });
    // The ids can differ, see isSameSignIn.
    const known = Object.values(this.#configs).filter((each) => isSameSignIn(each, config));
    this.#activate(this.#add({ ...maxBy(known, 'loginTS'), ...config }));
    return true;
  }

  #activate(id: string): void {
    this.#currentId = id;
    writeSettings({ [keys.currentId]: id });
  }

  /**
   * Builds the sign-in settings from a link or profile. `isIdm` is only kept if the server stays the same, because a
   * new server must first be asked whether it has an identity service.
   */
  prepare(offer: SignInOffer): SignIn {
    const present = pick(this.getTemp(), SIGN_IN);
    const values = omitBy(offer, isUndefined);
    const signIn = pick(this.#complete(offer.loginUrl ? values : { ...present, ...values }), SIGN_IN);
    return signIn.siteUrl === present.siteUrl ? { ...signIn, isIdm: present.isIdm } : signIn;
  }

  /** Prefills the login screens. */
  propose(signIn: SignIn): void {
    // The stored password belongs to another user or server.
    if (!isSameUser(signIn, this.current)) app.localSecurityManager.resetCredentials();
    writeSettings({ [keys.temp]: signIn });
  }

  /** Stores a sign-in until the user signs out. Doesn't affect the current one. */
  keepForLater(signIn: SignIn): void {
    writeSettings({ [keys.offered]: signIn });
  }

  /** Called after a sign-out. Prefills the login screens with the sign-in that was stored for later, if any. */
  handleLogout(): void {
    const signIn = readSetting(keys.offered);
    if (signIn) {
      removeSettings(keys.offered);
      this.propose(signIn);
    }
    this.#leaveFormerServer();
  }

  /** The identity service that was used last. */
  get identityService(): IdentityService {
    return readSetting(keys.identityService) ?? {};
  }

  #complete(values: Partial<LoginConfig>): LoginConfig {
    const defaults = { ...this.#getBuiltIn(), ...this.#configs[DEFAULT_ID] };
    return completeConfig(values, defaults, app.isNative);
  }

  #getBuiltIn(): LoginConfig {
    const { defaultServerUrl, externalLoginOnly, useHttps } = app.config.loginSettings;
    return {
      id: DEFAULT_ID,
      loginName: '',
      loginUrl: defaultServerUrl,
      siteUrl: this.#ownSiteUrl,
      isSSO: externalLoginOnly,
      useHttps,
    };
  }

  #store(configs: ConfigMap): void {
    this.#configs = configs;
    writeSettings({ [keys.configs]: configs });
  }
}

/** An iPhone keeps the keychain when the app is deleted. A new installation would find the old secrets there. */
function forgetSecrets(): void {
  app.api.resetAuth();
  app.localSecurityManager.resetCredentials();
}

function toText(value: unknown): string | undefined {
  return isString(value) && value ? value : undefined;
}
