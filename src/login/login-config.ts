import { getHashCode } from '../app/utils/plain-text';
import { parseUrl } from '../framework/utils/urls';

/** Server, user and method of a sign-in. */
export interface SignIn {
  loginName: string;
  /** The server's address as the user typed it. Always empty in a browser. */
  loginUrl: string;
  /** The address for requests. */
  siteUrl: string;
  /** The user signs in on a page of the server. */
  isSSO: boolean;
  /** The user signs in through an identity service. Undefined until the server was asked. */
  isIdm?: boolean;
  useHttps: boolean;
}

/** Everything that the app stores for a sign-in. */
export interface LoginConfig extends SignIn {
  id: string;
  /** Time of the last sign-in with this configuration, in milliseconds. */
  loginTS?: number;
  /** REST version of the server, such as "11_20". */
  restVersion?: string;

  /** Key of a font size in `ui.fontSizes`. */
  fontSize?: string;
  isSecureModeEnabled?: boolean;
  /** The start screen, such as "Modules:Accounts". */
  default_view?: string;
  /** For each tutorial step, the version of the app in which the user saw it. */
  tutorialPrefs?: { viewed: Record<string, string> };
  /** Steps of the setup assistant that the user has seen. */
  setupBuddy?: { viewed?: Record<string, boolean> };
  /** Index of the current rule for asking for a rating, and the time when it started, in milliseconds. */
  kAttemptIndex?: number;
  kStartDate?: number;
  /** Visits since then. */
  kSessionCount?: number;
  /** Time of the user's last rating, in milliseconds. */
  kLastFeedbackSubmitDate?: number;
  /** The user was asked whether to download records to the device. */
  'offline:bulkload:driver:setupShown'?: boolean;
  /** The download may use mobile data. */
  'offline:bulkload:driver:allowCellular'?: boolean;
}

/** Id of the default configuration, on which new sign-ins are based. Never changes. */
export const DEFAULT_ID = 'default';

/**
 * Returns whether both belong to the same user on the same server. Don't compare ids for this: an attacker can
 * construct an address with the same id.
 */
export function isSameUser(one: Partial<SignIn>, other: Partial<SignIn>): boolean {
  return one.siteUrl === other.siteUrl && (one.loginName ?? '') === (other.loginName ?? '');
}

/**
 * Returns whether the same user signs in in the same way. The ids can differ: `isIdm` is unset until the login settings have
 * asked the server.
 */
export function isSameSignIn(one: Partial<SignIn>, other: Partial<SignIn>): boolean {
  const isSameWay = !one.isSSO === !other.isSSO && !one.isIdm === !other.isIdm;
  return isSameWay && isSameUser(one, other);
}

/** Returns the id for a server, sign-in method and user name. It must be stable. Unset flags are part of it too. */
export function getConfigId({ siteUrl = '', isIdm, isSSO, loginName = '' }: Partial<LoginConfig>): string {
  return String(Math.abs(getHashCode([siteUrl, isIdm, isSSO, loginName].map(String).join(':'))));
}

/**
 * Completes the address of a server. The prefix "no-ssl://" forces a plain connection. The result is empty if no server
 * is named, or if a user name stands before it: "crm.example@evil.example" only looks like an address of crm.example.
 */
export function normalizeServerUrl(typed: string, useHttps: boolean): string {
  const [, scheme = '', address] = /^(no-ssl:\/\/|https?:\/\/)?(.*?)\/*$/i.exec(typed.trim()) ?? [];
  if (!address) return '';
  const isSecure = scheme.toLowerCase() !== 'no-ssl://' && (useHttps || isHttps(scheme));
  const url = `${isSecure ? 'https' : 'http'}://${address}`;
  return parseUrl(url)?.username ? '' : url;
}

/** Fills in the values of a sign-in. Missing ones come from the default configuration. */
export function completeConfig(
  values: Partial<LoginConfig>,
  defaults: LoginConfig,
  isNative: boolean,
): LoginConfig {
  const config = { ...defaults, ...values };
  if (values.loginUrl) config.siteUrl = normalizeServerUrl(values.loginUrl, config.useHttps);
  if (!isNative) config.loginUrl = '';
  config.id = values.id === DEFAULT_ID ? DEFAULT_ID : getConfigId(config);
  return config;
}

/** Returns whether an address uses HTTPS. */
export function isHttps(address: string): boolean {
  return /^https:\/\//i.test(address);
}
