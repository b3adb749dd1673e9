import {
  compact,
  isNil,
  isString,
  isUndefined,
  keyBy,
  mapValues,
  omit,
  omitBy,
  orderBy,
  pick,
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
  isSameUser,
  type LoginConfig,
  type SignIn,
} from './login-config';

type ConfigMap = Record<string, Partial<LoginConfig>>;

/**
 * What a link or the company's profile says about signing in. What it leaves out follows the defaults of the app, or the
 * present sign-in when it names no server.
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

/** What the login screens can change; everything else comes from the default configuration. */
const SIGN_IN = ['loginName', 'loginUrl', 'isIdm', 'isSSO', 'useHttps', 'siteUrl'] as const;

/** What old versions have stored, which knew one server only. */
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
 * The stored configurations by id: the default one, and one for each server, way to sign in and user. One of
 * them is in force. The login screens work on a temporary one, which takes its place with the next sign-in.
 */
export class LoginConfigs {
  #configs: ConfigMap = {};
  #currentId = DEFAULT_ID;
  /** The address that came with the app; later its configuration names the server in use. */
  #ownSiteUrl = '';

  /** Reads what is stored. At the first start it makes the default configuration. */
  read(): void {
    this.#ownSiteUrl = app.config.siteUrl;
    this.#configs = readSetting(keys.configs) ?? {};
    const currentId = readSetting(keys.currentId);
    if (currentId) this.#currentId = currentId;
    else this.#start();
    const hasMoved = this.#configs[DEFAULT_ID]?.siteUrl !== this.#ownSiteUrl;
    // Whoever is signed in stays with the server that knows the sign-in.
    if (hasMoved && !app.api.isAuthenticated()) this.#startOver();
  }

  /** The app came with another server this time: what was remembered of the one before is of no use. */
  #startOver(): void {
    app.localSecurityManager.resetCredentials();
    removeSettings(...Object.values(keys));
    this.#configs = {};
    this.#start();
  }

  #start(): void {
    if (!app.cache.has('app:build')) forgetSecrets();
    this.#currentId = this.#add(this.#getBuiltIn());
    writeSettings({ [keys.currentId]: this.#currentId });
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

  /** The configuration in force. */
  get current(): Partial<LoginConfig> {
    return this.#configs[this.#currentId] ?? {};
  }

  change(values: Partial<LoginConfig>): void {
    this.#store({ ...this.#configs, [this.#currentId]: { ...this.current, ...values } });
  }

  remove(name: keyof LoginConfig): void {
    this.#store({ ...this.#configs, [this.#currentId]: omit(this.current, name) });
  }

  /** Enters a configuration. What others keep for the same user stays. */
  #add(config: LoginConfig): string {
    const { id } = config;
    const known = this.#configs[id];
    const isKnown = known && (id === DEFAULT_ID || isSameUser(known, config));
    const configs = { ...this.#configs, [id]: isKnown ? { ...known, ...config } : config };
    const { [DEFAULT_ID]: defaults, ...others } = configs;
    const latest = orderBy(Object.values(others), ({ loginTS = 0 }) => loginTS, 'desc');
    const kept = latest.slice(0, app.config.loginSettings.loginSettingsLimit);
    this.#store(keyBy(compact([defaults, ...kept]), 'id'));
    return id;
  }

  /** Takes over the built-in values of a new version of the app, which offers its first-run steps again. */
  renewDefault(): void {
    this.#add(this.#getBuiltIn());
    this.#store(mapValues(this.#configs, ({ setupBuddy, ...config }) => config));
  }

  getTemp(): LoginConfig {
    return this.#complete(pick(readSetting(keys.temp) ?? this.current, SIGN_IN));
  }

  /** Changes the temporary configuration; empty values count as not set. */
  setTemp(changes: Partial<LoginConfig>): Partial<LoginConfig> {
    const config = this.#complete({ ...this.getTemp(), ...changes });
    const temp = omitBy(config, (value) => isNil(value) || value === '');
    writeSettings({ [keys.temp]: temp });
    return temp;
  }

  resetTemp(): void {
    removeSettings(keys.temp);
  }

  /** Gives a function that puts the temporary configuration back as it is now, or takes it away again. */
  rememberTemp(): () => void {
    const temp = readSetting(keys.temp);
    return () => (temp ? writeSettings({ [keys.temp]: temp }) : this.resetTemp());
  }

  /** Brings the temporary configuration into force; false when there is none. */
  commitTemp(): boolean {
    const temp = readSetting(keys.temp);
    if (!temp) return false;
    this.resetTemp();
    this.#currentId = this.#add(this.#complete({ ...temp, loginTS: Date.now() }));
    writeSettings({ [keys.currentId]: this.#currentId });
    return true;
  }

  /**
   * The sign-in that an offer leads to. The present one only counts when the server stays the same: whether another one
   * has an identity service is still to be found out.
   */
  prepare(offer: SignInOffer): SignIn {
    const present = pick(this.getTemp(), SIGN_IN);
    const values = omitBy(offer, isUndefined);
    const signIn = pick(this.#complete(offer.loginUrl ? values : { ...present, ...values }), SIGN_IN);
    return signIn.siteUrl === present.siteUrl ? { ...signIn, isIdm: present.isIdm } : signIn;
  }

  /** Has the login screens start with a sign-in. */
  propose(signIn: SignIn): void {
    // The stored password belongs to the user and the server that it was entered for.
    if (!isSameUser(signIn, this.current)) app.localSecurityManager.resetCredentials();
    writeSettings({ [keys.temp]: signIn });
  }

  /** Keeps a sign-in until the user signs out. Nothing changes for the present one. */
  keepForLater(signIn: SignIn): void {
    writeSettings({ [keys.offered]: signIn });
  }

  /** The user has signed out: what was kept for later is next. */
  proposeKept(): void {
    const signIn = readSetting(keys.offered);
    if (!signIn) return;
    removeSettings(keys.offered);
    this.propose(signIn);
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

/** An iPhone keeps the keychain when the app is deleted, and gives it to the app that is installed next. */
function forgetSecrets(): void {
  app.api.resetAuth();
  app.localSecurityManager.resetCredentials();
}

function toText(value: unknown): string | undefined {
  return isString(value) && value ? value : undefined;
}
